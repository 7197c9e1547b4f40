#include "radar/analysis/radar_cookies.h"

#include "core/net/sent_cookies.h"
#include "core/net/site.h"
#include "engine/cookies/cookie.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const auto set_cookie = u"Set-Cookie"_s;

// In a tab of its own, and opened by no other site. By plain http the browser doesn't tell.
bool is_own_page(const HeaderList &request)
{
    return find_header(request, u"Sec-Fetch-Dest") == u"document"_s && !is_by_other_site(request);
}

// What the headers tell of a request of the browser's and its answer.
QList<QNetworkCookie> exchanged_cookies(const HeaderList &headers)
{
    QList<QNetworkCookie> exchanged;
    for (const auto &[name, value] : headers) {
        if (name.compare("Cookie"_L1, Qt::CaseInsensitive) == 0)
            exchanged += sent_cookies(value.toUtf8(), {});
        else if (name == set_cookie)
            exchanged += QNetworkCookie::parseCookies(value.toUtf8());
    }
    return exchanged;
}

QString site_of_cookie(const QNetworkCookie &cookie)
{
    QUrl url(u"https://site.invalid"_s);
    url.setHost(cookie.domain().sliced(cookie.domain().startsWith(u'.')));
    return site_of(url);
}

} // namespace

void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_sites)
{
    const QUrl url(found.url);
    const bool is_page = found.kind == FindKind::page;
    const QUrl page = is_page ? url : referrer_of(found);
    const QList<HeaderList> pages =
        is_page && !found.is_named ? QList<HeaderList>{found.headers} : found.context.page_headers;
    QList<QList<QNetworkCookie>> limits; // of those that don't get all
    for (const HeaderList &request : pages)
        if (!is_own_page(request))
            limits += exchanged_cookies(request);
    const QList<QNetworkCookie> exchanged = exchanged_cookies(found.headers);
    found.headers.removeIf([](const auto &header) { return header.first == set_cookie; });
    for (QNetworkCookie cookie : QNetworkCookie::parseCookies(cookies_of_sites)) {
        const auto has_name = [&](const QNetworkCookie &other) { return other.name() == cookie.name(); };
        const auto is_it = [&](const QNetworkCookie &other) {
            return has_name(other) && other.value() == cookie.value();
        };
        const auto has_it = [&](const QList<QNetworkCookie> &all) { return std::ranges::any_of(all, is_it); };
        const QString site = site_of_cookie(cookie);
        const bool is_of_find = site == site_of(url);
        if (!is_of_find || !has_it(exchanged)) {
            if (pages.isEmpty() || site != site_of(page) || !std::ranges::all_of(limits, has_it))
                continue;
            // Without being told to, a script sends cookies only to the host of its page. One that it has
            // sent may have another value by now.
            if (!is_of_find || (is_matching(record_of(cookie), url) && page != url &&
                                std::ranges::none_of(exchanged, has_name))) {
                const QUrl own_host = page.resolved(QUrl(cookie.path()));
                if (page.host() == url.host() || !is_matching(record_of(cookie), own_host))
                    continue;
                cookie.setDomain(page.host());
            }
        }
        found.headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

TDownloaditemToParse page_of(const TDownloaditemToParse &found, const QByteArray &cookies_of_sites)
{
    const FindContext &context = found.context;
    TDownloaditemToParse page{.url = context.visit.document.toString(QUrl::FullyEncoded),
                              .kind = FindKind::page,
                              .is_named = context.document_headers.isEmpty(), // a script has opened it
                              .headers = context.document_headers,
                              .context = context};
    if (page.is_named && !context.page_headers.isEmpty())
        page.headers = without_cookies(context.page_headers.last());
    take_cookies_along(page, cookies_of_sites);
    return page;
}

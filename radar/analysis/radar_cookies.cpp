#include "radar/analysis/radar_cookies.h"

#include "core/net/sent_cookies.h"
#include "core/net/site.h"
#include "engine/cookies/cookie.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const auto set_cookie = u"Set-Cookie"_s;

// Then the browser doesn't say who has wanted a request. But what carries a cookie there is in no other
// site's frame, as those for frames need TLS.
bool is_plain_http(const TDownloaditemToParse &found)
{
    return found.url.startsWith("http:"_L1);
}

bool is_by_other_site(const HeaderList &headers)
{
    return find_header(headers, u"Sec-Fetch-Site") == u"cross-site"_s;
}

// The page that has asked for a find; empty where another site has its hands in it, or may have.
QUrl own_page_of(const TDownloaditemToParse &found)
{
    const HeaderList &page_headers = found.context.headers;
    const bool is_certain =
        found.kind == FindKind::page
            ? is_opened(found.headers) && !is_plain_http(found)
            : !is_plain_http(found) || find_header(found.headers + page_headers, u"Cookie");
    if (!is_certain || (is_opened(found.headers) && is_by_other_site(found.headers)))
        return {};
    const RadarVisit &visit = found.context.visit;
    const QUrl around = visit.page.isEmpty() ? referrer_of(found) : visit.page;
    const QUrl page = visit.document.isEmpty() ? around : visit.document;
    const QString site = site_of(QUrl(found.url));
    return site_of(page) == site && site_of(around) == site ? page : QUrl();
}

// What the headers tell of the browser's request and its answer.
QList<QNetworkCookie> exchanged_cookies(const TDownloaditemToParse &found)
{
    QList<QNetworkCookie> exchanged;
    for (const auto &[name, value] : found.headers) {
        if (name.compare("Cookie"_L1, Qt::CaseInsensitive) == 0)
            exchanged += sent_cookies(value.toUtf8(), QUrl(found.url));
        else if (name == set_cookie)
            exchanged += QNetworkCookie::parseCookies(value.toUtf8());
    }
    return exchanged;
}

} // namespace

void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_site)
{
    const QUrl url(found.url);
    const QUrl page = own_page_of(found);
    const QList<QNetworkCookie> exchanged = exchanged_cookies(found);
    // By plain http all were sent that the site had set until then. Those that it has set since, as by a
    // login on the page, belong there, too; what was only sent since may be older.
    const bool takes_news = found.kind == FindKind::page && is_plain_http(found) &&
                            is_opened(found.headers) && !is_by_other_site(found.headers);
    found.headers.removeIf([&](const auto &header) { // without what only tarnel has concluded
        return header.first == set_cookie || (is_plain_http(found) && header.first == "Sec-Fetch-Site"_L1);
    });
    for (QNetworkCookie cookie : QNetworkCookie::parseCookies(cookies_of_site)) {
        const bool is_for_url = is_matching(record_of(cookie), url);
        const auto has_name = [&](const QNetworkCookie &sent) { return sent.name() == cookie.name(); };
        const auto is_it = [&](const QNetworkCookie &sent) {
            return has_name(sent) && sent.value() == cookie.value();
        };
        const bool is_news =
            takes_news && is_for_url && cookie.sameSitePolicy() != QNetworkCookie::SameSite::Default;
        if (std::ranges::none_of(exchanged, is_it) && !is_news) {
            if (page.isEmpty())
                continue;
            // Without being told to, a script sends cookies only to the host of its page. One that it has
            // sent may have another value by now.
            if (is_for_url && page != url && std::ranges::none_of(exchanged, has_name)) {
                const QUrl own_host = page.resolved(QUrl(cookie.path()));
                if (page.host() == url.host() || !is_matching(record_of(cookie), own_host))
                    continue;
                cookie.setDomain(page.host());
            }
        }
        found.headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

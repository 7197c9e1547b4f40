/*
 * Decides which cookies go along with a find and writes them into its headers. The cookies known
 * for the site are cut down to those that the browser's own exchange shows, unless the find is a
 * page opened in its own tab. Cookies sent for the parts of a stream are added after that. A page
 * that plays a find is built from its context and goes through the same steps.
 */
#include "radar/analysis/radar_cookies.h"

#include "core/net/sent_cookies.h"
#include "engine/cookies/cookie.h"

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

const auto set_cookie = u"Set-Cookie"_s;

// In a tab of its own, and opened by no other site. By plain http the browser doesn't tell.
bool is_own_page(const HeaderList &request)
{
    // A missing header equals nothing, so without it the page falls under the stricter rule.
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

bool is_same(const QNetworkCookie &one, const QNetworkCookie &other)
{
    // A "Cookie" header tells neither domain nor path, so there is no more to compare.
    return one.name() == other.name() && one.value() == other.value();
}

} // namespace

void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_site,
                        const QList<QNetworkCookie> &sent_for_parts)
{
    const bool gets_all = found.kind == FindKind::page && is_own_page(found.headers);
    // Has to come before the removal below, which takes the answer's cookies out of the headers.
    const QList<QNetworkCookie> exchanged = exchanged_cookies(found.headers);
    found.headers.removeIf([](const auto &header) { return header.first == set_cookie; });
    QList<QNetworkCookie> taken = QNetworkCookie::parseCookies(cookies_of_site);
    // Where the browser sent a=1 and the site has a=1 and b=2, just a=1 stays. A value that has
    // changed since then counts as another cookie.
    taken.removeIf([&](const QNetworkCookie &cookie) {
        return !gets_all && std::ranges::none_of(exchanged, std::bind_front(is_same, cookie));
    });
    for (const QNetworkCookie &sent : sent_for_parts) {
        const QUrl host = QUrl(u"https://"_s + sent.domain() + u'/');
        const auto is_it = [&](const QNetworkCookie &cookie) {
            return is_same(cookie, sent) && is_matching(record_of(cookie), host);
        };
        // One that is there already, and reaches that host, isn't added twice.
        if (std::ranges::none_of(taken, is_it))
            taken += sent;
    }
    for (const QNetworkCookie &cookie : std::as_const(taken))
        found.headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
}

TDownloaditemToParse page_of(const TDownloaditemToParse &found, const QByteArray &cookies_of_site)
{
    TDownloaditemToParse page{.url = found.context.visit.document.toString(QUrl::FullyEncoded),
                              .kind = FindKind::page,
                              .headers = found.context.headers};
    take_cookies_along(page, cookies_of_site);
    return page;
}

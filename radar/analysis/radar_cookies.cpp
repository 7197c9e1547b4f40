#include "radar/analysis/radar_cookies.h"

#include "core/net/sent_cookies.h"
#include "core/net/site.h"
#include "engine/cookies/cookie.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const auto set_cookie = u"Set-Cookie"_s;

// The page that has asked for a find; empty where another site has its hands in it, or may have. By plain
// http the browser doesn't say who asks.
QUrl own_page_of(const TDownloaditemToParse &found)
{
    const bool is_named = found.kind == FindKind::page && !is_opened(found.headers);
    if (!found.url.startsWith("https:"_L1) || is_named || found.context.is_by_other_site ||
        (is_opened(found.headers) && is_by_other_site(found.headers)))
        return {};
    const RadarVisit &visit = found.context.visit;
    const QUrl around = visit.page.isEmpty() ? referrer_of(found) : visit.page;
    const QUrl page = visit.document.isEmpty() ? around : visit.document;
    const QString site = site_of(QUrl(found.url));
    return site_of(page) == site && site_of(around) == site ? page : QUrl();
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

} // namespace

void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_site)
{
    const QUrl url(found.url);
    const QUrl own_page = own_page_of(found);
    const QUrl page = own_page.isEmpty() ? found.context.visit.document : own_page;
    const QList<QNetworkCookie> exchanged = exchanged_cookies(found.headers);
    const QList<QNetworkCookie> exchanged_with_page = exchanged_cookies(found.context.headers);
    found.headers.removeIf([](const auto &header) { return header.first == set_cookie; });
    for (QNetworkCookie cookie : QNetworkCookie::parseCookies(cookies_of_site)) {
        const auto has_name = [&](const QNetworkCookie &other) { return other.name() == cookie.name(); };
        const auto is_it = [&](const QNetworkCookie &other) {
            return has_name(other) && other.value() == cookie.value();
        };
        if (std::ranges::none_of(exchanged, is_it)) {
            if (own_page.isEmpty() && std::ranges::none_of(exchanged_with_page, is_it))
                continue;
            // Without being told to, a script sends cookies only to the host of its page. One that it has
            // sent may have another value by now.
            if (is_matching(record_of(cookie), url) && page != url &&
                std::ranges::none_of(exchanged, has_name)) {
                const QUrl own_host = page.resolved(QUrl(cookie.path()));
                if (page.host() == url.host() || !is_matching(record_of(cookie), own_host))
                    continue;
                cookie.setDomain(page.host());
            }
        }
        found.headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

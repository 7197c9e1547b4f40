#include "radar/analysis/radar_cookies.h"

#include "core/net/sent_cookies.h"
#include "core/net/site.h"
#include "engine/cookies/cookie.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const auto set_cookie = u"Set-Cookie"_s;

// The page that has asked for a find; empty where another site has its hands in it, or may have.
QUrl own_page_of(const TDownloaditemToParse &found)
{
    const bool is_by_other = find_header(found.headers, u"Sec-Fetch-Site") == u"cross-site"_s;
    if (is_opened(found.headers) ? is_by_other : found.kind == FindKind::page) // which was only named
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
    const bool is_own = !page.isEmpty();
    const bool says_who_asks = find_header(found.headers, u"Sec-Fetch-Site").has_value(); // as by https
    const QList<QNetworkCookie> exchanged = exchanged_cookies(found);
    found.headers.removeIf([&](const auto &header) { // without what only tarnel has concluded
        return header.first == set_cookie ||
               (url.scheme() == "http"_L1 && header.first == "Sec-Fetch-Site"_L1);
    });
    for (QNetworkCookie cookie : QNetworkCookie::parseCookies(cookies_of_site)) {
        const auto has_name = [&](const QNetworkCookie &sent) { return sent.name() == cookie.name(); };
        const auto is_it = [&](const QNetworkCookie &sent) {
            return has_name(sent) && sent.value() == cookie.value();
        };
        if (std::ranges::none_of(exchanged, is_it)) {
            const QNetworkCookie::SameSite policy = cookie.sameSitePolicy();
            if (!is_own && policy != QNetworkCookie::SameSite::None)
                continue;
            const bool has_new_value = is_own && std::ranges::any_of(exchanged, has_name);
            const bool is_for_url = is_matching(record_of(cookie), url) && !has_new_value;
            // One that nobody has set since is older than the page, so another site may have wanted that.
            if (is_for_url && page == url && !says_who_asks && policy == QNetworkCookie::SameSite::Default)
                continue;
            // Without being told to, a script sends cookies only to the host of its page.
            if (is_for_url && page != url) {
                const QUrl own_host = page.resolved(QUrl(cookie.path()));
                if (page.host() == url.host() || !is_matching(record_of(cookie), own_host))
                    continue;
                cookie.setDomain(page.host());
            }
        }
        found.headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

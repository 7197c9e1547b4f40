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
    const RadarVisit &visit = found.origin.visit;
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
    const auto is_for_url = [&](const QNetworkCookie &cookie) { return is_matching(record_of(cookie), url); };
    QList<QNetworkCookie> others = QNetworkCookie::parseCookies(cookies_of_site);
    QList<QNetworkCookie> along;
    for (const QNetworkCookie &sent : exchanged_cookies(found)) {
        const auto likeness = [&](const QNetworkCookie &cookie) { // it may have another value by now
            return cookie.name() != sent.name() ? 0 : cookie.value() == sent.value() ? 2 : is_for_url(cookie);
        };
        const auto known = std::ranges::max_element(others, {}, likeness);
        if (known != others.end() && likeness(*known) > 0)
            along += others.takeAt(known - others.begin());
    }
    for (QNetworkCookie &cookie : others) {
        if (page.isEmpty() && cookie.sameSitePolicy() != QNetworkCookie::SameSite::None)
            continue;
        if (page != url && is_for_url(cookie)) {
            // Without being told to, a script sends cookies only to the host of its page.
            const QUrl own_host = page.resolved(QUrl(cookie.path()));
            if (page.host() == url.host() || !is_matching(record_of(cookie), own_host))
                continue;
            cookie.setDomain(page.host());
        }
        along += cookie;
    }
    found.headers.removeIf([](const auto &header) { return header.first == set_cookie; });
    for (const QNetworkCookie &cookie : std::as_const(along))
        found.headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
}

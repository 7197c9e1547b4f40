#include "radar/analysis/radar_cookies.h"

#include "core/net/sent_cookies.h"
#include "engine/cookies/request_cookies.h"

#include <algorithm>
#include <functional>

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

bool is_same(const QNetworkCookie &one, const QNetworkCookie &other)
{
    return one.name() == other.name() && one.value() == other.value();
}

void keep_to_page(TDownloaditemToParse &page)
{
    const QList<TcookieRec> all = cookies_of_headers({.url = page.url, .headers = header_text(page.headers)});
    page.headers.removeIf([](const auto &header) {
        return header.first == set_cookie || header.first.compare("Cookie"_L1, Qt::CaseInsensitive) == 0;
    });
    const auto allow = [&](const QUrl &place, bool is_page) {
        for (const TcookieRec &cookie : all) {
            if (!is_matching(cookie, place))
                continue;
            QNetworkCookie own(cookie.name.toUtf8(), cookie.value.toUtf8());
            own.setDomain(place.host());
            own.setPath(path_of_one(place, is_page));
            own.setSecure(cookie.secure);
            page.headers.append({set_cookie, QString::fromUtf8(own.toRawForm())});
        }
    };
    allow(QUrl(page.url), true);
    for (const QString &element : std::as_const(page.context.elements))
        allow(QUrl(element), false);
}

} // namespace

void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_site,
                        const KnownSites &known_sites, const QList<QNetworkCookie> &sent_for_parts)
{
    const bool gets_all = found.kind == FindKind::page && is_own_page(found.headers);
    const QList<QNetworkCookie> exchanged = exchanged_cookies(found.headers);
    found.headers.removeIf([](const auto &header) { return header.first == set_cookie; });
    QList<QNetworkCookie> taken = QNetworkCookie::parseCookies(cookies_of_site);
    taken.removeIf([&](const QNetworkCookie &cookie) {
        return !gets_all && std::ranges::none_of(exchanged, std::bind_front(is_same, cookie));
    });
    const auto take = [&](const QNetworkCookie &cookie) {
        found.headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    };
    std::ranges::for_each(taken, take);
    if (found.kind == FindKind::page && !known_sites.probeUrlForExtractor(found.url)) {
        keep_to_page(found);
        taken.clear();
    }
    for (const QNetworkCookie &sent : sent_for_parts) {
        const QUrl host = QUrl(u"https://"_s + sent.domain() + u'/');
        const auto is_it = [&](const QNetworkCookie &cookie) {
            return is_same(cookie, sent) && is_matching(record_of(cookie), host);
        };
        if (std::ranges::none_of(taken, is_it))
            take(sent);
    }
}

TDownloaditemToParse page_of(const TDownloaditemToParse &found, const QByteArray &cookies_of_site,
                             const KnownSites &known_sites)
{
    TDownloaditemToParse page{.url = found.context.visit.document.toString(QUrl::FullyEncoded),
                              .kind = FindKind::page,
                              .headers = found.context.headers};
    page.context.elements = found.context.elements;
    take_cookies_along(page, cookies_of_site, known_sites);
    return page;
}

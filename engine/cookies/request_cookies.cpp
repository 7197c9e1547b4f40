/*
 * Reads the cookies out of a request's header text, and can take those of one site out of it.
 * "Set-Cookie" lines are read first; a "Cookie" line then adds what they don't already tell for
 * the request's address. Removal uses the same reading on one line at a time.
 */
#include "engine/cookies/request_cookies.h"

#include "core/net/sent_cookies.h"
#include "core/net/site.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QList<TcookieRec> cookies_of_headers(const TFullRequest &request)
{
    const QStringList lines = header_lines(request.headers);
    QList<TcookieRec> cookies;
    for (const QString &line : lines)
        if (line.startsWith("Set-Cookie:"_L1))
            for (const QNetworkCookie &cookie : QNetworkCookie::parseCookies(line.section(u':', 1).toUtf8()))
                cookies += record_of(cookie);
    const QUrl url(request.url);
    // `told` is a copy from before the loop below, so cookies that a "Cookie" line adds don't hide
    // later ones of the same name.
    const auto is_known = [&, told = cookies](const QNetworkCookie &sent) {
        return std::ranges::any_of(told, [&](const TcookieRec &cookie) {
            return cookie.name == QString::fromUtf8(sent.name()) && is_matching(cookie, url);
        });
    };
    for (const QString &line : lines)
        if (line.startsWith("Cookie:"_L1, Qt::CaseInsensitive))
            for (const QNetworkCookie &cookie : sent_cookies(line.section(u':', 1).toUtf8(), url))
                if (!is_known(cookie))
                    cookies += record_of(cookie);
    return cookies;
}

QString headers_without_cookies_of(const QString &site, const TFullRequest &request)
{
    QString headers;
    for (const QString &line : header_lines(request.headers)) {
        // Read by itself, a line goes as a whole as soon as one of its cookies is of the site.
        const QList<TcookieRec> cookies = cookies_of_headers({.url = request.url, .headers = line});
        const auto is_of_site = [&](const TcookieRec &cookie) {
            QUrl host(u"https://site.invalid"_s);
            // Cuts one character off ".example.com" and none off "example.com", as a host has no
            // leading dot.
            host.setHost(cookie.domain.sliced(cookie.domain.startsWith(u'.')));
            return site_of(host) == site;
        };
        if (std::ranges::none_of(cookies, is_of_site))
            headers += line + "\r\n"_L1;
    }
    return headers;
}

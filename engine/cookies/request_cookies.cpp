#include "engine/cookies/request_cookies.h"

#include <QNetworkCookie>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

TcookieRec as_set(const QNetworkCookie &cookie)
{
    return {.name = QString::fromUtf8(cookie.name()),
            .value = QString::fromUtf8(cookie.value()),
            .domain = cookie.domain(),
            .path = cookie.path(),
            .httpOnly = cookie.isHttpOnly(),
            .secure = cookie.isSecure(),
            .session = true};
}

// The browser's latest value counts, whatever the site had set before.
void add_sent(QList<TcookieRec> &cookies, const QString &name, const QString &value, const QUrl &url)
{
    const auto is_it = [&](const TcookieRec &known) { return known.name == name && is_matching(known, url); };
    if (std::ranges::any_of(cookies, [&](const auto &known) { return is_it(known) && known.value == value; }))
        return;
    if (const auto known = std::ranges::find_if(cookies, is_it); known != cookies.end())
        known->value = value;
    else
        cookies += {.name = name,
                    .value = value,
                    .domain = url.host(),
                    .path = u"/"_s,
                    .secure = url.scheme() == "https"_L1,
                    .session = true};
}

} // namespace

QList<TcookieRec> cookies_of_headers(const TFullRequest &request)
{
    const QStringList lines = header_lines(request.headers);
    QList<TcookieRec> cookies;
    for (const QString &line : lines)
        if (line.startsWith("Set-Cookie:"_L1))
            for (const QNetworkCookie &cookie : QNetworkCookie::parseCookies(line.section(u':', 1).toUtf8()))
                cookies += as_set(cookie);
    for (const QString &line : lines)
        if (line.startsWith("Cookie:"_L1, Qt::CaseInsensitive))
            for (const QString &pair : line.section(u':', 1).split(u';', Qt::SkipEmptyParts))
                add_sent(cookies, pair.section(u'=', 0, 0).trimmed(), pair.section(u'=', 1).trimmed(),
                         QUrl(request.url));
    return cookies;
}

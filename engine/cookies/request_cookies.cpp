#include "engine/cookies/request_cookies.h"

#include "core/net/sent_cookies.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

TcookieRec record_of(const QNetworkCookie &cookie)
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
void add_sent(QList<TcookieRec> &cookies, const TcookieRec &sent, const QUrl &url)
{
    const auto is_it = [&](const TcookieRec &known) {
        return known.name == sent.name && is_matching(known, url);
    };
    if (std::ranges::any_of(cookies,
                            [&](const auto &known) { return is_it(known) && known.value == sent.value; }))
        return;
    if (const auto known = std::ranges::find_if(cookies, is_it); known != cookies.end())
        known->value = sent.value;
    else
        cookies += sent;
}

} // namespace

QList<TcookieRec> cookies_of_headers(const TFullRequest &request)
{
    const QStringList lines = header_lines(request.headers);
    QList<TcookieRec> cookies;
    for (const QString &line : lines)
        if (line.startsWith("Set-Cookie:"_L1))
            for (const QNetworkCookie &cookie : QNetworkCookie::parseCookies(line.section(u':', 1).toUtf8()))
                cookies += record_of(cookie);
    const QUrl url(request.url);
    for (const QString &line : lines)
        if (line.startsWith("Cookie:"_L1, Qt::CaseInsensitive))
            for (const QNetworkCookie &cookie : sent_cookies(line.section(u':', 1).toUtf8(), url))
                add_sent(cookies, record_of(cookie), url);
    return cookies;
}

#include "engine/cookies/request_cookies.h"

#include "core/net/sent_cookies.h"

#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const auto set_cookie = u"Set-Cookie"_s;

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

// What the headers tell of the browser's request and its answer.
QList<QNetworkCookie> exchanged_cookies(const QList<std::pair<QString, QString>> &headers, const QUrl &url)
{
    QList<QNetworkCookie> exchanged;
    for (const auto &[name, value] : headers) {
        if (name.compare("Cookie"_L1, Qt::CaseInsensitive) == 0)
            exchanged += sent_cookies(value.toUtf8(), url);
        else if (name == set_cookie)
            exchanged += QNetworkCookie::parseCookies(value.toUtf8());
    }
    return exchanged;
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

void take_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                        const QByteArray &cookies_of_site, const QUrl &page)
{
    const QList<QNetworkCookie> exchanged = exchanged_cookies(headers, url);
    headers.removeIf([](const auto &header) { return header.first == set_cookie; });
    // Then the page has shown what it does without the strict ones.
    const bool is_opened_by_other = headers.contains({u"Sec-Fetch-Site"_s, u"cross-site"_s});

    for (QNetworkCookie cookie : QNetworkCookie::parseCookies(cookies_of_site)) {
        const QNetworkCookie::SameSite policy = cookie.sameSitePolicy();
        const bool is_held_back = is_opened_by_other && policy == QNetworkCookie::SameSite::Strict;
        const bool is_for_url = is_matching(record_of(cookie), url);
        const bool is_exchanged = std::ranges::any_of(exchanged, [&](const QNetworkCookie &other) {
            return other.name() == cookie.name() &&
                   (other.value() == cookie.value() || (is_for_url && !is_held_back));
        });
        if (is_for_url && !is_exchanged && page != url) {
            // Without being told to, a script sends cookies only to the host of its page.
            const QUrl own_host = page.resolved(QUrl(cookie.path()));
            if (page.host() == url.host() || !is_matching(record_of(cookie), own_host))
                continue;
            cookie.setDomain(page.host());
        }
        const bool may_go = page.isEmpty() ? policy == QNetworkCookie::SameSite::None : !is_held_back;
        if (is_exchanged || may_go)
            headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

void take_link_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                             const QByteArray &cookies_of_site, bool is_framed)
{
    QSet<QByteArray> sent;
    for (const QNetworkCookie &cookie : exchanged_cookies(headers, url))
        sent += cookie.name();
    headers.removeIf(
        [](const auto &header) { return header.first.endsWith("Cookie"_L1, Qt::CaseInsensitive); });

    QList<QNetworkCookie> cookies = QNetworkCookie::parseCookies(cookies_of_site);
    cookies.removeIf(
        [](const auto &cookie) { return cookie.sameSitePolicy() == QNetworkCookie::SameSite::Strict; });
    const auto is_held_back = [&](const QNetworkCookie &cookie) {
        return is_matching(record_of(cookie), url) && !sent.contains(cookie.name());
    };
    is_framed |= std::ranges::any_of(cookies, is_held_back);
    for (const QNetworkCookie &cookie : std::as_const(cookies)) {
        const bool may_go = sent.contains(cookie.name()) || !is_framed ||
                            cookie.sameSitePolicy() == QNetworkCookie::SameSite::None;
        if (may_go && !is_held_back(cookie))
            headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

#include "engine/cookies/request_cookies.h"

#include "core/net/sent_cookies.h"

#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using SameSite = QNetworkCookie::SameSite;

const auto set_cookie = u"Set-Cookie"_s;
const std::pair from_other_site{u"Sec-Fetch-Site"_s, u"cross-site"_s};
const std::pair for_window{u"Sec-Fetch-Dest"_s, u"document"_s};
const auto held_back = u"Strict"_s;

TcookieRec record_of(const QNetworkCookie &cookie)
{
    return {.name = QString::fromUtf8(cookie.name()),
            .value = QString::fromUtf8(cookie.value()),
            .domain = cookie.domain(),
            .path = cookie.path(),
            .httpOnly = cookie.isHttpOnly(),
            .secure = cookie.isSecure(),
            .session = true,
            .sameSite = cookie.sameSitePolicy() == SameSite::Strict ? held_back : QString()};
}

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

QStringList cookies_held_back(const TFullRequest &request, const QUrl &server)
{
    QStringList pairs;
    for (TcookieRec cookie : cookies_of_headers(request)) {
        cookie.path = u"/"_s; // whoever asks knows which address of the server it is
        if (cookie.sameSite == held_back && is_matching(cookie, server))
            pairs += cookie.name + u'=' + cookie.value;
    }
    return pairs;
}

void take_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                        const QByteArray &cookies_of_site, const QUrl &page)
{
    const QList<QNetworkCookie> exchanged = exchanged_cookies(headers, url);
    headers.removeIf([](const auto &header) { return header.first == set_cookie; });
    // Then the page has shown what it does without the strict ones.
    const bool is_opened_by_other = headers.contains(from_other_site);
    const QList<QNetworkCookie> cookies = QNetworkCookie::parseCookies(cookies_of_site);
    const auto is_for_url = [&](const QNetworkCookie &cookie) { return is_matching(record_of(cookie), url); };
    const auto is_exchanged = [&](const QNetworkCookie &cookie) {
        return std::ranges::any_of(exchanged, [&](const QNetworkCookie &other) {
            return other.name() == cookie.name() && (is_for_url(cookie) || other.value() == cookie.value());
        });
    };
    const bool goes_without =
        page.isEmpty() && std::ranges::any_of(cookies, [&](const QNetworkCookie &cookie) {
            return cookie.sameSitePolicy() == SameSite::None && is_for_url(cookie) && !is_exchanged(cookie);
        });
    for (QNetworkCookie cookie : cookies) {
        const bool was_exchanged = is_exchanged(cookie);
        if (is_for_url(cookie) && !was_exchanged) {
            // Without being told to, a script sends cookies only to the host of its page.
            const QUrl own_host = page.resolved(QUrl(cookie.path()));
            if (page.host() == url.host() || !is_matching(record_of(cookie), own_host))
                continue;
            cookie.setDomain(page.host());
        }
        const SameSite policy = cookie.sameSitePolicy();
        const bool may_go = page.isEmpty() ? policy == SameSite::None && !goes_without
                                           : !is_opened_by_other || policy != SameSite::Strict;
        if (!was_exchanged && !may_go)
            continue;
        cookie.setSameSitePolicy(SameSite::Default);
        headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

void take_link_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                             const QByteArray &cookies_of_site, bool is_framed)
{
    const bool was_asked_for = headers.contains(for_window);
    QSet<QByteArray> sent;
    for (const QNetworkCookie &cookie : exchanged_cookies(headers, url))
        sent += cookie.name();
    headers.removeIf([&](const auto &header) {
        return header.first == set_cookie ||
               (!was_asked_for && header.first.compare("Cookie"_L1, Qt::CaseInsensitive) == 0);
    });
    const QList<QNetworkCookie> cookies = QNetworkCookie::parseCookies(cookies_of_site);
    is_framed |= !was_asked_for && std::ranges::any_of(cookies, [&](const QNetworkCookie &cookie) {
        return cookie.sameSitePolicy() != SameSite::Strict && !sent.contains(cookie.name()) &&
               is_matching(record_of(cookie), url);
    });
    for (QNetworkCookie cookie : cookies) {
        const SameSite policy = cookie.sameSitePolicy();
        const bool is_own = is_matching(record_of(cookie), url);
        const bool is_sent = sent.contains(cookie.name());
        const bool may_be_strict =
            policy == SameSite::Strict || (policy == SameSite::Default && !(is_own && is_sent));
        const bool is_deleted = is_own && !is_sent && (is_framed || !was_asked_for || !may_be_strict);
        if (is_deleted || (is_framed && !is_sent && policy != SameSite::None))
            continue;
        cookie.setSameSitePolicy(may_be_strict ? SameSite::Strict : SameSite::Default);
        headers.append({set_cookie, QString::fromUtf8(cookie.toRawForm())});
    }
}

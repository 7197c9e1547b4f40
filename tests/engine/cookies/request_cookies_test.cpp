#include "engine/cookies/netscape_cookies.h"
#include "engine/cookies/request_cookies.h"
#include "tests/print.h"

#include <QNetworkCookie>
#include <QNetworkCookieJar>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QByteArray cookies_file(const QString &url, const QString &headers)
{
    QByteArray lines;
    for (const TcookieRec &cookie : cookies_of_headers({.url = url, .headers = headers}))
        lines += netscape_line(cookie);
    return lines;
}

TEST(RequestCookies, StayWithTheirHostAndKeepEveryCharacter)
{
    EXPECT_EQ(cookies_file(u"https://www.kino.test/film"_s,
                           u"cookie: pref=\"a'b \\\\c\" ; b=c=d;;e=\r\nReferer:x\r\n"_s),
              "www.kino.test\tFALSE\t/\tTRUE\t0\tpref\t\"a'b \\\\c\"\n"
              "www.kino.test\tFALSE\t/\tTRUE\t0\tb\tc=d\n"
              "www.kino.test\tFALSE\t/\tTRUE\t0\te\t\n");
}

TEST(RequestCookies, GoWhereTheirSiteWantsThemWithTheValueThatTheyHaveByNow)
{
    EXPECT_EQ(cookies_file(u"http://www.kino.test/film"_s,
                           u"Cookie:ticket=old; own=1\r\n"
                           "Set-Cookie:ticket=new; domain=.kino.test; path=/\r\n"
                           "Set-Cookie:key=2; secure; HttpOnly; domain=media.kino.test; path=/pieces\r\n"_s),
              ".kino.test\tTRUE\t/\tFALSE\t0\tticket\tnew\n"
              "#HttpOnly_media.kino.test\tFALSE\t/pieces\tTRUE\t0\tkey\t2\n"
              "www.kino.test\tFALSE\t/\tFALSE\t0\town\t1\n");
}

// yt-dlp and our relay each write it their own way.
TEST(RequestCookies, FindAHostWithAnUmlaut)
{
    const QString url = u"https://www.bücher.de/film"_s;
    const QList<TcookieRec> cookies =
        cookies_of_headers({.url = url, .headers = u"Cookie:a=1\r\nSet-Cookie:b=2; domain=.bücher.de\r\n"_s});
    ASSERT_EQ(cookies.size(), 2);
    EXPECT_EQ(cookies[0].domain, u".xn--bcher-kva.de"_s);
    EXPECT_EQ(cookies[1].domain, u"www.xn--bcher-kva.de"_s);
    for (const TcookieRec &cookie : cookies) {
        QNetworkCookieJar jar;
        jar.insertCookie(cookie_of(cookie));
        EXPECT_EQ(jar.cookiesForUrl(url).size(), 1);
        EXPECT_TRUE(is_matching(cookie, url));
    }
}

TEST(RequestCookies, OfOneSiteGiveWayToOthers)
{
    const TFullRequest request{.url = u"https://www.kino.test/film"_s,
                               .headers =
                                   u"Cookie:sid=1\r\nReferer:x\r\nSet-Cookie:sid=1; domain=.kino.test\r\n"
                                   "Set-Cookie:pass=2; domain=cdn.test\r\n"_s};
    EXPECT_EQ(headers_without_cookies_of(u"kino.test"_s, request),
              u"Referer:x\r\nSet-Cookie:pass=2; domain=cdn.test\r\n"_s);
}

} // namespace

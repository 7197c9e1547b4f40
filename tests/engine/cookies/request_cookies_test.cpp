#include "engine/cookies/netscape_cookies.h"
#include "engine/cookies/request_cookies.h"
#include "tests/print.h"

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

TEST(RequestCookies, GoWhereTheirSiteWantsThemWithTheValueThatTheBrowserSent)
{
    EXPECT_EQ(cookies_file(u"http://www.kino.test/film"_s,
                           u"Cookie:ticket=new; own=1\r\n"
                           "Set-Cookie:ticket=old; domain=.kino.test; path=/\r\n"
                           "Set-Cookie:key=2; secure; HttpOnly; domain=media.kino.test; path=/pieces\r\n"_s),
              ".kino.test\tTRUE\t/\tFALSE\t0\tticket\tnew\n"
              "#HttpOnly_media.kino.test\tFALSE\t/pieces\tTRUE\t0\tkey\t2\n"
              "www.kino.test\tFALSE\t/\tFALSE\t0\town\t1\n");
}

// What the browser has for the site, and what each of its hosts then gets from a download.
TEST(RequestCookies, ADownloadHasThoseThatTheBrowserWouldSend)
{
    const QByteArray all = "sid=1; secure; domain=.kino.test; path=/\n"
                           "__Host-own=2; secure; SameSite=Strict; domain=www.kino.test; path=/\n"
                           "key=3; secure; domain=keys.kino.test; path=/\n"
                           "new=4; secure; domain=cdn.kino.test; path=/\n"
                           "any=5; secure; SameSite=None; domain=.kino.test; path=/pieces";
    const struct {
        const char *what;
        QString url;
        QString page;
        QString headers;
        QString www, cdn, keys, pieces = u"any"_s;
    } cases[] = {
        {"a member plays a film", u"https://www.kino.test/a.m3u8"_s, u"https://www.kino.test/film"_s,
         u"Cookie:sid=1; __Host-own=2"_s, u"sid __Host-own"_s, u"sid new"_s, u"sid key"_s, u"sid new any"_s},
        {"a signed stream", u"https://cdn.kino.test/a.m3u8"_s, u"https://www.kino.test/film"_s,
         u"Cookie:sid=1; new=4"_s, u"sid __Host-own"_s, u"sid new"_s, u"sid key"_s, u"sid new any"_s},
        {"a script asks another host without cookies",
         u"https://cdn.kino.test/a.m3u8"_s,
         u"https://www.kino.test/film"_s,
         u"Accept:*/*"_s,
         u"sid __Host-own"_s,
         {},
         u"key"_s},
        {"or its own",
         u"https://www.kino.test/a.m3u8"_s,
         u"https://www.kino.test/film"_s,
         u"Accept:*/*"_s,
         {},
         u"new"_s,
         u"key"_s,
         u"new any"_s},
        {"a page on which a script has logged in", u"https://www.kino.test/film"_s,
         u"https://www.kino.test/film"_s, u"Accept:*/*"_s, u"sid __Host-own"_s, u"sid new"_s, u"sid key"_s,
         u"sid new any"_s},
        {"one that another site has opened", u"https://www.kino.test/film"_s, u"https://www.kino.test/film"_s,
         u"Sec-Fetch-Site:cross-site"_s, u"sid"_s, u"sid new"_s, u"sid key"_s, u"sid new any"_s},
        {"another site has opened the page",
         u"https://cdn.kino.test/a.m3u8"_s,
         u"https://www.kino.test/film"_s,
         u"Sec-Fetch-Site:cross-site"_s,
         u"sid"_s,
         {},
         u"key"_s},
        {"another site wants something done",
         u"https://www.kino.test/act.php/x.m3u8?do=delete"_s,
         {},
         u"Accept:*/*"_s,
         {},
         {},
         {}},
        {"a player in a frame with a login",
         u"https://www.kino.test/a.m3u8"_s,
         {},
         u"cookie:sid=1"_s,
         u"sid"_s,
         u"sid"_s,
         u"sid"_s,
         u"sid any"_s},
        {"another site's stream has set one",
         u"https://cdn.kino.test/a.m3u8"_s,
         {},
         u"Set-Cookie:new=4"_s,
         {},
         u"new"_s,
         {},
         u"new any"_s},
    };
    for (const auto &[what, url, page, line, www, cdn, keys, pieces] : cases) {
        QList<std::pair<QString, QString>> headers{{line.section(u':', 0, 0), line.section(u':', 1)}};
        take_cookies_along(headers, QUrl(url), all, QUrl(page));
        const QList<TcookieRec> cookies = cookies_of_headers({.url = url, .headers = header_text(headers)});
        const auto sent_to = [&](const QString &address) {
            QStringList names;
            for (const TcookieRec &cookie : cookies)
                if (is_matching(cookie, QUrl(address)))
                    names += cookie.name;
            return names.join(u' ');
        };
        SCOPED_TRACE(what);
        EXPECT_EQ(sent_to(u"https://www.kino.test/key"_s), www);
        EXPECT_EQ(sent_to(u"https://cdn.kino.test/b.m3u8"_s), cdn);
        EXPECT_EQ(sent_to(u"https://keys.kino.test/1"_s), keys);
        EXPECT_EQ(sent_to(u"https://cdn.kino.test/pieces/1"_s), pieces);
        EXPECT_EQ(sent_to(u"https://other.test/"_s) + sent_to(u"http://www.kino.test/"_s), QString());
    }
}

TEST(RequestCookies, APageThatAnotherSiteMayHaveOpenedGetsWhatTheBrowserGivesToLinks)
{
    const auto names = [](const QString &sent, bool is_framed = false) {
        QList<std::pair<QString, QString>> headers{{u"Accept"_s, u"*/*"_s}, {u"Cookie"_s, sent}};
        take_link_cookies_along(headers, QUrl(u"https://www.kino.test/film"_s),
                                "act=1; secure; SameSite=Strict; domain=www.kino.test; path=/\n"
                                "sid=2; SameSite=Lax; domain=.kino.test; path=/\n"
                                "own=3; secure; domain=kino.test; path=/\n"
                                "any=4; secure; SameSite=None; domain=.kino.test; path=/",
                                is_framed);
        QStringList all;
        for (const auto &[name, value] : headers)
            all += value.section(u'=', 0, 0);
        return all.join(u' ');
    };
    EXPECT_EQ(names(u"act=1; sid=2; any=4"_s), u"*/* sid own any"_s);
    EXPECT_EQ(names(u"any=4"_s), u"*/* any"_s) << "in another site's frame";
    EXPECT_EQ(names(u"sid=2; any=4"_s, true), u"*/* sid any"_s);
}

} // namespace

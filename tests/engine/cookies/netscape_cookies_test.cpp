#include "engine/cookies/netscape_cookies.h"
#include "tests/core/files/fixture.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

TcookieRec cookie(const QString &domain, const QString &path = u"/"_s)
{
    return {.name = u"login"_s, .value = u"1"_s, .domain = domain, .path = path, .session = true};
}

} // namespace

TEST(IsMatching, FollowsTheRulesOfBrowsers)
{
    struct Case {
        TcookieRec cookie;
        const char *url;
        bool matches;
    };
    TcookieRec secure = cookie(u"site.com"_s);
    secure.secure = true;
    TcookieRec old = cookie(u"site.com"_s);
    old.session = false;
    old.expires = 1;
    const Case cases[] = {
        {cookie(u"site.com"_s), "http://site.com", true},
        {cookie(u"site.com"_s), "http://SITE.com/a?b#c", true},
        {cookie(u"Site.Com"_s), "http://site.com/", true},
        {cookie(u"site.com"_s), "http://www.site.com/", false},
        {cookie(u".site.com"_s), "http://site.com/", true},
        {cookie(u".site.com"_s), "http://www.site.com/", true},
        {cookie(u".site.com"_s), "http://mysite.com/", false},
        {cookie(u".site.com"_s), "http://site.com.evil.net/", false},
        {cookie(u".0.0.1"_s), "http://127.0.0.1/", false},
        {cookie(u".xn--bcher-kva.de"_s), "http://www.bücher.de/", true},
        {cookie({}), "http://site.com/", false},
        {cookie(u"site.com"_s, u"/video"_s), "http://site.com/video", true},
        {cookie(u"site.com"_s, u"/video"_s), "http://site.com/video/1", true},
        {cookie(u"site.com"_s, u"/video"_s), "http://site.com/videos", false},
        {cookie(u"site.com"_s, u"/video/"_s), "http://site.com/video/1", true},
        {cookie(u"site.com"_s, u"/video/"_s), "http://site.com/video", false},
        {secure, "http://site.com/", false},
        {secure, "https://site.com/", true},
        {old, "https://site.com/", false},
    };
    for (const Case &test : cases) {
        EXPECT_EQ(is_matching(test.cookie, QUrl(QString::fromUtf8(test.url))), test.matches)
            << test.cookie.domain.toStdString() << test.cookie.path.toStdString() << " at " << test.url;
    }
}

TEST(NetscapeLine, IsReadBackAsItWas)
{
    const struct {
        TcookieRec cookie;
        const char *line;
    } cases[] = {
        {cookie(u"site.com"_s), "site.com\tFALSE\t/\tFALSE\t0\tlogin\t1\n"},
        {{.name = u"login"_s,
          .value = u"žluť"_s,
          .domain = u".site.com"_s,
          .path = u"/a b"_s,
          .expires = 1.7e9 + 0.5,
          .httpOnly = true,
          .secure = true},
         "#HttpOnly_.site.com\tTRUE\t/a b\tTRUE\t1700000000\tlogin\tžluť\n"},
        {{.name = u"empty"_s, .domain = u"site.com"_s, .path = u"/"_s, .expires = -1, .session = true},
         "site.com\tFALSE\t/\tFALSE\t0\tempty\t\n"},
    };
    for (const auto &test : cases) {
        const QByteArray line = netscape_line(test.cookie);
        EXPECT_EQ(line, test.line);
        const auto read = decode_netscape_line(QString::fromUtf8(line).chopped(1));
        ASSERT_TRUE(read);
        EXPECT_EQ(netscape_line(*read), line);
    }
}

TEST(NetscapeLine, NoCookieBreaksTheFile)
{
    for (const QString &piece : {u"a\tb"_s, u"a\nsite.com\tFALSE\t/\tFALSE\t0\tother\t1"_s, u"a\rb"_s}) {
        for (QString TcookieRec::*field :
             {&TcookieRec::name, &TcookieRec::value, &TcookieRec::domain, &TcookieRec::path}) {
            TcookieRec bad = cookie(u"site.com"_s);
            bad.*field = piece;
            EXPECT_EQ(netscape_line(bad), "");
        }
    }
}

TEST(DecodeNetscapeLine, TakesWhatOthersWrite)
{
    const auto value = [](const QString &line) {
        const auto read = decode_netscape_line(line);
        return read ? read->domain + u' ' + read->value : u"-"_s;
    };
    EXPECT_EQ(value(u"site.com\ttrue \t/\tFALSE\t1\tname\tvalue"_s), u".site.com value"_s);
    EXPECT_EQ(value(u".site.com\tTRUE\t/\tFALSE\tsoon\tname\tvalue"_s), u".site.com value"_s);
    EXPECT_EQ(value(u"site.com\tFALSE\t/\tFALSE\t1\tname\ta\tb\t# said so\tc"_s), u"site.com a\tb"_s);
    EXPECT_EQ(value(u"site.com\tFALSE\t/\tFALSE\t1\t\tvalue"_s), u"-"_s);
    EXPECT_EQ(value(u"site.com\tFALSE\t/\tFALSE\t1\tname"_s), u"-"_s);
    EXPECT_EQ(value(u"# site.com\tFALSE\t/\tFALSE\t1\tname\tvalue"_s), u"-"_s);
}

using CookiesFile = Files;

TEST_F(CookiesFile, HasAtLeastOneCookie)
{
    const QByteArray line = "site.com\tFALSE\t/\tFALSE\t1\tname\tvalue";
    const struct {
        QByteArray content;
        bool good;
    } cases[] = {
        {"# Netscape HTTP Cookie File\r\n\r\n" + line + "\r\n", true},
        {"#HttpOnly_" + line, true},
        {"# Netscape HTTP Cookie File\n", false},
        {"{\"cookies\": []}", false},
        {QByteArray(3000, '\0') + '\n' + line, false},
        {{}, false},
    };
    for (const auto &test : cases) {
        put(path(u"cookies"_s), test.content);
        EXPECT_EQ(is_netscape_cookies_file(path(u"cookies"_s)), test.good) << test.content.toStdString();
    }
    EXPECT_FALSE(is_netscape_cookies_file(path(u"missing"_s)));
}

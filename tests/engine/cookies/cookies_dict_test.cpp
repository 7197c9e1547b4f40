#include "engine/cookies/cookies_dict.h"
#include "tests/core/files/fixture.h"
#include "tests/core/net/http_server.h"
#include "tests/core/process/fixture.h"

#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

QJsonArray cookies(const QByteArray &json)
{
    return QJsonDocument::fromJson('[' + json + ']').array();
}

// As Chromium 156 tells it.
const QByteArray login =
    R"({"name": "login", "value": "1", "domain": "site.com", "path": "/", "expires": 9e9, "size": 6,
        "httpOnly": true, "secure": false, "session": false, "priority": "Medium", "sourceScheme": "NonSecure",
        "sourcePort": 80})";
const QByteArray theme =
    R"({"name": "theme", "value": "dark", "domain": ".site.com", "path": "/", "expires": -1,
                             "session": true})";

const QByteArray embedded =
    R"({"name": "login", "value": "other", "domain": "site.com", "path": "/", "session": true,
        "partitionKey": {"topLevelSite": "http://elsewhere.com", "hasCrossSiteAncestor": true}})";

QByteArray cookie_lines(const TCookiesDict &dict, const QUrl &url = {})
{
    const QByteArray text = dict.build_netscape_cookies(url).value_or("\n\n(none)");
    return text.mid(text.indexOf("\n\n") + 2);
}

} // namespace

TEST(CookiesDict, TheLatestFetchHolds)
{
    TCookiesDict dict;
    EXPECT_EQ(cookie_lines(dict), "(none)");

    TCookieStats first;
    dict.import_cookies(cookies(login + ',' + theme + ',' + embedded + R"(, {"name": "no domain"}, 5)"),
                        u"chrome"_s, first);
    EXPECT_EQ(first.total, 2);
    EXPECT_EQ(first.nb_session, 1);
    EXPECT_EQ(first.nb_added, 2);
    dict.import_cookies(cookies(R"({"name": "other", "domain": "b.com", "path": "/", "session": true})"),
                        u"edge"_s, first);

    TCookieStats second;
    QByteArray changed = login;
    changed.replace(R"("value": "1")", R"("value": "2")");
    dict.import_cookies(cookies(changed), u"chrome"_s, second);
    EXPECT_EQ(second.nb_updated, 1);
    EXPECT_EQ(second.nb_added, 0);
    EXPECT_EQ(cookie_lines(dict), "b.com\tFALSE\t/\tFALSE\t0\tother\t\n"
                                  "#HttpOnly_site.com\tFALSE\t/\tFALSE\t9000000000\tlogin\t2\n");

    TCookieStats third;
    dict.import_cookies(cookies(changed), u"chrome"_s, third);
    EXPECT_EQ(third.nb_ignored, 1);
}

TEST(CookiesDict, TellsOfEachImportThatBringsNews)
{
    using enum ECookieDictState;
    TCookiesDict dict;
    std::vector<ECookieDictState> previous;
    QObject::connect(&dict, &TCookiesDict::OnDictStateChanged,
                     [&](ECookieDictState state) { previous.push_back(state); });
    TCookieStats stats;
    EXPECT_EQ(dict.import_cookies({}, u"chrome"_s, stats), 0);
    EXPECT_EQ(dict.state(), cookiedict_idle);
    EXPECT_EQ(dict.import_cookies(cookies(login), u"chrome"_s, stats), 1);
    EXPECT_EQ(dict.import_cookies(cookies(login), u"chrome"_s, stats), 0);
    EXPECT_EQ(dict.import_cookies(cookies(login + ',' + theme), u"chrome"_s, stats), 1);
    EXPECT_EQ(previous, (std::vector{cookiedict_idle, cookiedict_available}));
}

TEST(CookiesDict, APageGetsItsOwnCookies)
{
    TCookiesDict dict;
    TCookieStats stats;
    dict.import_cookies(cookies(login + ',' + theme), u"chrome"_s, stats);
    EXPECT_EQ(cookie_lines(dict, QUrl(u"http://www.site.com/"_s)),
              ".site.com\tTRUE\t/\tFALSE\t0\ttheme\tdark\n");
    EXPECT_EQ(cookie_lines(dict, QUrl(u"http://elsewhere.com/"_s)), "");
    EXPECT_TRUE(dict.build_netscape_cookies()->startsWith("# Netscape HTTP Cookie File\n"));
}

TEST(CookiesDict, ItsJsonIsThatOfTheBrowser)
{
    TCookiesDict dict;
    TCookieStats stats;
    dict.import_cookies(cookies(login), u"chrome"_s, stats);
    const QJsonObject json = dict.cookies_json().at(0).toObject();
    const QJsonObject told = cookies(login).at(0).toObject();
    for (const QString &name : told.keys())
        EXPECT_EQ(json[name], told[name]) << name.toStdString();
    EXPECT_EQ(json["browser"_L1], u"chrome"_s);

    TCookiesDict copy;
    copy.import_cookies(dict.cookies_json(), u"edge"_s, stats);
    EXPECT_EQ(copy.cookies_json(), dict.cookies_json());
}

using CookiesFile = Files;

TEST_F(CookiesFile, YtDlpSendsWhatIsInIt)
{
    HttpServer server([](const HttpRequest &) { return http_ok("<html></html>"); });
    TCookiesDict dict;
    TCookieStats stats;
    QByteArray json = login + ',' + theme;
    json.replace(".site.com", "127.0.0.1").replace("site.com", "127.0.0.1");
    dict.import_cookies(cookies(json), u"chrome"_s, stats);
    put(path(u"cookies"_s), dict.build_netscape_cookies(server.url()).value_or(""));
    const auto run = new_runapp_from_args({u"yt-dlp"_s, u"--ignore-config"_s, u"--simulate"_s, u"--cookies"_s,
                                           path(u"cookies"_s), u"--"_s, server.url().toString()});
    ASSERT_TRUE(run->run());
    ASSERT_TRUE(wait_for([&] { return run->is_finished(); }));
    ASSERT_FALSE(server.requests.isEmpty()) << run->stdout_rec().toStdString();
    EXPECT_EQ(server.requests.first().headers.value("cookie"), "login=1; theme=dark");
}

// The digest comes from Python's hashlib.
TEST(Cookie, ItsSignatureLeavesOutValueAndExpiry)
{
    const TcookieRec cookie{.name = u"id"_s,
                            .value = u"1"_s,
                            .domain = u".a.org"_s,
                            .path = u"/"_s,
                            .expires = 5,
                            .secure = true};
    EXPECT_EQ(signature(cookie), u"21a4f773058c7d17ec8b2f963b380bef889244de"_s);
}

TEST(Cookie, OnlyAChangeRenewsItsDate)
{
    TcookieRec cookie{.value = u"1"_s};
    set_field(cookie, &TcookieRec::value, u"1"_s);
    EXPECT_EQ(cookie.fetchDate, 0);
    set_field(cookie, &TcookieRec::expires, 5);
    EXPECT_GT(cookie.fetchDate, 0);
}

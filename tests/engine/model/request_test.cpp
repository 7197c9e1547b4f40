#include "engine/model/credential_handler.h"
#include "engine/model/request.h"
#include "engine/model/site_secrets.h"
#include "tests/print.h"

#include <QElapsedTimer>
#include <QUrl>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

TEST(Request, HasAnIdentityOfAllThatIsAsked)
{
    // sha1sum of "http://a/A:1\r\n", the same with "_pli3", and with the hash of "jox" behind it.
    TFullRequest request{.url = u"http://a/"_s, .headers = u"A:1\r\n"_s};
    EXPECT_EQ(request.build_url_hash(), u"2690f5ded54428c638ad74e66e9d145920ffc0d7"_s);
    request.playlist_index = 3;
    EXPECT_EQ(request.build_url_hash(), u"fd9d7ec230d6da9389ccd343bed2477c26336dfd"_s);
    request.credential = {
        .credential_type = ECredentialType::ct_username_password, .username = u"jo"_s, .password = u"x"_s};
    EXPECT_EQ(request.build_url_hash(), u"7d1187d9eb756c18f2b5cf83de2f1a091a8b3543"_s);
    request.url.clear();
    EXPECT_EQ(request.build_url_hash(), QString());
}

TEST(Headers, AreLines)
{
    const QString headers = header_text({{u"Referer"_s, u"http://a/"_s}, {u"Cookie"_s, u"a=b"_s}});
    EXPECT_EQ(headers, u"Referer:http://a/\r\nCookie:a=b\r\n"_s);
    EXPECT_THAT(header_lines(headers), ElementsAre(u"Referer:http://a/"_s, u"Cookie:a=b"_s));
    EXPECT_TRUE(have_cookie_in_headers(headers));
    EXPECT_FALSE(have_cookie_in_headers(u"cookie:a=b\r\n"_s));
}

TEST(Request, TellsItsSecretsToNoOtherHost)
{
    const TFullRequest request{.url = u"https://x.com/list"_s,
                               .headers = u"Referer:http://a/\r\nCookie:a=b\r\nX-Own:1\r\n"_s};
    EXPECT_EQ(request.headers_for(u"https://x.com/clip"_s), request.headers);
    EXPECT_EQ(request.headers_for(u"https://y.com/clip"_s), u"Referer:http://a/\r\n"_s);
}

TEST(Request, ALoginThatWasTypedForItGoesToItsServer)
{
    const struct {
        QString address;
        bool is_for;
    } cases[] = {
        {u"https://www.kino.co.uk/a"_s, true},      {u"https://pages.kino.co.uk/a"_s, false},
        {u"http://kino.co.uk/a"_s, false},          {u"https://kino.co.uk:8443/a"_s, false},
        {u"https://kino.co.uk.example/a"_s, false}, {u"https://other.co.uk/a"_s, false},
    };
    TFullRequest request{.url = u"https://kino.co.uk/a"_s};
    request.credential.credential_type = ECredentialType::ct_username_password;
    TFullRequest moved = request;
    moved.move_to(u"https://other.co.uk/a"_s); // a list has led it there
    for (const auto &[address, is_for] : cases)
        for (const TFullRequest &asked : {request, moved})
            EXPECT_EQ(asked.is_own_site(address), is_for) << address.toStdString();
}

TEST(Request, OnlyItsOwnServerHearsOfAPage)
{
    const struct {
        QString page;
        QString server;
        QString heard;
    } cases[] = {
        {u"https://site.com/me?key=1"_s, u"https://site.com"_s, u"https://site.com/me?key=1"_s},
        {u"https://site.com:443/me"_s, u"https://site.com"_s, u"https://site.com:443/me"_s},
        {u"https://site.com/me"_s, u"https://site.com.evil"_s, u"https://site.com/"_s},
        {u"https://site.com/me"_s, u"https://sub.site.com"_s, u"https://site.com/"_s},
        {u"https://site.com/me"_s, u"https://site.com:8443"_s, u"https://site.com/"_s},
        {u"https://site.com/me"_s, u"http://site.com"_s, u"https://site.com/"_s},
        {u"https://me:word@site.com/me"_s, u"https://other.com"_s, u"https://site.com/"_s},
    };
    for (const auto &[page, server, heard] : cases)
        EXPECT_EQ(shown_referer("Referer: "_L1 + page, server, {}), "Referer: "_L1 + heard);
}

TEST(Request, OneThatRadarHasFoundShowsOthersOnlyTheHostOfItsPage)
{
    const QString headers = u"Referer: https://x.com/watch/5f1c\r\nX-Own:1\r\n"_s;
    const TFullRequest request{
        .url = u"https://x.com/list"_s, .headers = headers, .origin = request_origin_radar};
    EXPECT_EQ(request.headers_for(u"https://x.com/clip"_s), headers);
    EXPECT_EQ(request.headers_for(u"https://y.com/clip"_s), u"Referer: https://x.com/\r\n"_s);
}

TEST(CredentialHandler, MatchesAddresses)
{
    const auto matches = [](const QString &pattern, const QString &address) {
        return TCredentialHandler({.match_string = pattern}).matches(address);
    };
    EXPECT_TRUE(matches(u"//a\\.com/.*x"_s, u"http://a.com/\nx"_s));
    EXPECT_TRUE(matches(u"//A\\.com/"_s, u"http://a.com/"_s)) << "hosts have no case";
    EXPECT_FALSE(matches(u"z*"_s, u"http://a.com/"_s)) << "an empty match is none";
    EXPECT_FALSE(matches({}, u"http://a.com/"_s));

    QElapsedTimer timer;
    timer.start();
    EXPECT_FALSE(matches(u"^(a+)+$"_s, QString(200, u'a') + u'b'));
    EXPECT_LT(timer.elapsed(), 5000);
}

TEST(CredentialHandler, ALoginGoesToNoOtherSite)
{
    const struct {
        QString pattern;
        QStringList meant;
        QStringList foreign;
    } cases[] = {
        {u"site.com"_s,
         {u"https://site.com"_s, u"http://www.site.com:81/a"_s,
          u"https://site.com/?next=https://site.com/a"_s, u"https://me:secret@site.com/a"_s, u"site.com/a"_s},
         {u"https://notsite.com/"_s, u"https://not-site.com/"_s, u"https://site.com.evil.example/"_s,
          u"https://site.company/"_s, u"https://site-com.example/"_s, u"https://evil.example/?u=site.com"_s,
          u"https://evil.example/site.com/"_s, u"https://site.com@evil.example/"_s,
          u"https://evil.example#site.com"_s}},
        {u".*\\.site\\.com.*"_s,
         {u"https://www.site.com/a"_s},
         {u"https://evil.example/?u=www.site.com"_s, u"https://evil.example/www.site.com/a"_s,
          u"https://www.site.com.evil.example/"_s}},
        {u"https\\:\\/\\/site\\.com\\/list"_s,
         {u"https://site.com/list?page=2"_s, u"https://site.com/lists"_s},
         {u"https://site.com/"_s, u"https://evil.example/https://site.com/list"_s}},
        {u".*site\\.com/members/"_s,
         {u"https://www.site.com/members/a"_s},
         {u"https://evil.example/site.com/members/"_s}},
        {u"site"_s,
         {u"https://site.com/"_s, u"https://www.site.org/a"_s},
         {u"https://site.evil.example/"_s, u"https://website.com/"_s, u"https://evil.example/site"_s}},
        {u"www.site.com"_s, {u"https://www.site.com/"_s}, {u"https://www-site.com/"_s}},
        {u"site.com/private"_s,
         {u"https://site.com:8443/private/1"_s, u"https://SITE.com/private"_s},
         {u"https://site.com/public"_s, u"https://evil.example:80/site.com/private"_s}},
        {u"site.com:8443/"_s, {u"https://site.com:8443/a"_s}, {u"https://site.com:80/a"_s}},
        {u"*.site.com"_s,
         {u"https://site.com/"_s, u"https://a.www.site.com/x"_s},
         {u"https://notsite.com/"_s, u"https://www.site.com.evil.example/"_s}},
        {u"https?://(www.)?site.com"_s,
         {u"https://site.com/a"_s, u"http://www.site.com/a"_s},
         {u"https://site-com.example/"_s, u"https://www-site.com/"_s}},
        {u"\\.site\\.(com|org)"_s, {u"https://www.site.org/a"_s}, {u"https://www.site.com.example/"_s}},
        {u".*"_s, {u"https://site.com/a"_s, u"https://other.example/"_s}, {}},
        {u"^https?://"_s, {u"https://site.com/a"_s, u"http://other.example/"_s}, {}},
        {u".*site.com.*"_s,
         {u"https://site.com/a"_s, u"https://www.site.com:8443/"_s},
         {u"https://notsite.com/"_s, u"https://site.com.evil.example/"_s, u"https://evil.example/site.com"_s,
          u"https://evil.example/?u=site.com"_s}},
        {u".*site.*/video/"_s,
         {u"https://site.org/a/video/1"_s},
         {u"https://mysite.org/video/1"_s, u"https://site.evil.example/video/1"_s}},
        {u"(.*site.com|https?://other.org/(a|b)/.*)"_s,
         {u"https://site.com/a"_s, u"https://other.org/b/1"_s},
         {u"https://notsite.com/"_s, u"https://another.org/a/1"_s, u"https://other.org/c/1"_s}},
        {u"^(http|https)://([^/]*\\.)?site\\.com(:\\d+)?(/.*)?$"_s,
         {u"https://site.com/a"_s, u"http://m.www.site.com:81/"_s},
         {u"https://notsite.com/"_s, u"https://site.com.evil.example/"_s}},
        {u"http.*[\\w.-]*site.com(?:[/?#]|$)"_s, {u"https://site.com/a"_s}, {u"https://notsite.com/"_s}},
        {u"192.168.1.5"_s, {u"http://192.168.1.5:80/a"_s}, {u"http://192.168.1.50/"_s}},
        {u"nas:8080"_s, {u"http://nas:8080/a"_s}, {u"http://nas:80801/"_s, u"http://nas.example:8080/"_s}},
        {u"/members/"_s, {}, {u"https://evil.example/members/"_s, u"http://nas/members/"_s}},
    };
    for (const auto &[pattern, meant, foreign] : cases) {
        const TCredentialHandler handler({.match_string = pattern});
        for (const QString &address : meant)
            EXPECT_TRUE(handler.matches(address)) << pattern.toStdString() << ' ' << address.toStdString();
        for (const QString &address : foreign)
            EXPECT_FALSE(handler.matches(address)) << pattern.toStdString() << ' ' << address.toStdString();
        EXPECT_EQ(handler.is_for_any_site(), foreign.isEmpty()) << pattern.toStdString();
    }
}

TEST(CredentialHandler, SaysWhatIsWrongWithAPattern)
{
    const TCredentialHandler wrong({.match_string = u"a(b"_s});
    EXPECT_FALSE(wrong.regex_is_valid());
    EXPECT_NE(wrong.error_text, QString());
    EXPECT_FALSE(wrong.matches(u"a(b"_s));
    const TCredentialHandler right({.match_string = u"a\\(b"_s});
    EXPECT_EQ(right.error_text, QString());
    EXPECT_TRUE(right.matches(u"a(b"_s));
}

TEST(CredentialHandler, ALoginFollowsAPageOnlyToSafetyOrWhereItsPatternNames)
{
    const struct {
        QString pattern;
        QString address;
        bool may_follow;
    } cases[] = {
        {u"site.com"_s, u"https://site.com/a"_s, true},
        {u"site.com"_s, u"https://site.com:443"_s, true},
        {u"site.com"_s, u"http://site.com/a"_s, false},
        {u"site.com"_s, u"https://site.com:8443/a"_s, false},
        {u"site.com:8443"_s, u"https://site.com:8443/a"_s, true},
        {u"site.com:8443"_s, u"http://site.com:8443/a"_s, false},
        {u"site.com:844"_s, u"https://site.com:8443/a"_s, false},
        {u"http://site.com"_s, u"http://site.com:80"_s, true},
        {u"http://site.com"_s, u"http://site.com:8080/"_s, false},
        {u"http://site.com:8080/"_s, u"http://site.com:8080"_s, true},
        {u"https?://site.com"_s, u"http://site.com/a"_s, true},
        {u"https://site.com(:8443)?/"_s, u"https://site.com:9000/a"_s, false},
        {u"site.com|http://nas.local"_s, u"http://site.com/"_s, false},
        {u".*"_s, u"http://site.com/a"_s, false},
        {u".*"_s, u"https://site.com:8443/a"_s, false},
        {u"site.com"_s, u"https://site.com\n.evil.example/"_s, false},
    };
    for (const auto &[pattern, address, may_follow] : cases) {
        using enum ECredentialType;
        const TCredentialHandler login({.match_string = pattern, .credential_type = ct_username_password});
        EXPECT_EQ(login.may_follow(address), may_follow)
            << pattern.toStdString() << ' ' << address.toStdString();
    }
    const TCredentialHandler cookies(
        {.match_string = u"site.com"_s, .credential_type = ECredentialType::ct_cookies_from_browser});
    EXPECT_TRUE(cookies.may_follow(u"http://site.com:8080/"_s)) << "they name their hosts themselves";
}

TEST(SiteSecrets, HeadersAreForOneServerAndItsSafeSide)
{
    const struct {
        const char *address;
        const char *other;
        bool is_for;
    } cases[] = {
        {"https://a.org/b", "https://A.org:443/c", true},
        {"https://a.org/b", "https://a.org:8443/b", false},
        {"https://a.org/b", "http://a.org/b", false},
        {"http://a.org/b", "https://a.org/b", true},
        {"http://a.org:8080/b", "https://a.org/b", false},
        {"https://a.org/b", "https://b.a.org/b", false},
        {"http://[::1]:8080/", "http://[::1]:8080/b", true},
    };
    for (const auto &[address, other, is_for] : cases) {
        const SiteSecrets secrets{
            .request = {.url = QString::fromLatin1(address),
                        .headers = u"Cookie:a=b\r\nDNT:1\r\nX-Own:1\r\n:method:GET\r\n"_s}};
        EXPECT_EQ(secrets.headers_for(QString::fromLatin1(other)),
                  is_for ? QStringList{u"X-Own:1"_s} : QStringList())
            << address << ' ' << other;
    }
}

TEST(SiteSecrets, AHeaderIsAlsoForTheServersThatGotItFromTheBrowser)
{
    const SiteSecrets secrets{.request = {.url = u"https://a.org/b"_s,
                                          .headers = u"Authorization:1\r\nX-Own:2\r\n"_s,
                                          .sent_elsewhere = {u"Authorization https://cdn.org:444"_s}}};
    EXPECT_EQ(secrets.headers_for(u"https://cdn.org:444/piece"_s), QStringList{u"Authorization:1"_s});
    EXPECT_EQ(secrets.headers_for(u"https://cdn.org/piece"_s), QStringList());
}

TEST(SiteSecrets, LoginsAreForTheSitesThatTheyAreMeantFor)
{
    using enum ECredentialType;
    const auto find = [&](const QString &address) {
        return address.contains("player.org"_L1)
                   ? TCredential{.friendly_name = u"player"_s,
                                 .credential_type = ct_username_password,
                                 .username = u"player"_s}
                   : TCredential{.credential_type = ct_cookies_from_browser, .username = u"browser"_s};
    };
    const struct {
        const char *what;
        ECredentialType type;
        QString login_url;
        bool is_of_list;
        // for the page itself, one that it leads to, that one by http, and a player that the settings know
        QStringList logins;
    } cases[] = {
        {"typed before anybody has refused",
         ct_username_password,
         {},
         false,
         {u"typed"_s, u"browser"_s, u"browser"_s, u"player"_s}},
        {"typed when the other has refused",
         ct_username_password,
         u"https://other.org/film"_s,
         false,
         {u"browser"_s, u"typed"_s, u"browser"_s, u"player"_s}},
        {"also where that speaks plain http",
         ct_twofactor,
         u"http://other.org/film"_s,
         false,
         {u"browser"_s, u"typed"_s, u"browser"_s, u"player"_s}},
        {"typed for a list whose titles are elsewhere",
         ct_username_password,
         u"https://other.org/"_s,
         true,
         {u"browser"_s, u"typed"_s, u"browser"_s, u"player"_s}},
        {"typed for a player that the settings know",
         ct_client_certificate,
         u"https://player.org/"_s,
         false,
         {u"browser"_s, u"browser"_s, u"browser"_s, u"typed"_s}},
        {"for the film, wherever that is",
         ct_videopass,
         {},
         false,
         {u"typed"_s, u"typed"_s, u"typed"_s, u"player"_s}},
    };
    for (const auto &[what, type, login_url, is_of_list, logins] : cases) {
        SiteSecrets secrets{.request = {.url = u"http://site.com/"_s}, .find_credential = find};
        if (is_of_list)
            secrets.list.url = u"http://site.com/list"_s;
        TFullRequest &typed = is_of_list ? secrets.list : secrets.request;
        typed.credential = {.credential_type = type, .username = u"typed"_s};
        typed.login_url = login_url;
        QStringList found;
        for (const auto &address : {u"http://site.com/a"_s, u"https://other.org/"_s, u"http://other.org/"_s,
                                    u"https://player.org/"_s})
            found += secrets.credential_for(address).username;
        EXPECT_EQ(found, logins) << what;
        typed.credential = {};
        typed.is_anonymous = true;
        EXPECT_EQ(secrets.credential_for(u"https://player.org/"_s).username, QString()) << "nor any other";
    }
}

TEST(SiteSecrets, ALinkDoesNoMoreWithTheCookiesOfABrowserThanItDoesThere)
{
    constexpr auto browser = ECredentialType::ct_cookies_from_browser;
    const auto members = u"https://www.x.com/ann/7"_s;
    const auto link = u"https://link.test/7"_s;
    const auto bank = u"https://bank.test/act"_s;
    const auto short_one = u"https://twitter.com/ann/7"_s;
    const TFullRequest by_hand{.url = link, .credential = {.credential_type = browser}};
    const struct {
        const char *what;
        SiteSecrets secrets;
        QString known; // to the settings
        QString taken; // of each site; the capital stands for its strict ones, "+" for those of a file
    } cases[] = {
        {"a page that was typed", {.request = {.url = members}, .typed = members}, members, u"lxX+b"_s},
        {"that may have been copied by a script", {.request = {.url = members}}, members, u"lx+b"_s},
        {"a link there", {.request = {.url = link}, .typed = link, .led_to = {members}}, members, u"x+"_s},
        {"and elsewhere",
         {.request = {.url = link}, .typed = link, .led_to = {members, bank}},
         members,
         u"x+"_s},
        {"any site", {.request = {.url = link}, .typed = link, .led_to = {bank}}, u"https://"_s, u"lL+xb"_s},
        {"given by hand for the page that has refused",
         {.request = by_hand, .typed = link, .led_to = {bank}},
         u"none"_s,
         u"lL+xb+"_s},
        {"a title of a list that is known",
         {.request = {.url = bank}, .list = {.url = members}, .typed = members},
         members,
         u"lxX+b+"_s},
        {"or was given them by hand",
         {.request = {.url = bank, .credential = {.credential_type = browser}},
          .list = {.url = link},
          .typed = link},
         u"none"_s,
         u"lL+xb+"_s},
        {"where any site has some",
         {.request = by_hand, .typed = link, .led_to = {bank}},
         u"https://"_s,
         u"lL+xb+"_s},
        {"a short address",
         {.request = {.url = short_one}, .typed = short_one},
         u"https://www.x.com"_s,
         u"lxX+b"_s},
        {"that is known itself",
         {.request = {.url = members}, .typed = members},
         u"https://twitter.com"_s,
         u"lxX+b"_s},
        {"or any site", {.request = {.url = short_one}, .typed = short_one}, u"https://"_s, u"lxX+b"_s},
        {"to which a link has led",
         {.request = {.url = link}, .typed = link, .led_to = {short_one}},
         u"https://www.x.com"_s,
         u"x+"_s},
        {"nothing known", {.request = {.url = members}, .typed = members}, u"none"_s, {}},
    };
    for (auto [what, secrets, known, taken] : cases) {
        secrets.find_credential = [&](const QString &address) {
            return (address.isEmpty() ? u"https://"_s : address).startsWith(known)
                       ? TCredential{.friendly_name = known, .credential_type = browser}
                       : TCredential();
        };
        const CookieRule rule = secrets.cookie_rule();
        QString found;
        for (const QString &domain : {u"link.test"_s, u".x.com"_s, u"bank.test"_s}) {
            const QChar site = domain.at(domain.startsWith(u'.') ? 1 : 0);
            found += rule(domain, false) ? QString(site) : QString();
            found += rule(domain, true) ? QString(site.toUpper()) : QString();
            found += rule(domain, {}) ? u"+"_s : QString();
        }
        EXPECT_EQ(found, taken) << what;
        EXPECT_FALSE(rule(u"notx.com"_s, true)) << what;
    }

    const SiteSecrets secrets{
        .request = {.url = members}, .find_credential = [&](const QString &address) {
            return TCredential{.friendly_name = address,
                               .credential_type =
                                   address == members ? browser : ECredentialType::ct_username_password};
        }};
    EXPECT_TRUE(secrets.cookie_rule()(u"x.com"_s, false));
    EXPECT_FALSE(secrets.cookie_rule()(u"bank.test"_s, false)) << "any other site has a login";
}

TEST(SiteSecrets, ALoginServesUnderAnyNameOfItsSite)
{
    const auto short_one = u"https://youtu.be/9"_s;
    const auto real = u"https://www.youtube.com/watch?v=9"_s;
    const auto other = u"https://vimeo.com/9"_s;
    for (const auto &[known, page, is_found] :
         {std::tuple(real, short_one, true), {short_one, real, true}, {other, real, false}}) {
        const SiteSecrets secrets{
            .request = {.url = page}, .find_credential = [site = QUrl(known).host()](const QString &address) {
                return QUrl(address).host() == site
                           ? TCredential{.credential_type = ECredentialType::ct_username_password}
                           : TCredential();
            }};
        EXPECT_EQ(secrets.credential_for(page).credential_type == ECredentialType::ct_username_password,
                  is_found)
            << page.toStdString();
    }
}

TEST(SiteSecrets, TheCookiesOfASiteGoBeforeAPasswordForAll)
{
    using enum ECredentialType;
    for (const auto &page : {u"https://www.youtube.com/watch?v=9"_s, u"https://youtu.be/9"_s}) {
        const SiteSecrets secrets{.request = {.url = page}, .find_credential = [](const QString &address) {
                                      return address.contains("youtube.com"_L1)
                                                 ? TCredential{.friendly_name = u"site"_s,
                                                               .credential_type = ct_cookies_from_browser}
                                                 : TCredential{.friendly_name = u"all"_s,
                                                               .credential_type = ct_username_password};
                                  }};
        EXPECT_EQ(secrets.credential_for(page).friendly_name, u"site"_s) << page.toStdString();
    }
}

TEST(SiteSecrets, ALoginByHttpReachesTheServerThatItIsFor)
{
    const auto login = [](const QString &name) {
        return TCredential{.friendly_name = name,
                           .credential_type = ECredentialType::ct_username_password,
                           .username = name};
    };
    SiteSecrets secrets{.request = {.url = u"https://site.com/"_s, .credential = login(u"site"_s)},
                        .asks_for_basic = true,
                        .find_credential =
                            [&](const QString &address) {
                                return address.contains("youtube.com"_L1) ? login(u"player"_s)
                                                                          : TCredential();
                            },
                        .decrypt = [](const QString &text) { return text; }};
    const auto name = [&](const QString &address) {
        const QString line = secrets.headers_for(address).value(0);
        return QByteArray::fromBase64(line.section(u' ', 1).toLatin1());
    };
    EXPECT_EQ(name(u"https://site.com/a"_s), "site:");
    EXPECT_EQ(name(u"https://youtube.com/"_s), "player:");
    EXPECT_EQ(name(u"https://other.org/"_s), "");
    EXPECT_EQ(name(u"http://site.com/a"_s), "");
    EXPECT_EQ(secrets.credential_for(u"https://youtu.be/7"_s).username, u"player"_s);
    EXPECT_EQ(name(u"https://youtu.be/7"_s), "") << "that server may be anybody's";
}

} // namespace

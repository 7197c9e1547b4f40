/*
 * Runs downloads against local HTTP servers that refuse requests without the right login or
 * cookie, and checks which server is sent what and when an item goes on. Credentials come in by
 * two ways: a list that is handed to a repository as a whole, or a login typed into a single item.
 * The servers note the requests or a header of them, and the tests compare these notes after
 * waiting for a state of the item. The fixtures build on one another: the first has a page that
 * wants a login header, one adds a browser profile that a Python process holds open, another adds
 * servers that want HTTP Basic.
 */
#include "core/files/file_content.h"
#include "core/log/log.h"
#include "tests/end_to_end/engine/site_test.h"

#include <QScopeGuard>
#include <QStandardPaths>

namespace {

// The site wants to know "jo" with the password "right".
class Logins : public SiteTest {
protected:
    // Wraps the handler that stands for the page after serve(), so serve() has to come first. The
    // lambda keeps a copy of the old handler; looking it up in the map at each request would find
    // the lambda itself and never end.
    Logins()
    {
        serve(u"members"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
        server.special["/pages/members"] =
            [this, page = server.special["/pages/members"]](const HttpRequest &request) {
                // A request without the header adds an empty entry, so the list also counts the
                // tries that had no login.
                logins += request.headers.value("x-login");
                return logins.last() == "jo:right" ? page(request) : refusal("403 Forbidden");
            };
    }

    void set_password(const QString &password) { set_login(u"jo"_s, password); }
    // Puts the login into the member list and hands that whole list to the repository, so what
    // earlier calls have added is handed over again. The site may be a bare host or, as some tests
    // need it, scheme, host and port together.
    void set_login(const QString &user, const QString &password, const QString &site = u"127.0.0.1"_s)
    {
        TCredential credential{.friendly_name = site, .match_string = site};
        credential.credential_type = ECredentialType::ct_username_password;
        credential.username = user;
        credential.password = password;
        credentials.add_credential(credential, true);
        repo.set_credentials(credentials);
    }

    // Gives the login to this item alone, for the page that the item names as its login page, and
    // starts a new try. The list of the repository is left as it is. If the item does not take the
    // login, the assertion leaves this function before the try, and the caller then fails in its
    // wait.
    static void type_password(Tvideo_downloader &item)
    {
        TCredential credential;
        credential.credential_type = ECredentialType::ct_username_password;
        credential.username = u"jo"_s;
        credential.password = u"right"_s;
        ASSERT_TRUE(item.update_credentials(credential, item.login_page()));
        item.try_again();
    }

    CredentialList credentials;
    QByteArrayList logins; // that were sent
};

// One item goes through four settings in turn: a wrong password, the same one again, none, and the
// right one. The last entry of the log tells which login a try has used.
TEST_F(Logins, OfTheSettingsAreTakenAsTheyAreWhenTheyAreNeeded)
{
    set_password(u"wrong"_s);
    Tvideo_downloader &item = open(u"members"_s);
    item.start_get_infos();
    ASSERT_TRUE(eventually([&] { return item.state() == yst_info_failed; }));
    EXPECT_EQ(item.download_stop_reason(), ydsr_auth_error);
    EXPECT_EQ(logins.last(), "jo:wrong");
    // Reads back what is stored, as a restart would find it, and not the state in memory.
    const ItemRecordPtr stored = repo.surroundings().storage.load(item.download_id());
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->state, yst_info_failed)
        << "or each start would try again, until the site locks the account";

    // Counted before the same password is set again: neither the state nor the number of requests
    // may change by that.
    const qsizetype tries = logins.size();
    set_password(u"wrong"_s);
    EXPECT_EQ(item.state(), yst_info_failed) << "it is the same";
    EXPECT_EQ(logins.size(), tries);

    // Empties only the list of the repository. The new try must then send an empty header, which
    // shows that the item has not kept the login of the try before.
    repo.set_credentials({});
    item.reset_error_state(true);
    ASSERT_TRUE(eventually([&] { return item.state() == yst_info_failed; }));
    EXPECT_EQ(logins.last(), "") << "it was removed";

    // Nothing here starts the item: the changed list alone has to set it going.
    set_password(u"right"_s);
    EXPECT_TRUE(reaches(item, yst_info_avail)) << "by itself";
}

// The first request goes out without a login, and the password is set while that request still
// waits for its answer. It is refused all the same, so the item must notice that there is now a
// login and ask once more.
TEST_F(Logins, ThatComeWhileAPageIsReadServeItToo)
{
    // The handler that is wrapped here is the one of the fixture, which does the logging.
    server.special["/pages/members"] = [this,
                                        page = server.special["/pages/members"]](const HttpRequest &request) {
        // Checked before the inner handler adds its entry, so this holds for the first request
        // only.
        if (logins.isEmpty())
            set_password(u"right"_s);
        return page(request);
    };
    Tvideo_downloader &item = open(u"members"_s);
    item.start_get_infos();
    EXPECT_TRUE(reaches(item, yst_info_avail));
    // The whole list is compared: one try without a login, one with it, and no third.
    EXPECT_EQ(logins, (QByteArrayList{"", "jo:right"}));
}

// A second repository that takes over the storage of the first stands for the restarted program.
// The wish to download was given to the first one only, so it has to come out of the storage.
TEST_F(Logins, ThatAreTypedAfterARestartStartWhatWasWanted)
{
    Tvideo_downloader &item = open(u"members"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return item.lacks_login(); }));
    // Both repositories will use the same storage, so the first has to stop its work before the
    // second begins.
    repo.StopAllDownload();

    // Serves for both directions and leaves each text as it is, so the test needs no key.
    const TextCipher plain = [](const QString &text) { return text; };
    TDownloadRepo next(engines(), plain, plain);
    // Has to be set before load_cache(), which is to find the item there.
    next.surroundings().storage = repo.surroundings().storage;
    ASSERT_TRUE(next.load_cache());
    ASSERT_TRUE(eventually([&] { return next.getlist().size() == 1; }));
    set_password(u"right"_s);
    // set_password() has filled the list but handed it to the first repository; the second one
    // needs it as well.
    next.set_credentials(credentials);
    // Waits for the finished file and not just for the information, as autostart was set before
    // the restart.
    EXPECT_TRUE(reaches(*next.getlist().first(), yst_done));
}

// The page looks at the login only, so getting it shows that headers changed just before do not
// keep the typed login from being tried.
TEST_F(Logins, ThatAreTypedTogetherWithHeadersAreTriedAtOnce)
{
    Tvideo_downloader &item = open(u"members"_s);
    item.start_get_infos();
    ASSERT_TRUE(eventually([&] { return item.lacks_login(); }));
    ASSERT_TRUE(item.update_headers(u"Accept-Language: fr\r\n"_s));
    type_password(item);
    EXPECT_TRUE(reaches(item, yst_info_avail));
}

// The page is open to everyone and only the film is refused, so the login is found missing after
// the analysis has succeeded.
TEST_F(Logins, ThatAFilmWantsHalfWayLeaveItToBeResumedAfterARestart)
{
    serve(u"open"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    server.special["/clip.mp4"] = [](const HttpRequest &) { return refusal("403 Forbidden"); };
    Tvideo_downloader &item = open(u"open"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return item.lacks_login(); })) << story(item);
    ASSERT_EQ(item.state(), yst_download_failed);
    // The stored state is not the one in memory: it stays at the information that was found, from
    // which a restart can go on to the download.
    EXPECT_EQ(repo.surroundings().storage.load(item.download_id())->state, yst_info_avail);
}

// The page of the list is open, while its one entry leads to the page that wants a login. The
// playlist therefore gets its information, and only the title in it is held up.
TEST_F(Logins, OfAPlaylistServeItsTitlesWhichThenGoOnByThemselves)
{
    const QJsonObject entry{
        {u"_type"_s, u"url"_s}, {u"url"_s, address(u"pages/members"_s)}, {u"duration"_s, 3}};
    serve(u"list"_s, {{u"_type"_s, u"playlist"_s}, {u"entries"_s, QJsonArray{entry}}});
    Tvideo_downloader &playlist = analysed(u"list"_s);
    Tvideo_downloader &title = *playlist.list_children().first();
    // Both are needed: the title is marked as wanted, and the playlist is what gets started.
    title.set_user_wanted(true);
    playlist.set_autostart(true);
    // The list comes to a stop because its one wanted title cannot go on.
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_download_stopped; }));
    EXPECT_TRUE(title.lacks_login());

    // Typed into the list and not into the title, which must take the login over and start without
    // a call of its own.
    type_password(playlist);
    EXPECT_TRUE(reaches(title, yst_done));
    EXPECT_TRUE(reaches(playlist, yst_done));
}

// As the films of YouTube do, for who is signed in.
TEST_F(Logins, LeadToFilmsThatTakeAScriptOfTheSite)
{
    // Both are needed: a yt-dlp that knows the option, and the program that runs the script.
    if (!engines().abilities().ydl_knows(u"--js-runtimes"_s) ||
        QStandardPaths::findExecutable(u"boxed-qjs"_s).isEmpty())
        GTEST_SKIP() << "needs what ./run fetches";
    TFile::WriteBytes(media() + "/yt_dlp_plugins/extractor/test_riddle.py"_L1, R"(
from yt_dlp.extractor.common import InfoExtractor
class TestRiddleIE(InfoExtractor):
    _VALID_URL = r'(?P<site>http://127\.0\.0\.1:\d+)/riddle'
    def _real_extract(self, url):
        youtube = self._downloader.get_info_extractor('Youtube')
        youtube.initialize()
        solver = youtube._jsc_director.providers['QuickJS']
        assert solver.is_available() and 'ejs:github' in self.get_param('remote_components')
        film = solver._run_js_runtime('console.log([..."4pm.pilc/"].reverse().join(""))').strip()
        return {'id': 'riddle', 'title': 'riddle', 'url': self._match_valid_url(url)['site'] + film}
)");
    Tvideo_downloader &item = add(u"riddle"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    EXPECT_TRUE(is_same(item.final_path(), u"clip.mp4"_s));
}

// Its last cookies stand beside the database, which it keeps locked.
class FirefoxLogins : public Logins {
protected:
    // Puts back the home folder that open_firefox() replaces for the whole process; otherwise
    // later tests would run with a folder that is gone.
    ~FirefoxLogins() override { qputenv("HOME", users_home); }

    // A cookie is "host name", and may have more than the columns of old.
    void open_firefox(const QStringList &cookies, const QString &more_columns = {})
    {
        // The profile lies below this folder, so the home folder has to lead there before a
        // download looks for cookies.
        qputenv("HOME", QFile::encodeName(folder.path()));
        ASSERT_TRUE(profile.mkpath(u"."_s));
        // Lands beside the profile folder, to which its Path is relative. The folder name has a
        // blank in it, which has to survive the reading.
        ASSERT_TRUE(TFile::WriteBytes(profile.filePath(u"../profiles.ini"_s), "[Profile0]\nPath=a b\n"));
        // The program opens cookies.sqlite without a path, so this decides that it is made inside
        // the profile.
        firefox.setWorkingDirectory(profile.path());
        const QString program = uR"(
import sqlite3, sys
db = sqlite3.connect('cookies.sqlite', isolation_level=None)
db.execute('PRAGMA locking_mode = EXCLUSIVE')
db.execute('PRAGMA journal_mode = WAL')
db.execute(f'CREATE TABLE moz_cookies (path, value, expiry, isSecure, originAttributes, host, name{sys.argv[1]})')
db.execute('PRAGMA wal_checkpoint')
for cookie in sys.argv[2:]:
    values = '/', '1', 4102444800, 0, '', *cookie.split()
    db.execute(f'INSERT INTO moz_cookies VALUES ({", ".join("?" * len(values))})', values)
print('open', flush=True)
sys.stdin.read()
)"_s;
        // The further columns are passed even when empty, since the program takes the cookies from
        // its second argument on.
        firefox.start(u"python3"_s, QStringList{u"-c"_s, program, more_columns} + cookies);
        // The program prints its word after the last insert, so all cookies are written when this
        // returns. The process goes on until the fixture is destroyed.
        ASSERT_TRUE(firefox.waitForReadyRead());
    }

    // Read when the fixture is made, before open_firefox() can change it.
    const QByteArray users_home = qgetenv("HOME");
    const QDir profile{folder.filePath(u".var/app/org.mozilla.firefox/config/mozilla/firefox/a b"_s)};
    QProcess firefox;
};

// The download has to find a cookie that is not yet in the database file itself, while the browser
// runs, and has to leave no trace in the profile.
TEST_F(FirefoxLogins, JustMadeCountAndTheProfileStaysAsItIs)
{
    open_firefox({u"127.0.0.1 id"_s});
    // Joins the name and the content of each file, so that an added, removed, renamed or changed
    // file makes the lists differ.
    const auto files = [&] {
        QByteArrayList contents;
        for (const QString &name : all_in(profile.path()))
            contents += name.toUtf8() + content(profile.filePath(name));
        return contents;
    };
    const QByteArrayList before = files();
    // The database and its WAL file.
    EXPECT_EQ(before.size(), 2);

    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        return request.headers.value("cookie") == "id=1" ? server.file(request) : refusal("403 Forbidden");
    };
    credentials.set_cookie_from_browser(u"firefox"_s);
    repo.set_credentials(credentials);
    Tvideo_downloader &item = add(u"clip.mp4"_s);
    item.set_autostart(true);
    EXPECT_TRUE(reaches(item, yst_done)) << story(item);
    // Compared while the browser still holds the profile open.
    EXPECT_EQ(files(), before);
}

TEST_F(FirefoxLogins, FollowAShortLinkToTheSiteThatTheyAreForAndServeNoOther)
{
    // The third word is the sameSite value. Of these three only the first may reach the film:
    // "strict" has the value 2, and the last belongs to the other host.
    open_firefox({u"127.0.0.1 id 1"_s, u"127.0.0.1 strict 2"_s, u"localhost id 1"_s},
                 u", sameSite INTEGER"_s);
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        return request.headers.value("cookie") == "id=1" ? server.file(request) : refusal("403 Forbidden");
    };
    server.special["/short"] = [this](const HttpRequest &request) {
        // The browser has a cookie for this host too, but no credential lets it be used here.
        EXPECT_EQ(request.headers.value("cookie"), "");
        return http_answer("302 Found",
                           "Location: " + address(u"clip.mp4"_s).toUtf8() + "\r\nContent-Length: 0\r\n", {});
    };
    // The match has a part of the path in it, so it fits /clip.mp4 on that host but not /short.
    credentials.add_credential({.friendly_name = u"members"_s,
                                .match_string = u"127.0.0.1/clip"_s,
                                .credential_type = ECredentialType::ct_cookies_from_browser,
                                .cookies_browser = u"firefox"_s},
                               true);
    repo.set_credentials(credentials);
    Tvideo_downloader &item =
        *repo.create_downloader({.url = address(u"short"_s).replace("127.0.0.1"_L1, "localhost"_L1)}).item;
    item.set_autostart(true);
    EXPECT_TRUE(reaches(item, yst_done)) << story(item);
}

TEST_F(FirefoxLogins, ForAPlayerThatHasRefusedAlsoServeItsFilm)
{
    open_firefox({u"localhost id"_s});
    const auto at_player = [this](const QString &file) {
        return address(file).replace("127.0.0.1"_L1, "localhost"_L1);
    };
    // Takes a format as the helper makes it and changes only the host of its address.
    QJsonObject format = formats({u"clip.mp4"_s}).first().toObject();
    format["url"_L1] = at_player(u"clip.mp4"_s);
    serve(u"player"_s, {{u"formats"_s, QJsonArray{format}}});
    // The page has a handler from serve(), which is wrapped. The film has none, so the default
    // passed to value() is wrapped instead and reads the file from the folder.
    for (const QByteArray path : {"/pages/player", "/clip.mp4"})
        server.special[path] =
            [this, answer = server.special.value(path, server.file_at(path))](const HttpRequest &request) {
                return request.headers.value("cookie") == "id=1" ? answer(request) : refusal("403 Forbidden");
            };
    // The post has no formats of its own and passes on to the page of the player.
    serve(u"post"_s, {{u"_type"_s, u"url_transparent"_s}, {u"url"_s, at_player(u"pages/player"_s)}});
    credentials.add_credential({.friendly_name = u"player"_s,
                                .match_string = u"localhost"_s,
                                .credential_type = ECredentialType::ct_cookies_from_browser,
                                .cookies_browser = u"firefox"_s},
                               true);
    repo.set_credentials(credentials);
    Tvideo_downloader &item = open(u"post"_s);
    item.set_autostart(true);
    EXPECT_TRUE(reaches(item, yst_done)) << story(item);
}

// Page and player are on one server under two host names, and both write into the same log, so its
// order shows which of them was sent what.
TEST_F(Logins, OfASiteReachNoPlayerThatItEmbedsAndThePlayerHasItsOwn)
{
    const QString player = address(u"pages/player"_s).replace("127.0.0.1"_L1, "localhost"_L1);
    // Replaces the handler of the fixture: this page logs the login but refuses nobody.
    server.special["/pages/members"] = [this, player](const HttpRequest &request) {
        logins += request.headers.value("x-login");
        return http_ok(QJsonDocument({{u"_type"_s, u"url"_s}, {u"url"_s, player}}).toJson());
    };
    serve(u"player"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
    server.special["/pages/player"] = [this,
                                       page = server.special["/pages/player"]](const HttpRequest &request) {
        logins += request.headers.value("x-login");
        return logins.last() == "al:own" ? page(request) : refusal("403 Forbidden");
    };
    set_password(u"right"_s);
    Tvideo_downloader &item = open(u"members"_s);
    item.start_get_infos();
    ASSERT_TRUE(eventually([&] { return item.state() == yst_info_failed; }));
    // The last two requests are the page with its login and the player without one.
    EXPECT_EQ(logins.mid(logins.size() - 2), (QByteArrayList{"jo:right", ""}));
    // The item now asks for a login to the player, no longer to the page that it was opened with.
    EXPECT_EQ(QUrl(item.login_page()).host(), "localhost"_L1);

    const qsizetype tries = logins.size();
    set_login(u"al"_s, u"own"_s, u"elsewhere.org"_s);
    EXPECT_EQ(item.state(), yst_info_failed) << "it is for another";
    EXPECT_EQ(logins.size(), tries);
    set_login(u"al"_s, u"own"_s, u"localhost"_s);
    EXPECT_EQ(logins.size(), tries) << "the page has led to an unsafe server";
    set_login(u"al"_s, u"own"_s, player.section(u'/', 0, 2));
    EXPECT_TRUE(reaches(item, yst_info_avail)) << "by itself";
}

// The address in the page has a line break within its port. Read up to the break it names another
// server, for which there is a login; read without the break it names this one, for which there is
// none.
TEST_F(Logins, ReachNoServerThatOthersReadInTheirAddress)
{
    const QString server_itself = address({}).chopped(1);
    const QString another = server_itself.chopped(1); // but for the last digit of its port
    serve(u"player"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
    serve(u"leading"_s,
          {{u"_type"_s, u"url"_s}, {u"url"_s, another + u'\n' + server_itself.back() + "/pages/player"_L1}});
    set_login(u"jo"_s, u"right"_s, another);
    Tvideo_downloader &item = open(u"leading"_s);
    item.start_get_infos();
    EXPECT_TRUE(reaches(item, yst_info_failed));
    // Goes through all requests, as it does not matter which of them would have carried the login.
    for (const HttpRequest &request : server.requests)
        EXPECT_EQ(request.headers.value("x-login"), "") << request.path.data();
}

TEST_F(Logins, ReachAPlayerThatIsNamedByAnIdFromTheSitesOwnPagesOnly)
{
    serve(u"player"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
    set_password(u"right"_s);
    const QString port = QString::number(QUrl(address({})).port());
    // The first case names the player by an id with a prefix, the second by a web address on
    // another host. Both have to end at the same player page, but only the first may bring the
    // login along.
    const struct {
        QString leads_to;
        QByteArray login;
    } cases[] = {{u"test_site:%1/pages/player"_s.arg(port), "jo:right"},
                 {u"http://localhost:%1/other"_s.arg(port), ""}};
    for (const auto &[leads_to, login] : cases) {
        // Replaces the logging handler of the fixture, so the checks below read the requests that
        // the server itself has kept.
        serve(u"members"_s, {{u"_type"_s, u"url"_s}, {u"url"_s, leads_to}});
        Tvideo_downloader &item = analysed(u"members"_s);
        EXPECT_EQ(server.requests.last().path, "/pages/player");
        EXPECT_EQ(server.requests.last().headers.value("x-login"), login) << leads_to.toStdString();
        // The next round opens the same address again and needs a new item for it.
        item.delete_item(true, true);
    }
}

// A server that asks for HTTP Basic, whatever is wanted of it.
class ServerLogins : public Logins {
protected:
    // With autostart set, the item goes on from the analysis to the download without another call,
    // so callers need only wait for its end.
    Tvideo_downloader &start(const QString &address)
    {
        Tvideo_downloader &item = *repo.create_downloader({.url = address}).item;
        item.set_autostart(true);
        return item;
    }

    // Waits for the end before it looks at anything, since the file and the list of requests are
    // complete only then. The trace names the item, as this is also called in a loop.
    void expect_delivery(const Tvideo_downloader &item)
    {
        SCOPED_TRACE(item.url().toStdString());
        EXPECT_TRUE(reaches(item, yst_done));
        EXPECT_EQ(count_frames(item.final_path()), clip_frames);
        expect_secrecy(item);
    }

    // Looks for the login where it must not be: in requests to the other server, and in the
    // metadata file, the story of the item and the program log.
    void expect_secrecy(const Tvideo_downloader &item)
    {
        for (const HttpRequest &request : elsewhere.requests)
            EXPECT_EQ(request.headers.value("authorization"), "") << request.path.data();
        const QByteArray told = content(item.metainfo_path()) + QByteArray::fromStdString(story(item)) +
                                program_log().log_generate_report(false).toUtf8();
        // The password is looked for as it is and as it would stand in an address, where its "%40"
        // turns into "%2540" and its blank into "%20".
        for (const QString &secret : {password, QString::fromUtf8(QUrl::toPercentEncoding(password))})
            EXPECT_FALSE(told.contains(secret.toUtf8()));
    }

    // Refuses every path without the login, and then leads to the film in a different way for each
    // path. What is not named here comes from the handlers and files of the plain server, so pages
    // made with serve() can be had through this one too.
    HttpAnswer answer(const HttpRequest &request)
    {
        if (request.headers.value("authorization") != "Basic " + (u"jö:"_s + password).toUtf8().toBase64())
            return http_answer("401 Unauthorized",
                               "WWW-Authenticate: Basic realm=\"x\"\r\nContent-Length: 0\r\n", {});
        const auto redirect = [](const QByteArray &target) {
            return http_answer("302 Found", "Location: " + target + "\r\nContent-Length: 0\r\n", {});
        };
        const auto page = [](const QByteArray &film) {
            return http_ok("<title>Private</title><video src='" + film + "'></video>");
        };
        // The redirect matters for the next page: "../clip.mp4" leads to /clip.mp4 when read from
        // "/folder/".
        if (request.path == "/folder")
            return redirect("/folder/");
        if (request.path == "/folder/")
            return page("../clip.mp4");
        if (request.path == "/whole.html")
            return page(closed.url(u"/clip.mp4"_s).toEncoded());
        if (request.path == "/moved.html")
            return page("moved.mp4");
        // The film has moved to a server that asks for no login, and the one for this server must
        // not follow it there.
        if (request.path == "/moved.mp4")
            return redirect(elsewhere.url(u"/clip.mp4"_s).toEncoded());
        return server.special.value(request.path,
                                    [this](const HttpRequest &file) { return server.file(file); })(request);
    }

    // Has characters that mean something in headers, addresses or quoted text, and a blank at its
    // end. The "%40" is plain text and must not become "@" on the way.
    const QString password = u"a:b'c%40\"é "_s;
    HttpServer closed{[this](const HttpRequest &request) { return answer(request); }};
    // Serves the same files to everyone, and keeps the requests for expect_secrecy() to look at.
    HttpServer elsewhere{[this](const HttpRequest &request) { return server.file(request); }};
};

TEST_F(ServerLogins, ReachAllThatTheServerHasAndNoOther)
{
    set_login(u"jö"_s, password);
    serve(u"known"_s, {{u"url"_s, closed.url(u"/clip.mp4"_s).toString()}});
    // All items are started before the first is waited for, so they run side by side with one
    // login.
    for (const QString &path : {u"/clip.mp4"_s, u"/clip.m3u8"_s, u"/clip.mpd"_s, u"/folder"_s,
                                u"/whole.html"_s, u"/moved.html"_s, u"/pages/known"_s})
        start(closed.url(path).toString());
    for (const Tvideo_downloader *item : repo.getlist())
        expect_delivery(*item);
    // Without a request there, the checks for a login that went astray would have had nothing to
    // look at.
    EXPECT_FALSE(elsewhere.requests.isEmpty());
}

// It heeds no environment. An old one then takes no plugins, and gives way to the next.
TEST_F(ServerLogins, ReachTheServerThroughAYtDlpThatIsPackedWithItsPython)
{
    // A script named yt-dlp stands for the packed one: it runs the real yt-dlp with -E, which
    // makes Python ignore its PYTHON variables.
    const QString packed = folder.filePath(u"yt-dlp"_s);
    ASSERT_TRUE(TFile::WriteBytes(packed,
                                  "#!/bin/sh\nexec /usr/bin/python3 -E " +
                                      engines().download_engine().fq_path().toUtf8() + " \"$@\"\n",
                                  0700));
    const QByteArray path = qgetenv("PATH");
    // The folder comes first, so the script is found before an installed yt-dlp. The old value may
    // return only when the search is over.
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
    Engines with_packed;
    with_packed.find_engines(false);
    ASSERT_TRUE(eventually([&] { return !with_packed.is_searching(); }));
    qputenv("PATH", path);
    // Both sides are truth values: the script has to be chosen exactly when yt-dlp knows the
    // option, and passed over when it does not.
    EXPECT_EQ(with_packed.download_engine().fq_path() == packed,
              engines().abilities().ydl_knows(u"--plugin-dirs"_s));

    const TextCipher plain = [](const QString &text) { return text; };
    TDownloadRepo its_repo(with_packed, plain, plain);
    its_repo.surroundings().storage = repo.surroundings().storage;
    set_login(u"jö"_s, password);
    // set_login() has handed the list to the repository of the fixture; this one needs it too.
    its_repo.set_credentials(credentials);
    Tvideo_downloader &item =
        *its_repo.create_downloader({.url = closed.url(u"/clip.mp4"_s).toString()}).item;
    item.set_autostart(true);
    expect_delivery(item);
}

// The open page is on the plain server, the film on the closed one under another host name. The
// login names the server of the film, so it may be sent there but not to the page.
TEST_F(ServerLogins, ReachTheServerOfAFilmThatAnOpenPageShows)
{
    QUrl film = closed.url(u"/clip.mp4"_s);
    film.setHost(u"localhost"_s);
    set_login(u"jö"_s, password, film.adjusted(QUrl::RemovePath).toString());
    server.special["/open.html"] = [film](const HttpRequest &) {
        return http_ok("<title>Open</title><video src='" + film.toEncoded() + "'></video>");
    };
    expect_delivery(start(address(u"open.html"_s)));
    for (const HttpRequest &request : server.requests)
        EXPECT_EQ(request.headers.value("authorization"), "") << request.path.data();
}

TEST_F(ServerLogins, ReachTheTitlesOfAPlaylist)
{
    set_login(u"jö"_s, password);
    Tvideo_downloader &playlist =
        *repo.create_downloader({.url = closed.url(u"/playlist.html"_s).toString()}).item;
    playlist.start_get_infos();
    // Only the analysis of the list is awaited; its titles exist from then on, and one of them is
    // started alone.
    ASSERT_TRUE(reaches(playlist, yst_info_avail));
    Tvideo_downloader &title = *playlist.list_children().first();
    title.set_user_wanted(true);
    title.set_autostart(true);
    expect_delivery(title);
}

TEST_F(ServerLogins, ReachAListThatWantsOneOnlyLater)
{
    set_login(u"jö"_s, password);
    // Declared before the server that refers to it, so that it outlives it.
    bool is_open = true;
    const HttpServer site(
        [&](const HttpRequest &request) { return is_open ? server.file(request) : answer(request); });
    Tvideo_downloader &playlist =
        *repo.create_downloader({.url = site.url(u"/playlist.html"_s).toString()}).item;
    playlist.start_get_infos();
    ASSERT_TRUE(reaches(playlist, yst_info_avail));
    // The list was read without a login; from here on the same server refuses whoever has none.
    is_open = false;
    Tvideo_downloader &title = *playlist.list_children().first();
    title.set_user_wanted(true);
    title.set_autostart(true);
    expect_delivery(title);
}

TEST_F(ServerLogins, MayBeTypedIntoTheAddress)
{
    QUrl address = closed.url(u"/moved.html"_s);
    // Decoded mode takes the text as it is. Otherwise the "%40" of the password would be read as
    // an encoded "@".
    address.setUserName(u"jö"_s, QUrl::DecodedMode);
    address.setPassword(password, QUrl::DecodedMode);
    const Tvideo_downloader &item = start(address.toString(QUrl::FullyEncoded));
    // The item must take the login out of the address, so that it is neither shown nor stored with
    // it.
    EXPECT_EQ(item.url(), closed.url(u"/moved.html"_s).toString());
    expect_delivery(item);
}

TEST_F(ServerLogins, ReachALiveStream)
{
    // Called for what it sets up; its result is not needed, as the stream is opened by its
    // address.
    live_formats();
    set_login(u"jö"_s, password);
    Tvideo_downloader &item = start(closed.url(u"/air.m3u8"_s).toString());
    const auto has_ten_pieces = [this] {
        const auto is_piece = [](const HttpRequest &request) { return request.path.endsWith(".ts"); };
        return std::ranges::count_if(closed.requests, is_piece) >= 10;
    };
    // An error ends the wait too, and the check after it then tells of it at once.
    ASSERT_TRUE(eventually([&] { return in_error_state(item.state()) || has_ten_pieces(); }));
    // Ends the recording, which must still become a finished file.
    item.set_autostart(false);
    ASSERT_TRUE(reaches(item, yst_done));
    // Only a lower bound, as the length depends on when the recording was ended. For that reason
    // expect_delivery(), which wants an exact number, is not used.
    EXPECT_GE(count_frames(item.final_path()), 50);
    expect_secrecy(item);
}

} // namespace

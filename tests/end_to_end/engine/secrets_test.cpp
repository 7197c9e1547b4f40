/*
 * Runs downloads whose requests carry a user name, a password and a cookie, and checks that these
 * words stay out of command lines, files, logs and error texts. The fixture hands the storage a
 * cipher, so that encrypting and decrypting go through one engine. Its download() starts the item,
 * watches the running processes until the item ends, and then searches what was left behind; the
 * tests check afterwards what the server received. The last test does without the fixture and
 * covers cookies that are fetched from a browser.
 */
#include "core/crypto/cipher.h"
#include "core/log/log.h"
#include "tests/end_to_end/engine/engine_test.h"

#include <QDirIterator>

using namespace Qt::StringLiterals;

namespace {

// The suffix makes it unlikely that a path or a log line holds one of these words by chance.
const QByteArray user = "user-5f1c";
const QByteArray password = "password-5f1c";

// Compares plain bytes, so the Base64 form of a login doesn't count. The text of the cookie is
// written out here and again in the requests; both must stay the same.
bool holds_secret(const QByteArray &text)
{
    return text.contains(user) || text.contains(password) || text.contains("cookie-5f1c");
}

// Names in /proc that begin with a digit are process ids. The arguments in cmdline are separated
// by NUL bytes, which become spaces so that a failure prints a readable line.
QStringList command_lines_with_secrets()
{
    QStringList found;
    for (const QString &process : QDir(u"/proc"_s).entryList({u"[0-9]*"_s}, QDir::Dirs))
        if (const QByteArray line = content(u"/proc/%1/cmdline"_s.arg(process)); holds_secret(line))
            found += QString::fromUtf8(line).replace(u'\0', u' ');
    return found;
}

class SecretsTest : public EngineTest {
protected:
    // Members are initialised before this body runs, so `cipher` exists by now. The functions read
    // it through `this` at each call.
    SecretsTest()
    {
        repo.surroundings().storage.encrypt = [this](const QString &text) {
            return cipher.engine->encrypt(text);
        };
        repo.surroundings().storage.decrypt = [this](const QString &text) {
            return cipher.engine->decrypt(text);
        };
    }
    void SetUp() override
    {
        EngineTest::SetUp();
        // ASSERT_TRUE returns from the function it stands in, which a constructor doesn't allow,
        // so the check waits until here. A fatal failure in SetUp() also keeps the test body from
        // running, where a missing engine would be dereferenced.
        ASSERT_TRUE(cipher.engine);
    }
    Tvideo_downloader &download(const TFullRequest &request, eydl_state end = yst_done);

    const EngineResult cipher = create_twofish_engine(folder.filePath(u"key"_s));
};

// Nobody but the site may see the secrets of the request.
Tvideo_downloader &SecretsTest::download(const TFullRequest &request, eydl_state end)
{
    Tvideo_downloader &item = *repo.create_downloader(request).item;
    item.set_autostart(true);

    QStringList seen;
    // The processes are looked at within the condition, while the item is at work: a program that
    // has ended shows no command line any more. An error state ends the wait too, as some cases
    // are meant to fail; whether it was the right end is compared below.
    EXPECT_TRUE(eventually([&] {
        seen += command_lines_with_secrets();
        return item.state() == yst_done || in_error_state(item.state());
    }));
    EXPECT_EQ(item.state(), end) << item.error().toStdString();
    EXPECT_EQ(seen, QStringList());

    QDirIterator files(folder.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        // The path is searched along with the content, since a file name may be made from an
        // address or a title.
        EXPECT_FALSE(holds_secret(path.toUtf8() + content(path))) << path.toStdString();
    }
    EXPECT_FALSE(holds_secret(program_log().log_generate_report(false).toUtf8()));
    for (const TrawLogEntry &entry : item.raw_log())
        EXPECT_FALSE(holds_secret(entry.txt.toUtf8())) << entry.txt.toStdString();
    EXPECT_FALSE(holds_secret(item.error().toUtf8())) << item.error().toStdString();
    return item;
}

TEST_F(SecretsTest, AreSeenByNobodyButTheSite)
{
    TFullRequest request{.url = address(u"clip.mp4"_s), .headers = u"Cookie: id=cookie-5f1c\r\n"_s};
    request.credential.credential_type = ECredentialType::ct_username_password;
    request.credential.username = QString::fromLatin1(user);
    // Encrypted with the engine that the storage also decrypts with; another key couldn't read it.
    request.credential.password = *cipher.engine->encrypt(QString::fromLatin1(password));
    download(request);
    // Without this, a download that simply lost its cookie would pass too.
    EXPECT_EQ(server.requests.last().headers.value("cookie"), "id=cookie-5f1c");
}

TEST_F(SecretsTest, MayStandInTheAddress)
{
    const QByteArray login = user + ':' + password;
    // Puts the login behind the scheme, as in "://user-5f1c:password-5f1c@", and the server must
    // get it as a Basic authorization header.
    download({.url = address(u"clip.mp4"_s).replace("://"_L1, "://"_L1 + QString::fromLatin1(login) + u'@')});
    EXPECT_EQ(server.requests.last().headers.value("authorization"), "Basic " + login.toBase64());
    EXPECT_EQ(repo.surroundings().storage.load(repo.getlist().first()->download_id())->state, yst_done);
}

TEST_F(SecretsTest, MayStandUnderAnyNameInAnAddressThatTheRadarFound)
{
    // A parameter called "x" gives no hint that its value is secret.
    const QByteArray query = "?x=" + password;
    const auto answer = [](const HttpAnswer &given) {
        return [given](const HttpRequest &) { return given; };
    };
    const auto file = server.file_at("/clip.mp4");
    // The text becomes the status line, so a server can repeat a secret in its refusal, from where
    // it could reach an error message.
    const auto status = [&](const QByteArray &text) {
        return answer(http_answer(text, "Content-Length: 0\r\n", {}));
    };
    // The password stands in a query, in a long address, as the name of a file and in the server's
    // refusal. In the last case the address spells it "password%2D5f1c", while the refusal has the
    // decoded "password-5f1c", so the two don't match byte by byte.
    const struct {
        QByteArray path;
        std::function<HttpAnswer(const HttpRequest &)> answer;
        eydl_state end;
        eydl_download_stop_reason reason;
    } cases[] = {
        {"/clip.mp4" + query, file, yst_done, ydsr_ended_without_error},
        // yt-dlp makes an id and a title of these, and shortens the long one.
        {"/" + query, answer(http_ok("<video src='/clip.mp4" + query + "'></video>")), yst_done,
         ydsr_ended_without_error},
        {"/" + QByteArray(120, 'a') + "?x=b/" + password, file, yst_done, ydsr_ended_without_error},
        {"/?file=" + password,
         answer(http_answer("200 OK", "Content-Type: video/mp4\r\n", content(media() + "/clip.mp4"_L1))),
         yst_done, ydsr_ended_without_error},
        {"/page" + query, answer(http_ok("<html></html>")), yst_info_failed, ydsr_unsupported},
        {"/refused?x=a/" + password + ".b", status("403 Forbidden"), yst_info_failed, ydsr_auth_error},
        {"/odd" + query, status("418 Not " + password + " with cookie-5f1c"), yst_info_failed, ydsr_refused},
        {"/coded?x=password%2D5f1c", status("418 Not " + password), yst_info_failed, ydsr_refused},
    };
    for (const auto &[path, special, end, reason] : cases) {
        SCOPED_TRACE(path.data());
        server.special[path] = special;
        // address({}) brings the first slash, so mid(1) drops that of the path: "/page?x=1" would
        // be added as "page?x=1".
        Tvideo_downloader &item = download({.url = address({}) + QString::fromLatin1(path.mid(1)),
                                            .headers = u"Cookie:y=cookie-5f1c\r\n"_s,
                                            .origin = request_origin_radar},
                                           end);
        EXPECT_EQ(item.download_stop_reason(), reason) << story(item);
        if (end == yst_done) {
            EXPECT_EQ(repo.surroundings().storage.load(item.download_id())->state, yst_done);
        }
        item.delete_item(true, true);
    }
}

TEST_F(EngineTest, APageThatRefusesGetsTheCookiesOfTheBrowser)
{
    // The clip is given out for exactly this cookie, so reaching the end proves that the browser's
    // answer was used.
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        return request.headers.value("cookie") == "id=1"
                   ? server.file(request)
                   : http_answer("403 Forbidden", "Content-Length: 0\r\n", {});
    };
    // Takes the place of the browser. The fields of the line are separated by tabs: host,
    // subdomains, path, secure, expiry (0 for a session), name and value, which gives "id=1" for
    // the host of the page.
    repo.surroundings().ask_browser = [](const QString &browser, const QUrl &page, const auto &,
                                         const auto &answer) {
        EXPECT_EQ(browser, u"chrome"_s);
        answer("# Netscape HTTP Cookie File\n" + page.host().toUtf8() + "\tFALSE\t/\tFALSE\t0\tid\t1\n");
    };
    TFullRequest request{.url = address(u"clip.mp4"_s)};
    request.credential.credential_type = ECredentialType::ct_cookies_from_browser;
    request.credential.cookies_browser = u"chrome"_s;
    Tvideo_downloader &item = *repo.create_downloader(request).item;
    item.set_autostart(true);
    EXPECT_TRUE(reaches(item, yst_done));
}

} // namespace

#include "core/crypto/cipher.h"
#include "core/log/log.h"
#include "tests/end_to_end/engine/engine_test.h"

#include <QDirIterator>

using namespace Qt::StringLiterals;

namespace {

const QByteArray user = "user-5f1c";
const QByteArray password = "password-5f1c";

bool holds_secret(const QByteArray &text)
{
    return text.contains(user) || text.contains(password) || text.contains("cookie-5f1c");
}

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
        ASSERT_TRUE(cipher.engine);
    }
    void download(const TFullRequest &request);

    const EngineResult cipher = create_twofish_engine(folder.filePath(u"key"_s));
};

// Nobody but the site may see the secrets of the request.
void SecretsTest::download(const TFullRequest &request)
{
    Tvideo_downloader &item = *repo.create_downloader(request).item;
    item.set_autostart(true);

    QStringList seen;
    ASSERT_TRUE(eventually([&] {
        seen += command_lines_with_secrets();
        return item.state() == yst_done || in_error_state(item.state());
    }));
    EXPECT_EQ(item.state(), yst_done) << item.error().toStdString();
    EXPECT_EQ(seen, QStringList());

    QDirIterator files(folder.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        EXPECT_FALSE(holds_secret(content(path))) << path.toStdString();
    }
    EXPECT_FALSE(holds_secret(program_log().log_generate_report(false).toUtf8()));
    for (const TrawLogEntry &entry : item.raw_log())
        EXPECT_FALSE(holds_secret(entry.txt.toUtf8())) << entry.txt.toStdString();
}

TEST_F(SecretsTest, AreSeenByNobodyButTheSite)
{
    TFullRequest request{.url = address(u"clip.mp4"_s), .headers = u"Cookie: id=cookie-5f1c\r\n"_s};
    request.credential.credential_type = ECredentialType::ct_username_password;
    request.credential.username = QString::fromLatin1(user);
    request.credential.password = *cipher.engine->encrypt(QString::fromLatin1(password));
    download(request);
    EXPECT_EQ(server.requests.last().headers.value("cookie"), "id=cookie-5f1c");
}

TEST_F(SecretsTest, MayStandInTheAddress)
{
    const QByteArray login = user + ':' + password;
    download({.url = address(u"clip.mp4"_s).replace("://"_L1, "://"_L1 + QString::fromLatin1(login) + u'@')});
    EXPECT_EQ(server.requests.last().headers.value("authorization"), "Basic " + login.toBase64());
    EXPECT_EQ(repo.surroundings().storage.load(repo.getlist().first()->download_id())->state, yst_done);
}

TEST_F(SecretsTest, MayStandInAnAddressThatTheRadarFound)
{
    const QByteArray path = "/clip.mp4?token=" + password;
    server.special[path] = [this](HttpRequest request) {
        request.path = "/clip.mp4";
        return server.file(request);
    };
    download({.url = server.url(u"/"_s).toString() + QString::fromLatin1(path.mid(1)),
              .origin = request_origin_radar});
    EXPECT_FALSE(program_log().log_generate_report(false).contains("clip.mp4?"_L1)) << "the host is enough";
    EXPECT_EQ(repo.surroundings().storage.load(repo.getlist().first()->download_id())->state, yst_done);
}

TEST_F(EngineTest, APageThatRefusesGetsTheCookiesOfTheBrowser)
{
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        return request.headers.value("cookie") == "id=1"
                   ? server.file(request)
                   : http_answer("403 Forbidden", "Content-Length: 0\r\n", {});
    };
    repo.surroundings().ask_browser = [](const QString &browser, const QUrl &page, const auto &answer) {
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

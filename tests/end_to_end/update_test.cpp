/*
 * Plays through updates and translations with a copy of the program, a test update service and an
 * X display that this process shares with it. The fixture prepares a home folder, an offer and
 * settings. A test then adjusts them or sets a fault, calls start(), and follows the program
 * through window titles, key presses, files and the searches that the service recorded. Settings
 * must be committed before start(), which saves them. One home serves all starts of a test, so a
 * later start meets what an earlier one left.
 */
#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/end_to_end/engine/media_server.h"
#include "tests/print.h"
#include "tests/update/update_service.h"

#include <QClipboard>
#include <QCryptographicHash>
#include <QGuiApplication>
#include <QPixmap>
#include <QScreen>
#include <QStandardPaths>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

bool xdotool(const QStringList &arguments)
{
    QProcess tool;
    tool.start(u"xdotool"_s, arguments);
    return tool.waitForFinished() && tool.exitCode() == 0;
}

// Waits for it, and gives it the focus as a window manager would.
bool window_opens(const QString &title)
{
    // The title begins a regular expression, so a caller that wants nothing to follow it adds "$".
    // Search and focus are one command, which fails and is tried again until the window is there.
    const QStringList search{u"search"_s,  u"--onlyvisible"_s, u"--name"_s,
                             u'^' + title, u"windowfocus"_s,   u"--sync"_s};
    return wait_for([&] { return xdotool(search); });
}

// In pixels: the widest stretch of the accent colour on the screen.
int filled_bar()
{
    const QImage screen = QGuiApplication::primaryScreen()->grabWindow(0).toImage();
    int widest = 0;
    for (int y = 0; y < screen.height(); y += 2)
        for (int x = 0, width = 0; x < screen.width(); ++x) {
            // Length of the run that ends at this pixel: accent, accent, other, accent give 1, 2,
            // 0, 1, so the widest is 2. Each row starts again at 0.
            width = screen.pixel(x, y) == qRgb(0x2E, 0xC4, 0xA5) ? width + 1 : 0;
            widest = qMax(widest, width);
        }
    return widest;
}

// Fetchora as somebody hands it out who runs an update service, and who has a new yt-dlp to offer.
class Operated : public testing::Test {
protected:
    Operated()
    {
        // A symbolic link would lead it to look beside the original.
        EXPECT_EQ(QProcess::execute(
                      u"cp"_s, {u"--reflink=auto"_s, QStringLiteral(PROGRAM_DIR "/fetchora"), home.path()}),
                  0);
        const Services services = service.services();
        write_file(home.filePath(u"services.json"_s),
                   QJsonDocument({{u"update"_s, services.update.toString()},
                                  {u"answer_key"_s, QString::fromLatin1(services.answer_key)}})
                       .toJson());
        service.add_archive("engine.tar.xz", {{"yt-dlp", new_engine}});
        service.offer("engine.tar.xz", "~/.Fetchora6/engine/engine.tar.xz", "ok_action_0=untar");
        settings.commit_value(setting::gui_theme, u"dark"_s);
        settings.commit_value(setting::autostart_download, true);
    }
    // The body runs before the members are destroyed, so the program has ended when its home
    // folder is deleted.
    ~Operated() override { kill(); }

    void start()
    {
        ASSERT_EQ(settings.save(), 0);
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char *name : {"HOME", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME",
                                 "XDG_STATE_HOME", "XDG_CACHE_HOME"})
            environment.insert(QString::fromLatin1(name), home.path());
        environment.insert(u"PATH"_s, search_path);
        environment.insert(u"ASAN_OPTIONS"_s, u"detect_leaks=0"_s); // D-Bus keeps some until the end
        fetchora.setProcessEnvironment(environment);
        fetchora.setProcessChannelMode(QProcess::ForwardedChannels);
        fetchora.start(home.filePath(u"fetchora"_s), QStringList());
    }
    // The program gets no chance to save or tidy up. If it has ended already, this does nothing.
    void kill()
    {
        fetchora.kill();
        fetchora.waitForFinished();
    }
    // Sends no signal, so the program must be ending by itself or have been told to. wait_for()
    // lets the servers in this process go on answering meanwhile.
    bool ends_in_order()
    {
        return wait_for([&] { return fetchora.state() == QProcess::NotRunning; }) &&
               fetchora.exitStatus() == QProcess::NormalExit && fetchora.exitCode() == 0;
    }
    // Must come before start(), which hands the search path over. The new PATH is a single folder
    // that holds only ffmpeg.
    void hide_yt_dlp()
    {
        search_path = home.filePath(u"bin"_s);
        ASSERT_TRUE(QDir().mkdir(search_path));
        ASSERT_TRUE(QFile::link(QStandardPaths::findExecutable(u"ffmpeg"_s), search_path + "/ffmpeg"_L1));
    }

    // The real one under a later version, which notes what it is asked.
    const QByteArray new_engine =
        "#!/bin/sh\nengine=" + QStandardPaths::findExecutable(u"yt-dlp"_s).toUtf8() + R"(
if [ "$FETCHORA_ANSWER" ]; then
    $engine "$@"
    answer=$(/usr/bin/sed 's/"version": "[^"]*/"version": "2099.01.01/' "$FETCHORA_ANSWER")
    printf %s "$answer" >"$FETCHORA_ANSWER"
    exit
fi
echo "$@" >> ~/runs
exec $engine "$@")";
    UpdateService &service = UpdateService::fresh();
    const QTemporaryDir home;
    const QString engine = home.filePath(u".Fetchora6/engine/yt-dlp"_s);
    QString search_path = qEnvironmentVariable("PATH");
    TAppSettings settings{fetchora_settings(), home.filePath(u".ZEM/Fetchora/6/settings.json"_s), {}};
    QProcess fetchora;
};

TEST_F(Operated, ANewEngineIsOfferedAtTheStartAndDoesTheNextDownload)
{
    service.set_fault("file_stall");
    start();
    ASSERT_TRUE(window_opens(u"Software updates are available"_s));
    xdotool({u"key"_s, u"Return"_s});
    // A difference of up to 14 passes, so 291 to 319 pixels. The stalled transfer keeps the bar in
    // place long enough to be measured.
    EXPECT_TRUE(wait_for([] { return qAbs(filled_bar() - 305) < 15; })) << filled_bar(); // half of it
    service.set_fault({});
    ASSERT_TRUE(window_opens(u"Fetchora 6$"_s));
    EXPECT_EQ(service.searches().value(0)["search"_L1].toString(), u"release"_s);

    const QString clip = home.filePath(u"clip.mp4"_s);
    ASSERT_EQ(
        QProcess::execute(u"ffmpeg"_s, u"-nostdin -v error -f lavfi -i testsrc2 -t 1"_s.split(u' ') << clip),
        0);
    const MediaServer server(home.path());
    QGuiApplication::clipboard()->setText(server.url(u"/clip.mp4"_s).toString());
    QCoreApplication::processEvents(); // the display hears of it
    xdotool(u"key --delay 50 ctrl+v Return"_s.split(u' '));
    const QString delivered = home.filePath(u"Documents/Fetchora/clip.mp4"_s);
    ASSERT_TRUE(wait_for([&] { return QFile::exists(delivered); }));
    EXPECT_TRUE(content(delivered) == content(clip));
    // Only the offered script writes this file, so the download was done by it and not by the
    // yt-dlp on the search path.
    EXPECT_TRUE(content(home.filePath(u"runs"_s)).contains("--progress-template"));
    fetchora.terminate();
    EXPECT_TRUE(ends_in_order());
}

TEST_F(Operated, AnAutomaticUpdateThatIsKilledLeavesTheOldEngineAndSucceedsAtTheNextStart)
{
    // The same script, but reporting 2098.01.01, so the engines differ in content and version.
    // replace() works in place, hence the copy.
    const QByteArray old_engine = QByteArray(new_engine).replace("2099", "2098");
    write_file(engine, old_engine);
    settings.commit_value(setting::update_rule, TAutoUpdateRules::UpdateRule_FullAuto);
    settings.commit_value(setting::search_beta, true);
    service.set_fault("file_stall");
    start();
    const QFileInfo part(home.filePath(u".Fetchora6/engine/engine.tar.xz.part"_s));
    // QFileInfo remembers the size it has read, so each poll makes a new one. Once bytes are
    // there, the kill falls into the transfer.
    ASSERT_TRUE(wait_for([&] { return QFileInfo(part.filePath()).size() > 0; }));
    kill();
    EXPECT_EQ(content(engine), old_engine);

    service.set_fault({});
    start();
    ASSERT_TRUE(window_opens(u"Fetchora 6$"_s));
    EXPECT_EQ(content(engine), new_engine);
    EXPECT_EQ(part.dir().entryList(QDir::Files | QDir::Hidden), QStringList{u"yt-dlp"_s});
    // Index 0 is the search of the killed start. This version comes from the old script, so the
    // program still used that engine when it asked.
    EXPECT_EQ(service.searches().value(1)["ydlp_v"_L1].toString(), u"2098.01.01"_s);
    EXPECT_EQ(service.searches().value(1)["search"_L1].toString(), u"beta,rc,release"_s);
}

TEST_F(Operated, WithoutAnEngineTheUpdateIsMandatoryAndItsFailureEndsTheProgram)
{
    hide_yt_dlp();
    // Even this rule doesn't hold the update back when there is no engine.
    settings.commit_value(setting::update_rule, TAutoUpdateRules::UpdateRule_Never);
    service.set_fault("file_changed");
    start();
    ASSERT_TRUE(window_opens(u"Update failed"_s));
    xdotool({u"key"_s, u"Return"_s});
    EXPECT_TRUE(ends_in_order());

    service.set_fault("other_key");
    start();
    ASSERT_TRUE(window_opens(u"Download engine is not available"_s));
    kill();
    EXPECT_FALSE(QFile::exists(engine));

    service.set_fault({});
    start();
    EXPECT_TRUE(window_opens(u"Fetchora 6$"_s));
}

TEST_F(Operated, ALanguagePackIsAppliedAndKept)
{
    // Builds a pack with one text. Its id is the hex MD5 of the English text, so the old and the
    // new pack translate the same one.
    const auto french = [](const QByteArray &failed) {
        const QByteArray id = QCryptographicHash::hash("Update failed", QCryptographicHash::Md5).toHex();
        return R"({"locale": "fr-FR", "revn": 1, "tx": [{"otid": ")" + id + R"(", "revn": 1, "trad": [")" +
               failed + R"("]}]})";
    };
    const QString files = home.filePath(u"ZEM/Fetchora/6/lang/Fetchora 6_fr-FR_%1.json"_s);
    for (const QString &half : {u"meta"_s, u"data"_s})
        write_file(files.arg(half), french("Ancien"));
    settings.commit_value(setting::lang_langid, u"fr-FR"_s);
    settings.commit_value(setting::update_rule, TAutoUpdateRules::UpdateRule_FullAuto);
    service.add_file("pack.json", french("Nouveau"));
    // The product's own script comes last. It fails, so that a window shows the new text.
    service.offer("pack.json", "~/pack.json",
                  "update_flavor=lang\nfile_version_0=12\nok_action_0=txapply\nok_action=sfx /bin/false");
    start();
    ASSERT_TRUE(window_opens(u"Nouveau"_s));
    // The pack itself says revision 1. The 12 is file_version_0 of the offer, so the program has
    // to note the number from there.
    EXPECT_EQ(QJsonDocument::fromJson(content(files.arg(u"meta"))).object()["revn"_L1].toInt(), 12);
    xdotool({u"key"_s, u"Return"_s});
    EXPECT_TRUE(window_opens(u"Fetchora 6$"_s));
}

// Without an engine, the title of the first question shows which language the program speaks.
TEST_F(Operated, ATranslationFromTheServiceStaysWithoutItAndAnOldFileIsConverted)
{
    const QByteArray title = "Download engine is not available";
    // Any path but /fr gets the list, whose one entry leads to /fr. Its locale and channel
    // correspond to the setting fr-FR|public below.
    HttpServer translations([&](const HttpRequest &request) {
        if (request.path != "/fr")
            return http_ok(
                R"({"list": [{"locale": "fr_FR", "channel": "public", "revn": 7, "url": "/fr"}]})");
        return http_ok(R"({"success": true, "lang": "fr-FR", "fr-FR": {"locale": "fr-FR", "revn": 7, "tx": [)"
                       R"({"otid": ")" +
                       QCryptographicHash::hash(title, QCryptographicHash::Md5).toHex() +
                       R"(", "revn": 1, "trad": ["Pas de moteur"]}]}})");
    });
    // Replaces the file from the constructor, so it names no update service, and the question
    // about the missing engine appears.
    write_file(home.filePath(u"services.json"_s),
               R"({"translations": ")" + translations.url().toEncoded() + R"("})");
    hide_yt_dlp();
    settings.commit_value(setting::lang_langid, u"fr-FR|public"_s);
    start();
    ASSERT_TRUE(window_opens(u"Pas de moteur"_s));
    kill();

    // The next start can only use what the first one kept. That one was killed, so it must have
    // stored the translation while running.
    translations.close();
    start();
    ASSERT_TRUE(window_opens(u"Pas de moteur"_s));
    kill();

    // Pairs the English text with its translation. The server is still closed, so the German title
    // can only come from this file.
    write_file(home.filePath(u"ZEM/Fetchora/6/lang/Fetchora_de.ini"_s),
               "[Locale]\nlang_code=1031\n[Global]\nTin_code_string_count=1\n[0000_INCODE]\noriginal=" +
                   title + "\nlocale=Kein Motor\n");
    settings.commit_value(setting::lang_langid, u"de-DE"_s);
    start();
    EXPECT_TRUE(window_opens(u"Kein Motor"_s));
}

} // namespace

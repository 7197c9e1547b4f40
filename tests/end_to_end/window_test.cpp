#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "tests/core/wait_for.h"
#include "tests/end_to_end/engine/media_server.h"
#include "tests/files.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const auto main_window = u"^Fetchora.6$"_s;

bool run(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(program, arguments);
    return process.waitForFinished(60000) && process.exitCode() == 0;
}

QByteArray page(const QByteArray &title, const QByteArrayList &videos)
{
    QByteArray html = "<title>" + title + "</title>";
    for (const QByteArray &video : videos)
        html += "<video src='" + video + "'></video>";
    return html;
}

// Fetchora with "Auto start" on and no downloads yet, on a desktop with a web server beside it.
class WindowTest : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        for (const QString &name : {u"one.mp4"_s, u"two.mp4"_s, u"three.mp4"_s})
            ASSERT_TRUE(
                run(u"ffmpeg"_s, u"-nostdin -v error -f lavfi -i testsrc2=size=320x240:rate=25 -f lavfi "
                                 "-i sine -t 2 -pix_fmt yuv420p"_s.split(u' ')
                                     << site().filePath(name)));
        put(site().filePath(u"clip.html"_s), page("A clip", {"one.mp4"}));
        put(site().filePath(u"clips.html"_s), page("Three clips", {"one.mp4", "two.mp4", "three.mp4"}));
    }

    static const QTemporaryDir &site()
    {
        static const QTemporaryDir folder;
        return folder;
    }

    void SetUp() override
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(u"HOME"_s, home.path());
        environment.insert(u"XDG_RUNTIME_DIR"_s, home.path()); // another copy may run on this desktop
        for (const QString &name :
             {u"XDG_CONFIG_HOME"_s, u"XDG_DATA_HOME"_s, u"XDG_STATE_HOME"_s, u"XDG_CACHE_HOME"_s})
            environment.insert(name, home.filePath(name));
        fetchora.setProcessEnvironment(environment);
        fetchora.setProcessChannelMode(QProcess::ForwardedChannels);
        TAppSettings settings(fetchora_settings(), home.filePath(u".ZEM/Fetchora/6/settings.json"_s), {});
        settings.commit_value(setting::autostart_download, true);
        ASSERT_EQ(settings.save(), 0);
        start();
    }

    void start()
    {
        fetchora.start(QStringLiteral(PROGRAM_DIR "/fetchora"), QStringList());
        focus(main_window);
    }

    // There is no window manager that would do it. The web server goes on meanwhile.
    static void focus(const QString &title)
    {
        const QString command = u"search --onlyvisible --name %1 windowfocus --sync"_s.arg(title);
        ASSERT_TRUE(wait_for([&] { return run(u"xdotool"_s, command.split(u' ')); })) << qPrintable(title);
    }

    void TearDown() override { end(); }

    // As the user closes it. Nothing that it started may outlive it.
    void end()
    {
        press({u"ctrl+q"_s});
        EXPECT_TRUE(wait_for([&] { return fetchora.state() == QProcess::NotRunning; }));
        EXPECT_EQ(fetchora.exitCode(), 0);
        for (const QString &process : QDir(u"/proc"_s).entryList({u"[1-9]*"_s}, QDir::Dirs))
            EXPECT_FALSE(content(u"/proc/%1/cmdline"_s.arg(process)).contains(home.path().toUtf8()))
                << qPrintable(process);
    }

    void press(const QStringList &keys)
    {
        wait_for([] { return false; }, 1s); // whoever presses keys has looked first
        ASSERT_TRUE(run(u"xdotool"_s, QStringList{u"key"_s, u"--delay"_s, u"50"_s} + keys));
    }

    // One selects a text first. That tells this program what time it is on the display: Fetchora would never
    // hear of a copy that bears the time at which it has emptied the clipboard.
    void copy(const QString &page)
    {
        for (const auto mode : {QClipboard::Selection, QClipboard::Clipboard}) {
            QGuiApplication::clipboard()->setText(server.url(u'/' + page).toString(), mode);
            QCoreApplication::processEvents();
        }
    }

    // The window shows what the log tells, as both happen at once.
    bool logs(const QString &text)
    {
        return wait_for([&] {
            const QDir folder(home.filePath(u"XDG_STATE_HOME/ZEM"_s));
            return std::ranges::any_of(folder.entryList({u"*.log"_s}, QDir::Files), [&](const QString &name) {
                return content(folder.filePath(name)).contains(text.toUtf8());
            });
        });
    }

    // Whether exactly these arrive in the folder for downloads, and can be played.
    bool arrive(const QStringList &files)
    {
        const QDir folder(home.filePath(u"Documents/Fetchora"_s));
        const auto are_there = [&] {
            return std::ranges::all_of(files, [&](const QString &file) { return folder.exists(file); });
        };
        return wait_for(are_there) && std::ranges::all_of(files, [&](const QString &file) {
                   return run(u"ffprobe"_s, {u"-v"_s, u"error"_s, folder.filePath(file)});
               });
    }

    QTemporaryDir home;
    MediaServer server{site().path()};
    QProcess fetchora;
};

TEST_F(WindowTest, AnAddressThatIsPastedAndEnteredBecomesAFile)
{
    copy(u"clip.html!"_s); // with the end of its sentence
    press({u"ctrl+v"_s, u"Return"_s});
    EXPECT_TRUE(arrive({u"A clip.mp4"_s}));
}

TEST_F(WindowTest, InClipboardModeACopiedAddressIsEnough)
{
    copy(u"clips.html"_s);
    press({u"shift+Tab"_s, u"Left"_s, u"space"_s});
    // What was copied before doesn't count, so the clipboard is emptied.
    ASSERT_TRUE(wait_for([] { return !QGuiApplication::clipboard()->ownsClipboard(); }));
    const auto is_heard = [this] {
        wait_for([] { return false; }, 1s); // nobody copies the next one at once
        copy(u"clip.html"_s);
        return wait_for([this] { return !server.requests.isEmpty(); }, 20s);
    };
    EXPECT_TRUE(is_heard() || is_heard() || is_heard()); // a busy machine may begin to listen later
    EXPECT_TRUE(arrive({u"A clip.mp4"_s}));
}

TEST_F(WindowTest, OfAPlaylistTheChosenTitlesArrive)
{
    copy(u"clips.html"_s);
    press({u"ctrl+v"_s, u"Return"_s});
    ASSERT_TRUE(logs(u"Number of titles: 3"_s));
    const auto times = [](int count, const QString &key) { return QStringList(count, key); };
    const QStringList open = times(5, u"Tab"_s) + times(1, u"space"_s);
    const QStringList choose = times(6, u"Tab"_s) + QStringList{u"space"_s, u"Down"_s, u"Down"_s, u"space"_s};
    press(open + choose);
    EXPECT_TRUE(arrive({u"Three clips/Three clips (1).mp4"_s, u"Three clips/Three clips (3).mp4"_s}));
}

TEST_F(WindowTest, ANameThatIsTypedOverwritesNoFileUnasked)
{
    const QDir folder(home.filePath(u"Documents/Fetchora"_s));
    ASSERT_TRUE(folder.mkpath(u"."_s));
    const QStringList others{u"A clip.mp4"_s, u"my.video.mp4"_s};
    for (const QString &name : others)
        put(folder.filePath(name), name.toUtf8());
    copy(u"clip.html"_s);
    press({u"ctrl+v"_s, u"Return"_s});

    const auto type_name = [&](const QString &name) {
        focus(u"^Target.file.choice"_s);
        press({u"Down"_s, u"Down"_s, u"space"_s});
        focus(u"^Let.me.choose"_s);
        press({u"ctrl+a"_s});
        ASSERT_TRUE(run(u"xdotool"_s, {u"type"_s, name}));
        press({u"Return"_s});
        // As it goes it gives the focus away, from whichever window has it by then.
        ASSERT_TRUE(wait_for([] {
            return !run(u"xdotool"_s, {u"search"_s, u"--onlyvisible"_s, u"--name"_s, u"^Let.me.choose"_s});
        }));
    };
    type_name(u"my.video"_s);
    ASSERT_TRUE(logs(u"my.video.mp4\" can't be written"_s));
    type_name(u"my.other"_s);
    ASSERT_TRUE(arrive({u"my.other.mp4"_s}));
    EXPECT_TRUE(content(folder.filePath(u"my.other.mp4"_s)) == content(site().filePath(u"one.mp4"_s)));
    for (const QString &name : others)
        EXPECT_TRUE(content(folder.filePath(name)) == name.toUtf8()) << qPrintable(name);
    focus(main_window);
}

TEST_F(WindowTest, AfterTheNextStartADownloadGoesOn)
{
    server.special["/one.mp4"] = [](const HttpRequest &) {
        return http_answer("200 OK", "Content-Length: 9999999\r\n", QByteArray(100000, 'x'),
                           false); // then silence
    };
    copy(u"clip.html"_s);
    press({u"ctrl+v"_s, u"Return"_s});
    const QDir work(home.filePath(u"XDG_DATA_HOME/ZEM/Fetchora/6/temp"_s));
    ASSERT_TRUE(wait_for([&] { return !work.entryList({u"*.part"_s}).isEmpty(); }));
    end();

    server.special.clear();
    QFile::remove(work.filePath(work.entryList({u"*.part"_s}).value(0))); // what came before was no video
    QDir(home.filePath(u"XDG_STATE_HOME"_s)).removeRecursively();
    start();
    ASSERT_TRUE(logs(u"Conversion engine"_s));
    // Its row comes soon after that, and nobody hears a click before.
    const QString place = u"mousemove 1074 255 click 1"_s;
    const auto has_arrived = [this] {
        return QFile::exists(home.filePath(u"Documents/Fetchora/A clip.mp4"_s));
    };
    for (int clicks = 0; clicks < 6 && !has_arrived(); ++clicks) {
        ASSERT_TRUE(run(u"xdotool"_s, place.split(u' ')));
        static_cast<void>(wait_for(has_arrived, std::chrono::seconds(20)));
    }
    EXPECT_TRUE(arrive({u"A clip.mp4"_s}));
}

} // namespace

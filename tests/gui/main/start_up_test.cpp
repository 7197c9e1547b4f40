/*
 * Follows the start of the program from the splash window to the main window in a temporary home.
 * StartUp is given steps, each of which receives a function that lets the start go on; the tests
 * withhold or repeat that call, leave the engines out, make one hang or give a target folder that
 * can't be created. Questions that come up are answered or closed, after which the main window has
 * to open. The last two tests cover the report of a failed save and the loading caption without
 * running a start.
 */
#include "gui/main/settings_problems.h"
#include "gui/main/splash.h"
#include "gui/main/start_up.h"
#include "gui/main/windows.h"
#include "gui/settings/settings_window.h"
#include "tests/gui/download_fixture.h"

#include <QLabel>

#include <sys/stat.h>

namespace {

class StartUpTest : public DownloadWindows {
protected:
    StartUpTest()
    {
        // With PATH reduced to a folder in the temporary home, engines installed on the machine
        // are not found through it.
        qputenv("HOME", folder_.path().toLocal8Bit());
        qputenv("PATH", folder_.filePath(u"bin"_s).toLocal8Bit());
    }
    ~StartUpTest() override
    {
        qputenv("HOME", home_);
        qputenv("PATH", path_);
    }

    bool main_window_opens()
    {
        return wait_for([&] { return windows_.main_window().isVisible(); });
    }
    static bool says(const QWidget &window, const QString &text)
    {
        return child<QLabel>(window, [&](const QLabel &label) { return label.text().contains(text); });
    }

    const QByteArray home_ = qgetenv("HOME");
    const QByteArray path_ = qgetenv("PATH");
    // start_up_ is built from splash_ and windows_, so it has to be declared after them, and it is
    // destroyed before them.
    TSplashForm splash_{false};
    Windows windows_{settings_, {}, repo_, questions_, {}};
    StartUp start_up_{splash_, windows_, repo_, questions_};
};

TEST_F(StartUpTest, EachStepWaitsForTheOneBeforeAndRunsOnce)
{
    install_engines();
    QList<std::function<void()>> waiting;
    // Stores the function instead of calling it, so the test decides when the start goes on.
    const StartStep step = [&](const std::function<void()> &go_on) { waiting += go_on; };
    int starts = 0;
    start_up_.run({step, step}, [&] { ++starts; });
    ASSERT_TRUE(wait_for([&] { return waiting.size() == 1; }));
    // A copy, because calling it appends to the list, which may move its elements while the
    // function is still running.
    const auto first = waiting.first();
    first();
    // The repeated call must not enter the second step again, which would make three entries.
    first();
    ASSERT_EQ(waiting.size(), 2);
    EXPECT_FALSE(engines_.is_searching());

    waiting.last()();
    ASSERT_TRUE(main_window_opens());
    // Goes on a second time after the window has opened; the count of starts must stay at 1.
    waiting.last()();
    EXPECT_EQ(starts, 1);
    EXPECT_FALSE(splash_.isVisible());
    EXPECT_TRUE(says(splash_, u"engines: dl:2025.01.01 - cvt:7.0"_s));
}

TEST_F(StartUpTest, WithoutEnginesItGoesOnOnlyOnceTheyAreThere)
{
    start_up_.run({});
    const QDialog *question = window();
    ASSERT_TRUE(question);
    EXPECT_TRUE(says(*question, u"Convert module: <strong>NOT FOUND"_s));
    EXPECT_FALSE(windows_.main_window().isVisible());
    // Installed while the question is open, so only Retry can find them.
    install_engines();
    click(*question, u"Retry"_s);
    EXPECT_TRUE(main_window_opens());
}

TEST_F(StartUpTest, ADownloadWaitsUntilTheEnginesAreKnown)
{
    install_engines();
    const QString gate = folder_.filePath(u"gate"_s);
    ASSERT_EQ(::mkfifo(QFile::encodeName(gate), 0600), 0);
    // Each call of this engine adds a line to the calls file and then hangs on reading the pipe,
    // as long as the pipe exists.
    write(u".Fetchora6/engine/yt-dlp"_s,
          "#!/bin/sh\necho $1 >>~/calls\n[ -p ~/gate ] && read line <~/gate\n" + ydl_answer);
    start_up_.run({});
    const auto calls = [this] { return read(folder_.filePath(u"calls"_s)).count('\n'); };
    ASSERT_TRUE(wait_for([&] { return calls() == 1; }));
    // Started while the first call hangs. For two seconds no second call may appear, which shows
    // that the download waits.
    make_download({.id = u"a"_s, .progress = {.request = {.url = u"https://x.org/"_s}}})
        .start_get_infos(true);
    EXPECT_FALSE(wait_for([&] { return calls() > 1; }, std::chrono::seconds(2)));
    // Opening the pipe for writing needs a reader, which is the hanging script. The file object
    // closes at the end of the statement, after the removal, so the script is released by the end
    // of input and later calls find no pipe.
    EXPECT_TRUE(QFile(gate).open(QIODevice::WriteOnly) && QFile::remove(gate));
    EXPECT_TRUE(main_window_opens());
    EXPECT_TRUE(wait_for([&] { return calls() > 1; }));
}

TEST_F(StartUpTest, AFolderThatCanNotBeWrittenLeadsToTheSettings)
{
    install_engines();
    // The parent of the target is a plain file, so the folder can't be created whatever rights the
    // user has.
    repo_.surroundings().storage.target_folder = write(u"file"_s, {}) + "/target"_L1;
    start_up_.run({});
    QDialog *question = window();
    ASSERT_TRUE(question);
    EXPECT_TRUE(says(*question, u"Write access check failed"_s));
    question->close();
    ASSERT_TRUE(main_window_opens());
    EXPECT_TRUE(window<TSettingsForm>());
}

TEST_F(StartUpTest, ASaveThatHasFailedIsToldOnceThereIsAWindow)
{
    SettingsProblems problems;
    problems.take_load({});
    // The error is noted before there is anyone to tell; tell_through then has to bring it up.
    problems.take_save_error(ENOSPC);
    problems.tell_through(questions_);
    const QDialog *question = window();
    ASSERT_TRUE(question);
    EXPECT_TRUE(says(*question, u"could not be saved"_s));
}

TEST_F(StartUpTest, ALongTitleIsCutAndNoTitleIsMarkup)
{
    const auto caption = [&](const QString &title) {
        ItemRecord record{.id = u"a"_s};
        record.progress.final_name = title;
        return loading_caption(make_download(record));
    };
    EXPECT_TRUE(caption(QString(42, u'x')).contains(u'>' + QString(42, u'x') + u'<'));
    // 42 characters are kept whole. With 43, the first 36 remain and " [...]" adds 6, which makes
    // 42 again.
    EXPECT_TRUE(caption(QString(43, u'x')).contains(u'>' + QString(36, u'x') + " [...]<"_L1));
    EXPECT_TRUE(caption(u"<img>"_s).contains("&lt;img&gt;"_L1));
}

} // namespace

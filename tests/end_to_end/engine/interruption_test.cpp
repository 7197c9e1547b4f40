/*
 * Breaks downloads off by a stop, a removal and a kill, and checks what is left of them. For the
 * stop and the kill, the server sends half of the clip and keeps the connection open, so the
 * download is surely unfinished at that moment; a range header in the last request shows that it
 * later went on from there. The crash needs a process of its own: the last test starts this same
 * program with only the disabled test, which gets folder and address through the environment.
 */
#include "tests/end_to_end/engine/engine_test.h"

#include <QCoreApplication>

#include <csignal>

using namespace Qt::StringLiterals;

namespace {

// The first half, then nothing more, until somebody asks for the rest.
HttpAnswer half(const HttpAnswer &whole)
{
    // The headers still promise the whole length, so the client waits for more instead of ending.
    return {whole.bytes.first(whole.bytes.size() / 2), false};
}

TEST_F(EngineTest, AStoppedDownloadGoesOnWhereItWas)
{
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        const bool is_download =
            request.method == "GET" && server.requests.size() > 1; // the first is a look at it
        return is_download && !request.headers.contains("range") ? half(server.file(request))
                                                                 : server.file(request);
    };
    Tvideo_downloader &item = add(u"clip.mp4"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return global_progress_percent(item.progress()) > 10; }));

    // Starts with a value that the check below refuses, so a callback that never came would be
    // noticed.
    eydl_stop_result result = ysr_nothing_to_stop;
    EXPECT_TRUE(item.stop_async(std::chrono::seconds(30), [&](eydl_stop_result how) { result = how; }));
    ASSERT_TRUE(reaches(item, yst_download_stopped));
    // On a loaded machine yt-dlp may need longer to end than it is given.
    EXPECT_TRUE(result == ysr_stop_cooperative || result == ysr_stop_killed) << int(result);
    EXPECT_EQ(item.download_stop_reason(), ydsr_user_stopped);

    EXPECT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(server.requests.last().headers.contains("range"));
    EXPECT_TRUE(content(item.final_path()) == content(media() + "/clip.mp4"_L1));
}

TEST_F(EngineTest, ADownloadThatIsRemovedWhileItsPageIsReadStaysAway)
{
    // The document of what radar has found is enciphered, which takes its time.
    std::atomic_bool is_writing = false;
    repo.surroundings().storage.encrypt = [&](const QString &text) {
        // Only a write on a worker counts; the pause holds it open for the removal to fall into.
        if (QThread::currentThread() != qApp->thread()) {
            is_writing = true;
            QThread::msleep(200);
        }
        return text;
    };
    Tvideo_downloader &item =
        *repo.create_downloader({.url = address(u"clip.mp4"_s), .origin = request_origin_radar}).item;
    item.start_get_infos();
    ASSERT_TRUE(eventually([&] { return is_writing.load(); }));
    item.delete_item(true, false);
    QCoreApplication::processEvents();
    // A late write could bring the document back, so the worker has to be done before the storage
    // is looked at.
    repo.surroundings().document_worker.waitForDone();
    EXPECT_EQ(repo.surroundings().storage.stored_ids(), QStringList());
}

// The program that the next test kills.
TEST_F(EngineTest, DISABLED_DownloadUntilKilled)
{
    use_folder(qEnvironmentVariable("TEST_FOLDER"));
    Tvideo_downloader &item = *repo.create_downloader({.url = qEnvironmentVariable("TEST_ADDRESS")}).item;
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_avail));
    item.start_download();
    ASSERT_TRUE(eventually([&] { return global_progress_percent(item.progress()) > 10; }));
    item.set_final_name(u"My own name"_s);
    // SIGKILL can't be caught: no destructor runs and nothing more is saved, so the name set just
    // before must already be stored.
    std::raise(SIGKILL);
}

TEST_F(EngineTest, AfterACrashEverythingIsBack)
{
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        const bool is_download = request.method == "GET" && server.requests.size() > 1;
        return is_download && !request.headers.contains("range") ? half(server.file(request))
                                                                 : server.file(request);
    };
    QProcess program;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"TEST_FOLDER"_s, folder.path());
    environment.insert(u"TEST_ADDRESS"_s, address(u"clip.mp4"_s));
    environment.insert(u"TMPDIR"_s, folder.path()); // a killed program cleans nothing up
    program.setProcessEnvironment(environment);
    program.start(QCoreApplication::applicationFilePath(),
                  {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=*DownloadUntilKilled"_s});
    ASSERT_TRUE(eventually([&] { return program.state() == QProcess::NotRunning; }));
    // A failed check in the other program would end it normally; only the signal counts as a
    // crash.
    ASSERT_EQ(program.exitStatus(), QProcess::CrashExit) << program.readAll().toStdString();

    bool is_loaded = false;
    // Connected before the loading starts, so its end can't be missed.
    QObject::connect(&repo, &TDownloadRepo::OnCachedEnd, [&] { is_loaded = true; });
    ASSERT_TRUE(repo.load_cache());
    ASSERT_TRUE(eventually([&] { return is_loaded; }));
    ASSERT_EQ(repo.getlist().size(), 1);
    Tvideo_downloader &item = *repo.getlist().first();
    EXPECT_EQ(item.title(), u"My own name"_s);
    // It comes back at rest and not as running, with its progress kept, so it has to be started
    // again.
    EXPECT_EQ(item.state(), yst_info_avail);
    EXPECT_GT(global_progress_percent(item.progress()), 10);

    EXPECT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(server.requests.last().headers.contains("range"));
    EXPECT_EQ(item.final_path(), folder.filePath(u"target/My own name.mp4"_s));
    EXPECT_TRUE(content(item.final_path()) == content(media() + "/clip.mp4"_L1));
}

} // namespace

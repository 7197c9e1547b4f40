/*
 * Follows a finished download into its target folder and provokes what can go wrong there: no
 * room, a forbidden folder, an older file or another item in the same place, a name or container
 * changed on the way. Such trouble reaches the tests through `problem`, which holds the error code
 * and the path of the file that waits. Tests that go on to a further question reset it first, then
 * let the item finish and compare the delivered file with the served one byte by byte.
 */
#include "engine/item/work_state.h"
#include "tests/end_to_end/engine/engine_test.h"

#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>

using namespace Qt::StringLiterals;

namespace {

// Two paths with the same device number are on one disk. If stat() fails, the number stays 0.
quint64 disk_of(const QString &path)
{
    struct stat status = {};
    ::stat(path.toLocal8Bit(), &status);
    return status.st_dev;
}

// A disk takes no more than that, as if it were full.
void limit_file_size(rlim_t size)
{
    // By default this signal ends a process that writes beyond the limit. Ignored, it lets the
    // write fail with EFBIG instead.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit = {};
    ::getrlimit(RLIMIT_FSIZE, &limit);
    // Just the soft limit changes. It can be raised again up to the hard one, which getrlimit()
    // has filled in and which is set back as it was.
    limit.rlim_cur = size;
    ::setrlimit(RLIMIT_FSIZE, &limit);
}

class TargetTest : public EngineTest {
protected:
    // Downloads up to the question where the finished file shall go.
    Tvideo_downloader &download_until_asked(const std::function<void(eydl_state)> &on_state = [](eydl_state) {
    })
    {
        Tvideo_downloader &item = add(u"clip.mp4"_s);
        // Connected before the start, so that the function hears the states from the beginning.
        QObject::connect(&item, &Tvideo_downloader::OnYdlOperation, &context, on_state);
        item.set_autostart(true);
        // An error state ends the wait as well, so callers check `problem` before they use it.
        EXPECT_TRUE(eventually([&] { return problem || in_error_state(item.state()); })) << story(item);
        return item;
    }

    bool is_clip(const QString &path) const { return content(path) == content(media() + "/clip.mp4"_L1); }

    // Receiver of the connections, which end when it is destroyed together with the fixture.
    QObject context;
};

TEST_F(TargetTest, AFullDiskKeepsTheDownloadUntilThereIsRoom)
{
    const QTemporaryDir other_disk(u"/dev/shm/test_engine-XXXXXX"_s);
    // On one disk the file could be moved by a rename, which writes no data and so never meets the
    // limit.
    if (disk_of(other_disk.path()) == disk_of(folder.path()))
        GTEST_SKIP() << "needs a second disk";
    repo.surroundings().storage.target_folder = other_disk.path();
    // The limit comes once the download is complete; earlier it would hit the download itself
    // instead of the copy to the other disk.
    Tvideo_downloader &item = download_until_asked([](eydl_state state) {
        if (state == yst_download_success)
            limit_file_size(100'000);
    });
    // Lifted at once, as it holds for every file that this process writes.
    limit_file_size(RLIM_INFINITY);
    ASSERT_TRUE(problem);
    EXPECT_EQ(problem->error_code, EFBIG);
    EXPECT_EQ(item.state(), yst_download_success);
    EXPECT_EQ(item.download_stop_reason(), ydsr_io_error);
    EXPECT_TRUE(is_clip(problem->source));
    // The failed copy must leave no partial file behind.
    EXPECT_TRUE(QDir(other_disk.path()).isEmpty());

    EXPECT_TRUE(item.start_finish());
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_clip(other_disk.filePath(u"clip.mp4"_s)));
    EXPECT_FALSE(QFileInfo::exists(problem->source));
}

TEST_F(TargetTest, AForbiddenFolderKeepsTheDownloadForAnother)
{
    // Nobody can create a folder in /proc, not even root, so delivery fails whoever runs the test.
    repo.surroundings().storage.target_folder = u"/proc/nowhere"_s;
    Tvideo_downloader &item = download_until_asked();
    ASSERT_TRUE(problem);
    EXPECT_NE(problem->error_code, EEXIST);
    EXPECT_EQ(item.download_stop_reason(), ydsr_io_error);

    item.set_target_folder(folder.filePath(u"target"_s));
    EXPECT_TRUE(item.start_finish());
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_clip(folder.filePath(u"target/clip.mp4"_s)));
}

TEST_F(TargetTest, TwoDownloadsDontTakeOnePlace)
{
    repo.surroundings().storage.target_folder = u"/proc/nowhere"_s;
    Tvideo_downloader &first = download_until_asked();
    // There is one `problem` for all items; the first one's would be taken for the second's.
    problem.reset();
    Tvideo_downloader &second = add(u"other.mp4"_s);
    second.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return problem.has_value(); })) << story(second);

    // Both items wait for a folder now. With the same name and target they will want the same
    // path.
    second.set_final_name(u"clip"_s);
    for (Tvideo_downloader *item : {&first, &second})
        item->set_target_folder(folder.filePath(u"target"_s));
    ASSERT_EQ(first.final_path(), second.final_path());
    problem.reset();
    first.start_finish();
    second.start_finish(); // though nothing may be there yet
    // Either may win. One is done and the other has to report a problem, with its own file still
    // complete.
    ASSERT_TRUE(
        eventually([&] { return problem && (first.state() == yst_done || second.state() == yst_done); }));
    EXPECT_NE(first.state(), second.state());
    EXPECT_TRUE(is_clip(first.final_path()));
    EXPECT_TRUE(is_clip(problem->source));
}

TEST_F(TargetTest, AFileIsKnownWhereverItIsWhenTheProgramEnds)
{
    Tvideo_downloader &item = add(u"clip.mp4"_s);
    const auto is_known_at = [&](const QString &path) { // before the item hears that it has arrived
        const QDeadlineTimer limit(std::chrono::seconds(120));
        // Turns without running the event loop, so that nothing can tell the item of the arrival
        // meanwhile. The stored record must already name the path when the file appears there, as
        // the program could end at that moment.
        while (!QFile::exists(path) && !limit.hasExpired())
            continue;
        const ItemRecordPtr stored = repo.surroundings().storage.load(item.download_id());
        return stored->state == yst_done && stored->progress.final_fqpath == path;
    };
    const auto look = [&] { EXPECT_TRUE(is_known_at(folder.filePath(u"target/clip.mp4"_s))); };
    QObject::connect(&item, &Tvideo_downloader::OnYdlOperation, &context, [&](eydl_state state) {
        // Queued, so that the change of state is completed first; waiting within the signal would
        // hold up what follows it.
        if (state == yst_finishing)
            QMetaObject::invokeMethod(&context, look, Qt::QueuedConnection);
    });
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    item.set_final_name(u"another"_s);
    const auto is_moving = [&] { return !item.progress().deliveries.moving_to.isEmpty(); };
    // The move may be over before this looks, so the new name counts as well as a move under way.
    ASSERT_TRUE(eventually([&] { return is_moving() || item.final_path().endsWith("another.mp4"_L1); }));
    EXPECT_TRUE(is_known_at(folder.filePath(u"target/another.mp4"_s)));
}

TEST_F(TargetTest, WhoGivesUpHasAStoppedDownload)
{
    QDir().mkpath(folder.filePath(u"target"_s));
    // A subtitle file under the name of the film: the place is taken, and the content shows
    // whether it was overwritten.
    ASSERT_TRUE(QFile::copy(media() + "/en.vtt"_L1, folder.filePath(u"target/clip.mp4"_s)));
    Tvideo_downloader &item = download_until_asked();
    item.give_up_target();
    EXPECT_EQ(item.state(), yst_postprocess_stopped);
    EXPECT_EQ(item.download_stop_reason(), ydsr_user_stopped);
    EXPECT_FALSE(item.autostart());

    // It goes on from there.
    problem.reset();
    // The older file is still there, so the same question comes again, with the download intact.
    // Only the new name further down frees the way.
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return problem.has_value(); }));
    EXPECT_TRUE(is_clip(problem->source));
    item.give_up_target();
    item.set_final_name(u"another"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_clip(folder.filePath(u"target/another.mp4"_s)));
}

// A site that is one page has one title for all its films.
TEST_F(TargetTest, WhatRadarFindsGetsANumberByItself)
{
    QDir().mkpath(folder.filePath(u"target"_s));
    ASSERT_TRUE(QFile::copy(media() + "/en.vtt"_L1, folder.filePath(u"target/clip.mp4"_s)));
    Tvideo_downloader &item =
        *repo.create_downloader({.url = address(u"clip.mp4"_s), .origin = request_origin_radar}).item;
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    // "clip.mp4" is taken, so the number goes before the extension. The same clip added by the
    // user leads to a question instead.
    EXPECT_EQ(item.final_path(), folder.filePath(u"target/clip(1).mp4"_s));
    EXPECT_TRUE(is_clip(item.final_path()));
}

TEST_F(TargetTest, ANameThatIsTypedDuringTheRunIsTheFiles)
{
    // One run for each moment of typing: while the clip is being fetched, and while it is on its
    // way to the target.
    const QHash<eydl_state, QString> names{{yst_downloading, u"first"_s}, {yst_finishing, u"second"_s}};
    for (const auto &[state, name] : names.asKeyValueRange()) {
        Tvideo_downloader &item = add(u"clip.mp4"_s);
        const auto type = [&item, state, name](eydl_state now) {
            if (now == state)
                item.set_final_name(name);
        };
        // Queued, as the file may have been moved by then.
        QObject::connect(&item, &Tvideo_downloader::OnYdlOperation, &context, type, Qt::QueuedConnection);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done)) << story(item);
        EXPECT_TRUE(is_clip(folder.filePath("target/"_L1 + name + ".mp4"_L1)))
            << qPrintable(item.final_path());
        item.delete_item(true, false);
    }
}

TEST_F(TargetTest, ARecordingOutlivesAnotherChoiceOfContainer)
{
    const TFullRequest request{.url = address(u"clip.m3u8"_s)};
    // Builds by hand what a recording leaves when the program ends in the middle: a stored
    // analysis of a live title, a download noted as begun, and a file at the working path. The
    // same request then makes an item that takes this up.
    ASSERT_TRUE(repo.surroundings().storage.take_document(
        *repo.surroundings().storage.open(request),
        R"({"id": "a", "title": "Live", "ext": "mp4", "is_live": true, "formats": [{"format_id": "1", "ext": "mp4"}]})"));
    repo.surroundings().storage.target_folder = u"/proc/nowhere"_s;
    const ItemRecordPtr cut_off = repo.surroundings().storage.open(request);
    note_download_begun(cut_off->progress);
    ASSERT_TRUE(repo.surroundings().storage.save_progress(*cut_off));
    ASSERT_TRUE(QFile::copy(media() + "/clip.mp4"_L1, cut_off->progress.workfile_path));
    Tvideo_downloader &item = *repo.create_downloader(request).item;
    // The recording is an MP4, so this choice calls for a conversion before the file can be
    // delivered, which the forbidden folder then stops.
    item.set_target_container(tgc_mov);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return problem.has_value(); })) << story(item);

    problem.reset();
    item.give_up_target();
    item.set_autostart(true);
    EXPECT_EQ(item.state(), yst_finishing) << "or it is converted again";
    ASSERT_TRUE(eventually([&] { return problem.has_value(); })) << story(item);

    // Another container after the conversion sends the item back to postprocessing, not to the
    // download: a live stream couldn't be fetched a second time.
    item.set_target_container(tgc_mp4);
    EXPECT_TRUE(item.start_download());
    EXPECT_TRUE(item.in_postprocess_queue()) << "or it is recorded anew, over the old file";
}

TEST_F(TargetTest, AnOlderFileStaysUntilTheUserGivesItUp)
{
    QDir().mkpath(folder.filePath(u"target"_s));
    const QString older = folder.filePath(u"target/clip.mp4"_s);
    ASSERT_TRUE(QFile::copy(media() + "/en.vtt"_L1, older));
    Tvideo_downloader &item = download_until_asked();
    ASSERT_TRUE(problem);
    EXPECT_EQ(problem->error_code, EEXIST);
    EXPECT_EQ(problem->target, older);
    EXPECT_EQ(content(older), content(media() + "/en.vtt"_L1));

    // Handing back `standing` from the reported problem is the user's consent, and this time the
    // older file is replaced.
    EXPECT_TRUE(item.start_finish(problem->standing));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_clip(older));
}

} // namespace

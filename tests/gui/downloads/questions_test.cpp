/*
 * Plays through the questions that a download asks when its file can't simply go to its place, and
 * when a finished download is started again. The fixture connects the repository's two callbacks
 * to the real dialogs, and add_item lays out a file at the target and another in the working
 * folder. A test then starts the finishing, finds the open window, clicks one of its choices and
 * waits for the state of the item. Files are handled in the background, so nearly every result is
 * waited for before the contents on disk are compared.
 */
#include "gui/controls/switch.h"
#include "gui/downloads/redownload_dialog.h"
#include "gui/downloads/target_questions.h"
#include "tests/gui/download_fixture.h"

#include <QFileDialog>
#include <QLabel>
#include <QSemaphore>
#include <QThreadPool>

namespace {

// Both contents are 200 bytes long, so a size can't tell which of the two files lies at a path;
// the tests compare the bytes.
const QByteArray old_file(200, 'o');
const QByteArray new_file(200, 'n');

class DownloadQuestions : public DownloadWindows {
protected:
    DownloadQuestions()
    {
        // bind_front copies its arguments, so the questions are passed by reference: the dialogs
        // must open in the same questions_ that the tests look at.
        repo_.surroundings().ask_redownload = std::bind_front(ask_redownload, std::ref(questions_));
        repo_.surroundings().ask_target = std::bind_front(&TargetQuestions::ask, &target_questions_);
    }

    // A title whose name is taken, and whose own file waits in the working folder.
    Tvideo_downloader &add_item(eydl_state state, const QString &name = u"clip"_s)
    {
        // The prefix has six characters, which a later test cuts off again to get the name back.
        const QString id = "id_of_"_L1 + name;
        // target_ and source_ belong to the item that was added last. A test with several items
        // has to note a path before it adds the next one.
        target_ = write("target/"_L1 + name + ".mkv"_L1, old_file);
        source_ = write("work/"_L1 + id + ".mkv"_L1, new_file);
        ItemRecord record{.id = id, .state = state};
        record.information.id = id;
        record.information.creation_timestamp = QDateTime::currentSecsSinceEpoch();
        record.progress.request.url = u"https://video.example/"_s;
        record.progress.workfile_path = source_;
        record.progress.final_fqpath = target_;
        record.progress.final_name = name;
        record.progress.work_files.begin({}, false);
        record.progress.work_files.finish(u"mkv"_s, {});
        // Only a finished download counts the file at the target as its own. In another state that
        // file is somebody else's, and its name is taken.
        if (state == yst_done)
            record.progress.deliveries.delivered = {{.path = target_}};
        return make_download(record);
    }

    // The question comes when the file has found its place taken.
    static void ask_for_place(Tvideo_downloader &item)
    {
        // start_finish only sets the work going. The state leaves yst_finishing once the place was
        // found taken, and a window can't be expected before that.
        EXPECT_TRUE(item.start_finish());
        EXPECT_TRUE(wait_for([&] { return item.state() != yst_finishing; }));
    }

    TargetQuestions target_questions_{questions_};
    QString target_;
    QString source_;
};

TEST_F(DownloadQuestions, AFileWhoseNameIsTakenFindsAnother)
{
    Tvideo_downloader &item = add_item(yst_download_success);
    ask_for_place(item);
    // clip.mkv belongs to the old file, so the given name turns into clip(1).mkv and both files
    // are kept.
    click(*window<TFrmTargetFileChoice>(), u"Save as given name"_s);
    EXPECT_TRUE(wait_for([&] { return item.state() == yst_done; }));
    EXPECT_EQ(item.final_path(), folder_.filePath(u"target/clip(1).mkv"_s));
    EXPECT_EQ(read(item.final_path()), new_file);
    EXPECT_EQ(read(target_), old_file);
}

TEST_F(DownloadQuestions, AFileIsSavedUnderTheNameThatItHasByThen)
{
    Tvideo_downloader &item = add_item(yst_download_success);
    ask_for_place(item);
    auto *question = window<TFrmTargetFileChoice>();
    ASSERT_TRUE(question);
    // The name changes while the question is open. The answer has to go by the name that the item
    // has when it is clicked, not by the path that the question was opened with; other.mkv is
    // free, so no number is added.
    item.set_final_name(u"other"_s);
    click(*question, u"Save as given name"_s);
    EXPECT_TRUE(wait_for([&] { return item.state() == yst_done; }));
    EXPECT_EQ(read(folder_.filePath(u"target/other.mkv"_s)), new_file);
}

TEST_F(DownloadQuestions, OneAnswerCanBeForAllThatWait)
{
    QList<Tvideo_downloader *> items;
    for (const QString &name : {u"a"_s, u"b"_s, u"c"_s}) {
        items += &add_item(yst_download_success, name);
        ask_for_place(*items.last());
    }
    // A QPointer turns null when the window is deleted, so the tests can wait for a question to be
    // gone without touching a dead object.
    const QPointer question(window<TFrmTargetFileChoice>());
    ASSERT_TRUE(question);
    // The switch makes the next click an answer for b and c as well, which wait behind a.
    child<Switch>(*question, &Switch::isVisible)->setChecked(true);
    click(*question, u"Save as given name"_s);
    for (const Tvideo_downloader *item : items) {
        EXPECT_TRUE(wait_for([&] { return item->state() == yst_done; }));
        EXPECT_EQ(read(item->final_path()), new_file);
        // "id_of_a" without its first six characters is "a", so this reads target/a.mkv, the old
        // file that had the name first.
        EXPECT_EQ(read(folder_.filePath("target/"_L1 + item->download_id().sliced(6) + ".mkv"_L1)), old_file);
    }

    // This item comes after the answer, which must not be remembered for it. The first window has
    // to be gone before the next search, or that search could find the old one.
    ask_for_place(add_item(yst_download_success));
    EXPECT_TRUE(wait_for([&] { return !question; }));
    EXPECT_TRUE(window<TFrmTargetFileChoice>()) << "it was for those that waited";
}

TEST_F(DownloadQuestions, AnAnswerForAllReplacesNoFileThatNobodyWasAskedAbout)
{
    QMap<QString, Tvideo_downloader *> items;
    for (const QString &name : {u"a"_s, u"b"_s, u"c"_s, u"d"_s}) {
        items[name] = &add_item(yst_download_success, name);
        ask_for_place(*items[name]);
    }
    const auto content_of = [&](const QString &name) {
        return read(folder_.filePath("target/"_L1 + name + ".mkv"_L1));
    };
    write(u"target/precious.mkv"_s, old_file);
    // b was waiting because of b.mkv. Under its new name it would now overwrite precious.mkv,
    // which no question has mentioned.
    items[u"b"_s]->set_final_name(u"precious"_s);
    // c keeps its name, but the file there is no longer the one that c ran into: 13 bytes now
    // instead of 200.
    write(u"target/c.mkv"_s, "it came later");
    const QPointer question(window<TFrmTargetFileChoice>());
    ASSERT_TRUE(question);
    child<Switch>(*question, &Switch::isVisible)->setChecked(true);
    click(*question, u"Overwrite target"_s);
    // For a and d nothing has changed since they began to wait, so the answer holds for them.
    for (const QString &name : {u"a"_s, u"d"_s}) {
        EXPECT_TRUE(wait_for([&] { return items[name]->state() == yst_done; })) << name.toStdString();
        EXPECT_EQ(content_of(name), new_file);
    }
    EXPECT_TRUE(wait_for([&] { return !question; }));
    // b and c are left, and each gets a question of its own. Closing it without a choice must
    // leave the files alone.
    for (int asked = 0; asked < 2; ++asked) {
        const QPointer next(window<TFrmTargetFileChoice>());
        ASSERT_TRUE(next) << "for the name that one has by now, and for what came later";
        next->close();
        EXPECT_TRUE(wait_for([&] { return !next; }));
    }
    EXPECT_EQ(content_of(u"precious"_s), old_file);
    EXPECT_EQ(content_of(u"c"_s), "it came later");
    EXPECT_EQ(content_of(u"b"_s), old_file);
}

TEST_F(DownloadQuestions, AWayThatHasFailedIsNotTakenForTheOthers)
{
    Tvideo_downloader &first = add_item(yst_download_success, u"a"_s);
    QFile::remove(target_);
    // A folder that isn't empty stands at the target. A file can't be moved over it, so
    // overwriting is sure to fail for a.
    QDir().mkpath(target_ + u"/in the way"_s);
    ask_for_place(first);
    ask_for_place(add_item(yst_download_success, u"b"_s));
    const QPointer question(window<TFrmTargetFileChoice>());
    ASSERT_TRUE(question);
    child<Switch>(*question, &Switch::isVisible)->setChecked(true);
    click(*question, u"Overwrite target"_s);
    ASSERT_TRUE(wait_for([&] { return first.state() != yst_finishing; }));
    // The failure keeps a's question open, so it has to be closed by hand before b gets its turn.
    question->close();
    ASSERT_TRUE(wait_for([&] { return !question; }));
    EXPECT_TRUE(window<TFrmTargetFileChoice>()) << "the other is asked about";
    // add_item has set target_ to b.mkv by now: the overwriting that failed for a was not carried
    // on to b.
    EXPECT_EQ(read(target_), old_file);
}

TEST_F(DownloadQuestions, ANameThatWasTypedGetsTheExtension)
{
    Tvideo_downloader &item = add_item(yst_download_success);
    ask_for_place(item);
    auto *question = window<TFrmTargetFileChoice>();
    click(*question, u"Let me choose the target folder and name"_s);
    auto *dialog = question->findChild<QFileDialog *>();
    ASSERT_TRUE(dialog);
    // Nobody has asked about the file that has the extension.
    const QString other = write(u"my.video.mkv"_s, old_file);
    // Emitting the signal stands for a choice made in the file dialog. The part after the dot is
    // not the file's extension, so my.video becomes my.video.mkv, which exists and has to be
    // refused.
    emit dialog->fileSelected(folder_.filePath(u"my.video"_s));
    const auto tells_why = [](const QLabel &label) { return label.text().contains("already exists and"_L1); };
    ASSERT_TRUE(wait_for([&] { return child<QLabel>(*question, tells_why); }));
    EXPECT_EQ(read(other), old_file);

    // The question is still open after the refusal and takes another name. Here too the dot in
    // "v1.2" must not pass for the start of an extension.
    emit dialog->fileSelected(folder_.filePath(u"My v1.2 name"_s));
    ASSERT_TRUE(wait_for([&] { return item.state() == yst_done; }));
    EXPECT_EQ(item.final_path(), folder_.filePath(u"My v1.2 name.mkv"_s));
}

TEST_F(DownloadQuestions, AFileMayReplaceTheOther)
{
    Tvideo_downloader &item = add_item(yst_download_success);
    ask_for_place(item);
    click(*window<TFrmTargetFileChoice>(), u"Overwrite target"_s);
    EXPECT_TRUE(wait_for([&] { return item.state() == yst_done; }));
    EXPECT_EQ(read(target_), new_file);
}

TEST_F(DownloadQuestions, AFailedTryLeavesTheQuestionOpen)
{
    Tvideo_downloader &item = add_item(yst_download_success);
    QFile::remove(target_);
    // The folder with something in it makes overwriting fail, whatever rights the user has.
    QDir().mkpath(target_ + u"/in the way"_s);
    ask_for_place(item);
    auto *dialog = window<TFrmTargetFileChoice>();
    click(*dialog, u"Overwrite target"_s);
    // The label is looked for among the visible ones, as the user has to see the reason and not
    // just have it somewhere in the window.
    const auto tells_why = [](const QLabel &label) {
        return label.isVisible() && label.text().contains("can't be written: "_L1);
    };
    EXPECT_TRUE(wait_for([&] { return child<QLabel>(*dialog, tells_why); }));
    // The source must survive the failed try, or no other choice could be made afterwards.
    EXPECT_EQ(read(source_), new_file);

    // Without an answer the item must not stay in yst_finishing; it stops with an error that the
    // user can read.
    dialog->close(); // gives up
    EXPECT_TRUE(wait_for([&] { return item.state() == yst_postprocess_stopped; }));
    EXPECT_EQ(item.error(), u"File error occured while post-processing/finishing the download."_s);
}

TEST_F(DownloadQuestions, AQuestionGoesWithItsDownload)
{
    Tvideo_downloader &item = add_item(yst_download_success);
    ask_for_place(item);
    const QPointer dialog(window<TFrmTargetFileChoice>());
    // The question refers to this item, so it must not outlive it and take a click for a download
    // that is gone.
    item.delete_item(false, false);
    EXPECT_TRUE(wait_for([&] { return !dialog; }));
}

TEST_F(DownloadQuestions, AFinishedDownloadStartsAgainOnlyForYes)
{
    const struct {
        QString choice;
        bool starts;
        QString name;
    } cases[] = {
        {u"Yes, proceed with a new name"_s, true, u"clip(1)"_s},
        {u"Yes, ask me when completed"_s, true, u"clip"_s},
        {u"No, don't re-start download"_s, false, u"clip"_s},
        {u"close"_s, false, u"clip"_s},
    };
    for (const auto &[choice, starts, name] : cases) {
        Tvideo_downloader &item = add_item(yst_done);
        // False means that the download has not been started, because the user is asked first.
        EXPECT_FALSE(item.start_download());
        const QPointer dialog(window<TFrmRedownload>());
        // "close" is no label of a button; it stands for closing the window, which has to count as
        // a no.
        if (choice == "close"_L1)
            dialog->close();
        else
            click(*dialog, choice);
        ASSERT_TRUE(wait_for([&] { return !dialog; }));
        EXPECT_EQ(item.state() != yst_done, starts) << choice.toStdString();
        EXPECT_EQ(item.title(), name) << choice.toStdString();
    }
}

TEST_F(DownloadQuestions, AFileThatTheUserDeletedIsMadeAgainWithoutAQuestion)
{
    Tvideo_downloader &item = add_item(yst_done);
    QFile::remove(target_);
    item.set_autostart(true);
    // The new content can only come from the file in the working folder. No question is due, since
    // there is no file left that could be lost.
    EXPECT_TRUE(wait_for([&] { return read(target_) == new_file; }));
    EXPECT_FALSE(questions_.is_active());
}

TEST_F(DownloadQuestions, NobodyWaitsForADiskThatSleeps)
{
    Tvideo_downloader &item = add_item(yst_done);
    QThreadPool &workers = *QThreadPool::globalInstance();
    const int usual_count = workers.maxThreadCount();
    // With a single thread, and that one held up, any file work given to this pool queues behind
    // the semaphore, as it would behind a disk that is slow to wake.
    workers.setMaxThreadCount(1);
    QSemaphore wakes_up;
    workers.start([&] { wakes_up.acquire(); });
    item.set_final_name(u"first"_s);
    item.set_final_name(u"second"_s);
    // These calls have to return although nobody can know yet whether the file is there. Waiting
    // for the pool here would hang the test, since the thread is released further down.
    for (int click = 0; click < 2; ++click)
        item.start_download();
    // The title changes only after the file has been renamed, and neither renaming has had its
    // turn.
    EXPECT_EQ(item.title(), u"clip"_s);

    wakes_up.release();
    EXPECT_TRUE(window<TFrmRedownload>()) << "the file is there, under its new name";
    EXPECT_EQ(read(folder_.filePath(u"target/second.mkv"_s)), old_file);
    EXPECT_EQ(item.title(), u"second"_s);
    // The pool is shared by the whole process, so later tests would otherwise be left with one
    // thread.
    workers.setMaxThreadCount(usual_count);
}

TEST_F(DownloadQuestions, AFinishedDownloadIsRenamedWithItsFile)
{
    Tvideo_downloader &item = add_item(yst_done);
    const auto rename = [&](const QString &name) {
        // An empty optional means that no result has come yet, which has to differ from the result
        // 0 for success.
        std::optional<int> error;
        item.set_final_name(name, [&](int result) { error = result; });
        EXPECT_TRUE(wait_for([&] { return error.has_value(); }));
        return error;
    };
    EXPECT_EQ(rename(u"new: name"_s), 0);
    // The path is asked of the item and not built from the title, because the colon need not
    // appear in the file's name.
    const QString path = item.final_path();
    EXPECT_EQ(read(path), old_file);
    EXPECT_FALSE(QFile::exists(target_));

    write(u"target/taken.mkv"_s, new_file);
    // Renaming looks for no free name such as taken(1). It reports EEXIST, and the title, path,
    // content and state stay as they were.
    EXPECT_EQ(rename(u"taken"_s), EEXIST);
    EXPECT_EQ(item.title(), "new: name"_L1);
    EXPECT_EQ(item.final_path(), path);
    EXPECT_EQ(read(path), old_file);
    EXPECT_EQ(item.state(), yst_done);

    ASSERT_TRUE(QFile::remove(path));
    EXPECT_EQ(rename(u"watched"_s), 0) << "a file that the user has deleted is no obstacle";
}

TEST_F(DownloadQuestions, ADiskThatWillNeverTakeTheFileIsNotOfferedAgain)
{
    Tvideo_downloader &item = add_item(yst_download_success);
    // The button is known by its accessible name, which does not depend on the text it shows.
    const auto retries = [](const QPushButton &choice) { return choice.accessibleName() == "Retry"_L1; };
    // A file too large or a name too long fails again at the same target, so trying once more is
    // no use, while EIO may pass.
    for (const auto &[error, is_offered] : {std::pair{EFBIG, false}, {ENAMETOOLONG, false}, {EIO, true}}) {
        const TFrmTargetFileChoice question(
            item, {.source = source_, .target = target_, .error_code = error, .free_path = target_}, nullptr);
        EXPECT_EQ(child<QPushButton>(question, retries) != nullptr, is_offered) << error;
    }
}

TEST(PlacementProblem, TellsWhatToDo)
{
    const struct {
        int error;
        QString text;
    } cases[] = {
        {ENODEV, u"no longer present"_s},  {ENOSPC, u"not enough space"_s}, {EDQUOT, u"not enough space"_s},
        {ETXTBSY, u"another software"_s},  {EACCES, u"may not write"_s},    {EROFS, u"only be read"_s},
        {ENOENT, u"no longer present"_s},  {EIO, u"has failed"_s},          {EFBIG, u"too large"_s},
        {ENAMETOOLONG, u"another name"_s},
    };
    for (const auto &[error, text] : cases) {
        const QString problem = placement_problem(error, u"/a/clip.mkv"_s);
        EXPECT_TRUE(problem.contains(text) && problem.contains(u"\"/a/clip.mkv\""_s))
            << problem.toStdString();
    }
}

} // namespace

/*
 * Checks that a row of the download list keeps to its own file when another row or the user has a
 * file under the name it would use. Pages titled News give the first row News.mp4 and the second
 * News(1).mp4; the tests then delete, rename or rewrite these files behind the engine's back and
 * compare final_path(), left() and the bytes on disk. For a restart, next_repo() loads what the
 * first repo has stored into a second one. Tests that loop delete their rows and the target folder
 * after each round, since the expected names hold only in an empty folder.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

namespace {

// A show's episodes have one title. The first was watched and deleted, and its name goes to the second.
class OwnFiles : public SiteTest {
protected:
    Tvideo_downloader &arrived(const QString &page, const QString &file)
    {
        serve(page, {{u"title"_s, u"News"_s}, {u"formats"_s, formats({file})}});
        Tvideo_downloader &item = analysed(page);
        item.set_autostart(true);
        EXPECT_TRUE(reaches(item, yst_done));
        return item;
    }

    static bool is_away(const Tvideo_downloader &item) { return item.left() == Left::away; }

    // As after an end of the program.
    std::unique_ptr<TDownloadRepo> next_repo()
    {
        const auto same = [](const QString &text) { return text; };
        auto next = std::make_unique<TDownloadRepo>(engines(), same, same);
        next->surroundings().storage.working_folder = repo.surroundings().storage.working_folder;
        next->surroundings().storage.target_folder = repo.surroundings().storage.target_folder;
        next->surroundings().ask_target = repo.surroundings().ask_target;
        bool is_loaded = false;
        QObject::connect(next.get(), &TDownloadRepo::OnCachedEnd, [&] { is_loaded = true; });
        QCoreApplication::processEvents(); // what was removed goes now
        // Work that the first repo has under way ends before the second reads the same folder.
        repo.surroundings().document_worker.waitForDone();
        EXPECT_TRUE(next->load_cache());
        EXPECT_TRUE(eventually([&] { return is_loaded; }));
        return next;
    }

    const QString first_name = target(u"News.mp4"_s);
    const QString second_name = target(u"News(1).mp4"_s);
};

// Neither row is started, so News(1).mp4 exists as a plan of the second row alone. With the user's
// file at News.mp4, a search that looked just at the disk would give the first row News(1).mp4;
// News(2).mp4 shows that the planned names count too.
TEST_F(OwnFiles, ANewNameIsNotThatOfAnotherRowWhoseFileIsStillToCome)
{
    for (const QString &page : {u"Monday"_s, u"Tuesday"_s})
        serve(page, {{u"title"_s, u"News"_s}, {u"formats"_s, formats({u"clip.mp4"_s})}});
    Tvideo_downloader &first = analysed(u"Monday"_s);
    ASSERT_EQ(analysed(u"Tuesday"_s).final_path(), second_name);
    ASSERT_TRUE(TFile::WriteBytes(first_name, "the user's own"));
    bool has_name = false;
    first.suggest_new_name([&] { has_name = true; });
    ASSERT_TRUE(eventually([&] { return has_name; }));
    EXPECT_EQ(first.final_path(), target(u"News(2).mp4"_s));
}

// The second row's file takes the name of the first row's deleted one. The first row has to be
// away although a file stands at its old path, and when fetched again it must come under another
// name and leave that file as it is.
TEST_F(OwnFiles, AreThoseOfTheirRowsWhateverTheirNames)
{
    // Renamed through the row, on the disk while the program runs, or on the disk before the list
    // is loaded anew.
    enum class Way { row, file_manager, closed_program };
    const QString small = u"small.mp4"_s;
    // In the first round both rows hold the same bytes, so the content can't tell whose file it
    // is.
    for (const auto &[way, film] : {std::pair(Way::row, u"clip.mp4"_s),
                                    {Way::row, small},
                                    {Way::file_manager, small},
                                    {Way::closed_program, small}}) {
        const int trial = int(way);
        // Ids are kept instead of references, because the closed_program round looks the rows up
        // in another repo.
        const QString first_id = arrived(u"Monday"_s, u"clip.mp4"_s).download_id();
        const QString second_id = arrived(u"Tuesday"_s, film).download_id();
        ASSERT_TRUE(is_same(second_name, film)) << trial;
        ASSERT_TRUE(QFile::remove(first_name));
        if (way == Way::row)
            repo.find_id(second_id)->set_final_name(u"News"_s);
        else
            ASSERT_TRUE(QFile::rename(second_name, first_name));

        const auto next = way == Way::closed_program ? next_repo() : nullptr;
        TDownloadRepo &list = next ? *next : repo;
        Tvideo_downloader &first = *list.find_id(first_id);
        Tvideo_downloader &second = *list.find_id(second_id);
        if (way == Way::file_manager)
            first.set_final_name(u"Mine"_s); // which renames no file of the other's
        // The file is at News.mp4 already while the row still has News(1).mp4; giving the row that
        // name has to join the two again.
        if (way != Way::row)
            second.set_final_name(u"News"_s);
        ASSERT_TRUE(eventually([&] {
            return is_away(first) && second.final_path() == first_name && second.left() == Left::nothing;
        })) << trial;
        EXPECT_TRUE(is_same(first_name, film)) << trial;

        first.set_autostart(true);
        ASSERT_TRUE(eventually([&] { return first.state() == yst_done && !is_away(first); })) << trial;
        EXPECT_TRUE(is_same(first.final_path(), u"clip.mp4"_s)) << trial;
        EXPECT_TRUE(is_same(first_name, film)) << trial;
        EXPECT_EQ(all_in(target()).size(), 2) << trial;
        for (const QString &id : {first_id, second_id})
            repo.find_id(id)->delete_item(true, false);
        QCoreApplication::processEvents();
        QDir(target()).removeRecursively();
    }
}

TEST_F(OwnFiles, AreThoseOfTheirRowsHoweverTheyAreEditedOrCopiedBack)
{
    Tvideo_downloader &first = arrived(u"Monday"_s, u"clip.mp4"_s);
    Tvideo_downloader &second = arrived(u"Tuesday"_s, u"small.mp4"_s);
    const auto look = [&] {
        for (Tvideo_downloader *item : {&first, &second}) {
            bool has_looked = false;
            item->look_for_file([&] { has_looked = true; });
            ASSERT_TRUE(eventually([&] { return has_looked; }));
            EXPECT_EQ(item->left(), Left::nothing);
        }
        EXPECT_EQ(first.final_path(), first_name);
        EXPECT_EQ(second.final_path(), second_name);
    };
    // Copies the streams into a new container with another title: the bytes differ and the
    // pictures stay.
    run_ffmpeg(target(), u"-i News.mp4 -c copy -metadata title=Monday edited.mp4"_s);
    ASSERT_TRUE(QFile::remove(first_name) && QFile::rename(target(u"edited.mp4"_s), first_name));
    look();
    for (const QString &path : {first_name, second_name}) {
        ASSERT_TRUE(QFile::copy(path, folder.filePath(u"backup"_s)) && QFile::remove(path));
        ASSERT_TRUE(QFile::rename(folder.filePath(u"backup"_s), path));
    }
    look();
}

TEST_F(OwnFiles, AreGivenBackByTheirNames)
{
    Tvideo_downloader &item = arrived(u"Monday"_s, u"small.mp4"_s);
    // Gives the error code that the callback gets, 0 for success. If the callback doesn't come the
    // optional stays empty, which equals no number, so the comparisons fail too.
    const auto rename = [&](const QString &name) {
        std::optional<int> error;
        item.set_final_name(name, [&](int found) { error = found; });
        EXPECT_TRUE(eventually([&] { return error.has_value(); }));
        return error;
    };
    const QString mine = u"Vol. 2: \"Live\" [50%]"_s;
    ASSERT_TRUE(QFile::rename(first_name, target(mine + u".MP4"_s)));
    ASSERT_TRUE(TFile::WriteBytes(target(u"Other.mp4"_s), "the user's own"));
    // Other.mp4 is the user's file, so the name is refused and the row stays without its own.
    EXPECT_EQ(rename(u"Other"_s), EEXIST);
    EXPECT_TRUE(is_away(item));
    // The row finds the file the user has renamed, though its ending is in capitals; the next call
    // then moves it on the disk.
    EXPECT_EQ(rename(mine), 0);
    EXPECT_EQ(item.left(), Left::nothing);
    EXPECT_EQ(rename(u"News"_s), 0);
    EXPECT_TRUE(is_same(item.final_path(), u"small.mp4"_s));
    EXPECT_EQ(all_in(target()).size(), 2);
}

// What has come of it by half stays, whoever has put a file in its place.
TEST_F(OwnFiles, AreFetchedToTheirEndWhenTheyAreWantedAgain)
{
    // With the second row in the list its file at News.mp4 has a known owner and the first row
    // evades it by itself; without that row the engine has to ask.
    for (const bool is_listed : {true, false}) {
        const QString first_id = arrived(u"Monday"_s, u"clip.mp4"_s).download_id();
        Tvideo_downloader &first = *repo.find_id(first_id);
        Tvideo_downloader &second = arrived(u"Tuesday"_s, u"small.mp4"_s);
        const QString second_id = second.download_id();
        ASSERT_TRUE(QFile::remove(first_name));
        // Half an answer on a connection left open makes the download hang with a part file that
        // can be continued.
        server.special["/clip.mp4"] = [&](const HttpRequest &request) {
            const HttpAnswer whole = server.file(request);
            return HttpAnswer{whole.bytes.first(whole.bytes.size() / 2), false};
        };
        first.set_autostart(true);
        const auto part = [&] { return QFileInfo(first.progress().workfile_path + ".part"_L1).size(); };
        ASSERT_TRUE(eventually([&] { return part() > 100'000; }));
        first.set_autostart(false);
        ASSERT_TRUE(reaches(first, yst_download_stopped));
        server.special.remove("/clip.mp4");
        // From here on the requests are those of the second run, whose last one must carry a
        // range.
        server.requests.clear();
        if (!is_listed)
            second.delete_item(true, false);
        ASSERT_TRUE(QFile::rename(second_name, first_name));

        const auto next = next_repo();
        Tvideo_downloader &again = *next->find_id(first_id);
        bool has_looked = false;
        again.look_for_file([&] { has_looked = true; });
        ASSERT_TRUE(eventually([&] { return has_looked; }));
        EXPECT_EQ(again.state(), yst_info_avail);
        again.set_autostart(true);
        ASSERT_TRUE(eventually([&] { return again.state() == yst_done || problem; })) << story(again);
        EXPECT_EQ(problem.has_value(), !is_listed) << "nobody knows whose file that is";
        if (problem)
            again.deliver_to(second_name);
        ASSERT_TRUE(reaches(again, yst_done));
        EXPECT_TRUE(server.requests.last().headers.contains("range")) << "or it has begun anew";
        EXPECT_TRUE(is_same(again.final_path(), u"clip.mp4"_s));
        EXPECT_TRUE(is_same(first_name, u"small.mp4"_s));
        // The second row is gone already in the unlisted round, so find_id() may give null.
        for (const QString &id : {first_id, second_id})
            if (Tvideo_downloader *item = repo.find_id(id))
                item->delete_item(true, false);
        QCoreApplication::processEvents();
        QDir(target()).removeRecursively();
    }
}

} // namespace

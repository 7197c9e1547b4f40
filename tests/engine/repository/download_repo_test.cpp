#include "core/files/file_content.h"
#include "core/settings/fetchora_settings.h"
#include "engine/item/work_state.h"
#include "engine/model/item_files.h"
#include "engine/repository/repo_settings.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"

#include <QDir>
#include <QSemaphore>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const QByteArray clip = R"({"id": "a", "title": "Clip", "ext": "mp4"})"; // a page
const TextCipher plain = [](const QString &text) { return text; };

class Repo : public testing::Test {
protected:
    Repo()
    {
        storage.working_folder = folder.path();
        storage.target_folder = folder.filePath(u"target"_s);
    }

    TDownloadRepo::Added add(const QString &address) { return repo.create_downloader({.url = address}); }
    Tvideo_downloader &analysed(const QString &address, const QByteArray &page = clip)
    {
        EXPECT_TRUE(storage.take_document(*storage.open({.url = address}), page));
        return *add(address).item;
    }

    QTemporaryDir folder;
    Engines engines; // not looked for, so nothing runs
    TDownloadRepo repo{engines, plain, plain};
    ItemStorage &storage = repo.surroundings().storage;
};

TEST_F(Repo, AnAddressIsInTheListOnce)
{
    const auto first = add(u"http://a/1"_s);
    EXPECT_TRUE(first.is_new);
    EXPECT_FALSE(add(u"http://a/1"_s).is_new);
    EXPECT_EQ(add(u"http://a/1"_s).item, first.item);

    // One that is still being prepared leaves the files of the other alone.
    auto prepared = repo.create_unreferenced_downloader(u"http://a/2"_s);
    prepared->set_target_folder(u"/videos"_s);
    prepared->set_target_container(tgc_mp4);
    EXPECT_TRUE(prepared->update_url(u"http://a/1"_s));
    EXPECT_EQ(prepared->target_folder(), u"/videos/"_s);
    EXPECT_EQ(prepared->target_container(), tgc_mp4);
    EXPECT_EQ(repo.unreferenced_add(std::move(prepared)).item, first.item);
    EXPECT_NE(storage.load(first.item->download_id())->progress.final_folder, u"/videos/"_s);
}

TEST_F(Repo, AnAddressThatFindsNoRoomIsSavedOnceThereIsSome)
{
    storage.working_folder = folder.filePath(u"work"_s);
    ASSERT_TRUE(TFile::WriteBytes(storage.working_folder, "in the way"));
    const Tvideo_downloader &item = *add(u"http://a/1"_s).item;
    EXPECT_TRUE(item.is_unsaved());

    ASSERT_TRUE(QFile::remove(storage.working_folder) && QDir().mkpath(storage.working_folder));
    EXPECT_TRUE(wait_for([&] { return !item.is_unsaved(); }));
    EXPECT_TRUE(storage.is_saved(item.download_id()));
}

TEST_F(Repo, ADownloadThatIsRemovedAndAddedAgainAtOnceIsANewOne)
{
    const TFullRequest request{.url = u"http://a/1"_s};
    const auto add_again = [&] { return repo.create_downloader(request).item; };
    Tvideo_downloader *item = add_again();
    const QString file = folder.filePath(item->download_id() + ".mp4.part"_L1);
    ASSERT_TRUE(TFile::WriteBytes(file, "old"));
    repo.surroundings().document_worker.start([] { QThread::msleep(100); });
    for (int removal = 0; removal < 2; ++removal) { // the second time its files are being deleted
        item->set_target_container(tgc_mp3);
        item->delete_item(true, true);
        QCoreApplication::processEvents();
        item = add_again();
        EXPECT_EQ(item->target_container(), tgc_remux);
        EXPECT_FALSE(item->update_headers(u"Accept: */*"_s)) << "it would take the old files along";
        EXPECT_FALSE(item->set_working_folder(folder.filePath(u"other"_s)));
    }

    ASSERT_TRUE(wait_for([&] { return !repo.surroundings().trash.holds(item->download_id()); }));
    EXPECT_FALSE(QFile::exists(file));
    EXPECT_TRUE(storage.is_saved(item->download_id()));
}

TEST_F(Repo, ARecordingIsLeftAloneWhenItsAddressIsPreparedAgain)
{
    const TFullRequest request{.url = u"http://a/live"_s};
    Tvideo_downloader &item = analysed(
        request.url,
        R"({"id": "a", "ext": "mp4", "is_live": true, "formats": [{"format_id": "1", "ext": "mp4"}]})");
    const ItemRecordPtr running = storage.open(request);
    note_download_begun(running->progress);
    ASSERT_TRUE(running->progress.work_files.is_recording() && storage.save_progress(*running));
    ASSERT_TRUE(TFile::WriteBytes(running->progress.workfile_path, QByteArray(5000, 'x')));

    auto again = repo.create_unreferenced_downloader(request.url);
    EXPECT_FALSE(again->has_recording()) << "it would deliver what the other is writing";
    auto edited = repo.create_unreferenced_downloader(u"http://a/other"_s);
    EXPECT_TRUE(edited->update_url(request.url));
    EXPECT_FALSE(edited->has_recording());
    EXPECT_EQ(repo.unreferenced_add(std::move(again)).item, &item);
    EXPECT_TRUE(QFile::exists(running->progress.workfile_path));
}

TEST_F(Repo, ATitleThatRecordsIsLeftAloneWhenItsPlaylistIsReadAgain)
{
    const QByteArray page = R"({"id": "a", "_type": "playlist", "entries": [
        {"id": "x", "ext": "mp4", "is_live": true, "formats": [{"format_id": "1", "ext": "mp4"}]}]})";
    const ItemRecordPtr playlist = storage.open({.url = u"http://a/list"_s});
    const ItemRecordPtr title = storage.take_document(*playlist, page)->titles.first();
    note_download_begun(title->progress);
    ASSERT_TRUE(storage.save_progress(*title));
    const QString growing = folder.filePath(title->id + ".mp4.part"_L1);
    ASSERT_TRUE(TFile::WriteBytes(growing, QByteArray(5000, 'x')));

    storage.take_document(*playlist, page, {*title->entry});
    EXPECT_TRUE(QFile::exists(growing));
    storage.take_document(*playlist, page);
    EXPECT_FALSE(QFile::exists(growing)) << "what nobody uses was cut off, and is taken as it is";
}

TEST_F(Repo, TitlesLeaveTheirPlaylistOrGiveTheirPlaceToAnother)
{
    auto &playlist = analysed(u"http://a/list"_s, R"({"id": "a", "_type": "playlist", "entries": [
        {"_type": "url", "id": "x", "url": "http://a/x"}, {"_type": "url", "id": "y", "url": "http://a/y"},
        {"_type": "url", "id": "z", "url": "http://a/z"}]})");
    const QList<Tvideo_downloader *> titles = playlist.list_children();

    const auto pulled = titles[1]->pull_me_from_owner(repo.create_unreferenced_downloader(u"http://b/y"_s));
    ASSERT_EQ(pulled.get(), titles[1]);
    EXPECT_FALSE(pulled->is_owned() || pulled->pull_me_from_owner() ||
                 playlist.delete_children(*pulled, true));
    EXPECT_EQ(playlist.list_children()[1]->url(), u"http://b/y"_s);
    EXPECT_EQ(playlist.list_children()[1]->owner(), &playlist);

    EXPECT_TRUE(playlist.delete_children(*titles[0], true));
    EXPECT_TRUE(wait_for([&] { return storage.load(playlist.download_id())->titles.size() == 2; }));
    for (Tvideo_downloader *title : playlist.list_children())
        EXPECT_TRUE(playlist.delete_children(*title, false));
    EXPECT_EQ(repo.getlist(true), QList{&playlist});
    EXPECT_EQ(storage.load(playlist.download_id())->titles.size(), 2);
}

TEST_F(Repo, WithoutEnginesADownloadSaysSo)
{
    Tvideo_downloader &item = *add(u"http://a/1"_s).item;
    EXPECT_FALSE(item.start_get_infos());
    EXPECT_EQ(item.state(), yst_engine_error);
    EXPECT_FALSE(item.error().isEmpty());
    EXPECT_TRUE(item.reset_error_state(false));
    EXPECT_EQ(item.state(), yst_ready);
}

TEST_F(Repo, ARestoredDownloadIsAnalysedAndLogsInAGroupOfItsOwn)
{
    const QString id = add(u"http://me:s3cret@a/1"_s).item->download_id();
    TDownloadRepo next(engines, plain, plain);
    next.surroundings().storage = storage;
    ASSERT_TRUE(next.load_cache());
    ASSERT_TRUE(wait_for([&] { return next.find_id(id); }));
    const Tvideo_downloader &item = *next.find_id(id);
    EXPECT_EQ(item.state(), yst_engine_error) << "it has tried";
    EXPECT_NE(item.log().log_group(), program_log().log_group());
    const QString log = item.log().log_generate_report(false);
    EXPECT_TRUE(log.contains("http://a/1"_L1) && log.contains("Disk hash "_L1 + id) &&
                log.contains("no yt-dlp"_L1))
        << qPrintable(log);
    EXPECT_FALSE(log.contains("s3cret"_L1));
}

TEST_F(Repo, ADownloadLeavesItsWorkingFolderOnlyWithoutMedia)
{
    Tvideo_downloader &item = analysed(u"http://a/clip"_s);
    ASSERT_TRUE(QFile(item.progress().workfile_path + ".part"_L1).open(QIODevice::WriteOnly));
    const QTemporaryDir other;
    EXPECT_FALSE(item.set_working_folder(other.path()));
    EXPECT_TRUE(item.cleanup_workfiles());
    EXPECT_FALSE(item.cleanup_workfiles());

    EXPECT_TRUE(item.set_working_folder(u' ' + other.path() + u'/'));
    EXPECT_EQ(item.working_folder(), other.path());
    EXPECT_EQ(ItemStorage{.working_folder = other.path()}.load(item.download_id())->state, yst_info_avail);
    EXPECT_TRUE(wait_for([&] { return storage.stored_ids().isEmpty(); }));
}

TEST_F(Repo, ADownloadAnswersFromWhatItsPageSaid)
{
    const QByteArray page = R"({"id": "a", "extractor_key": "Site",
        "formats": [{"format_id": "low", "ext": "mp4"}, {"format_id": "high", "ext": "mp4"}]})";
    EXPECT_EQ(add(u"http://a/new"_s).item->metainfo_path(), QString());
    Tvideo_downloader &item = analysed(u"http://a/1"_s, page);
    EXPECT_TRUE(QFile::exists(item.metainfo_path()));
    EXPECT_EQ(item.formats().value(item.find_format(u"high"_s)).format_id, u"high"_s);
    EXPECT_EQ(item.find_format(u"other"_s), -1);
    EXPECT_FALSE(item.raw_log_entry(0) || item.raw_log_entry(-1) || repo.have_duplicate_id(item));
    EXPECT_EQ(repo.have_duplicate_id(analysed(u"http://a/2"_s, page)), &item);

    item.set_conversion(&TConvertBloc::audio_quality, 1000);
    EXPECT_EQ(storage.load(item.download_id())->progress.conversion.audio_quality, 640);
}

TEST_F(Repo, AStrangersFileIsNoDownloadUnderWhateverName)
{
    Tvideo_downloader &item = analysed(u"http://a/1"_s);
    const QString taken = folder.filePath(u"target/Holiday.mp4"_s);
    ASSERT_TRUE(QDir(folder.path()).mkdir(u"target"_s) && TFile::WriteBytes(taken, "not ours"));
    item.set_final_name(u"Holiday"_s);
    EXPECT_EQ(item.final_path(), taken);
    EXPECT_EQ(item.state(), yst_info_avail);
    EXPECT_FALSE(item.has_arrived());
}

TEST_F(Repo, OtherHeadersKeepTheFiles)
{
    Tvideo_downloader &item = *add(u"http://a/1"_s).item;
    const QString old_id = item.download_id();
    QFile(folder.filePath(old_id + ".mp4.part"_L1)).open(QIODevice::WriteOnly);
    EXPECT_TRUE(item.update_headers(u"Accept: */*"_s));
    EXPECT_NE(item.download_id(), old_id);
    EXPECT_EQ(repo.find_id(item.download_id()), &item);
    EXPECT_TRUE(QFile::exists(folder.filePath(item.download_id() + ".mp4.part"_L1)));
    EXPECT_TRUE(QDir(folder.path()).entryList({old_id + u'*'}).isEmpty());
    EXPECT_FALSE(add(u"http://a/1"_s).item->update_headers(u"Accept: */*"_s)) << "those are the first one's";
}

TEST_F(Repo, ARemovedItemTakesItsOwnFilesOnly)
{
    Tvideo_downloader &first = *add(u"http://a/1"_s).item;
    const QString other_id = add(u"http://a/2"_s).item->download_id();
    QFile(folder.filePath(first.download_id() + "_postprocess.mp4"_L1)).open(QIODevice::WriteOnly);
    QFile(folder.filePath(u"holiday.mp4"_s)).open(QIODevice::WriteOnly);
    add(u"http://[no address"_s).item->delete_item(true, false);
    first.delete_item(true, false);
    EXPECT_EQ(repo.getlist().size(), 1);
    EXPECT_TRUE(wait_for([&] { return QDir(folder.path()).entryList(QDir::Files).size() == 2; }));
    EXPECT_TRUE(QFile::exists(folder.filePath(u"holiday.mp4"_s)));
    EXPECT_TRUE(QFile::exists(folder.filePath(other_id + ".progress"_L1)));
}

TEST_F(Repo, AnotherAddressTakesThePlaceOfAPlaylist)
{
    Tvideo_downloader &item = analysed(u"http://a/list"_s, R"({"id": "a", "_type": "playlist", "entries": [
        {"_type": "url", "id": "x", "url": "http://a/x"}, {"_type": "url", "id": "y", "url": "http://a/y"}]})");
    ASSERT_EQ(item.list_children().size(), 2);
    item.list_children().last()->set_user_wanted(true);
    EXPECT_FALSE(item.start_get_infos(true));
    ASSERT_EQ(item.state(), yst_engine_error);
    EXPECT_TRUE(item.update_url(u"http://a/1"_s));
    EXPECT_TRUE(item.list_children().isEmpty());
    EXPECT_EQ(repo.find_id(item.download_id()), &item);
}

TEST_F(Repo, ATitleWithOtherHeadersStaysInItsPlaylist)
{
    auto &playlist = analysed(u"http://a/list"_s, R"({"id": "a", "_type": "playlist", "entries": [
        {"_type": "url", "id": "x", "url": "http://a/x"}]})");
    ASSERT_TRUE(playlist.list_children().first()->update_headers(u"Accept: */*"_s));
    EXPECT_EQ(storage.load(playlist.download_id())->titles.first()->progress.request.headers,
              u"Accept: */*"_s);
}

TEST_F(Repo, AListOfTitlesIsStoredAsItWasLast)
{
    // The document of an address with a login is enciphered, which takes its time at first.
    std::atomic_int writes = 0;
    const TFullRequest request{.url = u"rtsp://me:secret@a/list"_s};
    const ItemRecordPtr playlist = storage.open(request);
    ASSERT_TRUE(storage.save_progress(*playlist));
    ASSERT_TRUE(storage.take_document(*playlist, R"({"id": "a", "_type": "playlist", "entries": [
        {"_type": "url", "id": "x", "url": "http://a/x"}, {"_type": "url", "id": "y", "url": "http://a/y"},
        {"_type": "url", "id": "z", "url": "http://a/z"}]})"));
    storage.encrypt = [&](const QString &text) {
        if (QThread::currentThread() != qApp->thread() && writes++ == 0)
            QThread::msleep(200);
        return text;
    };
    Tvideo_downloader &item = *repo.create_downloader(request).item;
    for (const int count : {1, 2}) {
        item.list_children().first()->delete_item(true, false);
        ASSERT_TRUE(wait_for([&] { return writes == count; }));
    }
    repo.surroundings().document_worker.waitForDone();
    EXPECT_EQ(storage.load(item.download_id())->titles.size(), 1);
}

TEST_F(Repo, ADownloadThatIsAddedAgainOutlivesItsRemoval)
{
    QSemaphore is_added;
    QThreadPool &worker = repo.surroundings().document_worker;
    worker.start([&] { is_added.acquire(); });
    const TFullRequest request{.url = u"http://a/clip"_s};
    repo.create_downloader(request).item->delete_item(true, false);
    QCoreApplication::processEvents();
    repo.create_downloader(request);
    is_added.release();
    worker.waitForDone();
    EXPECT_TRUE(wait_for([&] { return storage.stored_ids().size() == 1; }));
}

TEST_F(Repo, WhoeverAsksForTheTvProvidersGetsAnAnswer)
{
    int answers = 0;
    for (int asked = 0; asked < 2; ++asked)
        repo.list_mso({}, [&](const QList<TMSO> &) { ++answers; });
    EXPECT_TRUE(wait_for([&] { return answers == 2; }));
}

TEST_F(Repo, AnUnfinishedItemTakesNoFinalFileAlong)
{
    Tvideo_downloader &item = analysed(u"http://a/clip"_s);
    ASSERT_EQ(item.state(), yst_info_avail);
    const QString path = item.final_path();
    ASSERT_TRUE(QDir().mkpath(item.target_folder()));
    ASSERT_TRUE(QFile(path).open(QIODevice::WriteOnly));
    item.delete_item(true, true);
    EXPECT_TRUE(QFile::exists(path));
}

TEST_F(Repo, TheListComesBackInItsOrder)
{
    QStringList addresses;
    for (int index = 0; index < 30; ++index) {
        addresses += u"http://a/%1"_s.arg(index);
        const QString file = folder.filePath(add(addresses.last()).item->download_id() + ".progress"_L1);
        QFile stored(file);
        ASSERT_TRUE(stored.open(QIODevice::ReadWrite));
        stored.setFileTime(QDateTime::fromSecsSinceEpoch(1000 + index), QFile::FileModificationTime);
    }
    TDownloadRepo next(engines, plain, plain);
    next.surroundings().storage = storage;
    int loaded = 0;
    QObject::connect(&next, &TDownloadRepo::OnCachedEnd, [&](int count) { loaded = count; });
    ASSERT_TRUE(next.load_cache());
    ASSERT_TRUE(wait_for([&] { return loaded == 30; }));
    QStringList found;
    for (const Tvideo_downloader *item : next.getlist())
        found += item->url();
    EXPECT_EQ(found, addresses);

    EXPECT_EQ(next.cleanup_download_list(false), 0);
    EXPECT_EQ(next.cleanup_download_list(true), 30);
    EXPECT_TRUE(wait_for([&] { return next.getlist().isEmpty() && QDir(folder.path()).isEmpty(); }));
}

TEST_F(Repo, TheListOutlivesAnotherWorkingFolder)
{
    const QStringList folders{folder.filePath(u"first"_s), folder.filePath(u"second"_s)};
    TAppSettings settings(fetchora_settings(), folder.filePath(u"settings.json"_s), {});
    settings.commit_value(setting::working_folder, folder.path()); // the usual one may be in use
    follow_settings(settings, repo);
    QStringList ids;
    for (const QString &path : folders) {
        ASSERT_TRUE(QDir().mkpath(path));
        settings.commit_value(setting::working_folder, path);
        ids += add(u"http://a/"_s + path).item->download_id();
    }

    TDownloadRepo next(engines, plain, plain);
    follow_settings(settings, next);
    ASSERT_TRUE(next.load_cache());
    ASSERT_TRUE(wait_for([&] { return next.getlist().size() == 2; }));
    EXPECT_EQ(next.getlist().first()->download_id(), ids.first());
    next.getlist().first()->delete_item(true, false);
    EXPECT_TRUE(wait_for([&] { return QDir(folders.first()).isEmpty(); }));
    EXPECT_FALSE(QDir(folders.last()).isEmpty());
}

TEST_F(Repo, WhatHasArrivedStaysDoneAndTellsWhetherItsFileIsThere)
{
    const TFullRequest request{.url = u"http://a/clip"_s};
    ASSERT_TRUE(storage.take_document(*storage.open(request), clip));
    const ItemRecordPtr done = storage.open(request);
    note_final_file(done->progress);
    ASSERT_TRUE(storage.save_progress(*done));
    ASSERT_EQ(storage.load(done->id)->state, yst_done) << "without a look at a disk that may sleep";

    TDownloadRepo next(engines, plain, plain);
    next.surroundings().storage = storage;
    ASSERT_TRUE(next.load_cache());
    ASSERT_TRUE(wait_for([&] { return next.find_id(done->id); }));
    Tvideo_downloader &item = *next.find_id(done->id);
    EXPECT_TRUE(wait_for([&] { return item.left() == Left::away; }));
    EXPECT_EQ(item.state(), yst_done);

    ASSERT_TRUE(QDir().mkpath(storage.target_folder) && TFile::WriteBytes(item.final_path(), "film"));
    item.look_for_file(); // as its drive is back
    EXPECT_TRUE(wait_for([&] { return item.left() == Left::nothing; }));
}

// Whatever was done to them while the program was closed.
TEST_F(Repo, EachDownloadKnowsItsFile)
{
    const QString place = folder.filePath(u"target/News.mp4"_s);
    const QString other_place = folder.filePath(u"target/News(1).mp4"_s);
    const QString aside = folder.filePath(u"aside"_s);
    const auto deliver = [&](const QString &address, const QByteArray &film, const QString &path) {
        ASSERT_TRUE(storage.take_document(*storage.open({.url = address}), clip));
        ASSERT_TRUE(TFile::WriteBytes(path, film));
        const ItemRecordPtr record = storage.open({.url = address});
        note_delivery(record->progress, look_at({.path = path}));
        ASSERT_TRUE(storage.save_progress(*record));
    };
    const auto rename = [&] { return QFile::remove(place) && QFile::rename(other_place, place); };
    const auto swap = [&] {
        return QFile::rename(place, aside) && QFile::rename(other_place, place) &&
               QFile::rename(aside, other_place);
    };
    const auto copy = [&] { return QFile::remove(place) && QFile::copy(other_place, place); };
    const auto edit = [&] { return TFile::WriteBytes(place, "first, edited"); };
    const auto restore = [&] { // so quickly that both have one time
        return std::ranges::all_of(QStringList{place, other_place}, [&](const QString &path) {
            QFile file(path);
            return QFile::rename(path, aside) && QFile::copy(aside, path) && QFile::remove(aside) &&
                   file.open(QIODevice::ReadWrite) &&
                   file.setFileTime(QDateTime::fromSecsSinceEpoch(2'000'000'000),
                                    QFile::FileModificationTime);
        });
    };
    const struct {
        const char *what;
        QByteArray second_film;
        std::function<bool()> change;
        Left first_left = Left::nothing;
        Left second_left = Left::nothing;
    } cases[] = {
        {"renamed to the name of a deleted one", "second", rename, Left::away, Left::away},
        {"of the same length", "other", rename, Left::away, Left::away},
        {"swapped", "other", swap, Left::away, Left::away},
        {"copied to the name of a deleted one", "second", copy, Left::away},
        {"edited", "second", edit},
        {"restored", "other", restore},
        {"restored, of one film", "first", restore},
    };
    for (const auto &[what, second_film, change, first_left, second_left] : cases) {
        deliver(u"http://a/1"_s, "first", place);
        deliver(u"http://a/2"_s, second_film, other_place);
        ASSERT_TRUE(change()) << what;
        TDownloadRepo next(engines, plain, plain);
        next.surroundings().storage = storage;
        bool is_loaded = false;
        QObject::connect(&next, &TDownloadRepo::OnCachedEnd, [&] { is_loaded = true; });
        ASSERT_TRUE(next.load_cache());
        ASSERT_TRUE(wait_for([&] { return is_loaded; }));
        Tvideo_downloader &first = *next.getlist().first();
        Tvideo_downloader &second = *next.getlist().last();
        for (Tvideo_downloader *item : {&first, &second, &first}) {
            bool has_looked = false;
            item->look_for_file([&] { has_looked = true; });
            ASSERT_TRUE(wait_for([&] { return has_looked; }));
        }
        EXPECT_EQ(first.final_path(), place) << what;
        EXPECT_EQ(second.final_path(), other_place) << what;
        EXPECT_EQ(first.left(), first_left) << what;
        EXPECT_EQ(second.left(), second_left) << what;
        next.cleanup_download_list(true);
        ASSERT_TRUE(wait_for([&] { return next.getlist().isEmpty(); }));
        next.surroundings().document_worker.waitForDone();
        QFile::remove(place);
        QFile::remove(other_place);
    }
}

TEST(Drives, ThatComeByThemselvesAreLeftToSleep)
{
    const QByteArray mounts = "22 1 259:2 / / rw shared:1 - ext4 /dev/root rw\n"
                              "90 22 8:17 / /media/my\\040stick rw shared:2 - vfat /dev/sdb1 rw\n"
                              "91 22 0:50 / /mnt/nas rw shared:3 - autofs systemd-1 rw\n"
                              "92 91 0:51 / /mnt/nas rw shared:4 - nfs4 nas:/films rw\n"
                              "93 22 0:52 / /mnt/nas2 rw shared:5 - nfs4 nas:/music rw\n";
    EXPECT_EQ(mounted_folders(mounts), (QSet{u"/"_s, u"/media/my stick"_s, u"/mnt/nas2"_s}));
}

TEST(Drives, AreFoundBehindLinksAlsoWhileTheyAreAway)
{
    const QTemporaryDir home;
    const QString drive = home.filePath(u"stick"_s);
    ASSERT_TRUE(QFile::link(drive + "/films"_L1, home.filePath(u"Videos"_s)));
    ASSERT_TRUE(QFile::link(home.filePath(u"circle"_s), home.filePath(u"circle"_s)));
    EXPECT_TRUE(lies_on({drive}, home.filePath(u"Videos/Course"_s)));
    EXPECT_TRUE(lies_on({drive}, drive));
    for (const QString &other : {u"stick2/films"_s, u"circle/films"_s, u"films"_s})
        EXPECT_FALSE(lies_on({drive}, home.filePath(other))) << qPrintable(other);
}

TEST_F(Repo, WhatWasAddedBeforeTheListComesBackIsLeftAlone)
{
    const Tvideo_downloader &item =
        *repo.create_downloader({.url = u"http://a/1"_s, .origin = request_origin_radar}).item;
    int loaded = 0;
    QObject::connect(&repo, &TDownloadRepo::OnCachedEnd, [&](int count) { loaded = count; });
    ASSERT_TRUE(repo.load_cache());
    ASSERT_TRUE(wait_for([&] { return loaded == 1; }));
    EXPECT_TRUE(storage.is_saved(item.download_id()));
}

TEST_F(Repo, WhatWasStoppedBeforeItsPageWasReadStaysSoAfterARestart)
{
    const QString stopped = add(u"http://a/1"_s).item->download_id();
    const QString unread = add(u"http://a/2"_s).item->download_id();
    repo.find_id(stopped)->stop_async();
    TDownloadRepo next(engines, plain, plain);
    next.surroundings().storage = storage;
    ASSERT_TRUE(next.load_cache());
    ASSERT_TRUE(wait_for([&] { return next.getlist().size() == 2; }));
    EXPECT_EQ(next.find_id(stopped)->download_stop_reason(), ydsr_user_stopped);
    EXPECT_NE(next.find_id(unread)->download_stop_reason(), ydsr_user_stopped);
}

TEST_F(Repo, ADownloadThatCanNotBeReadLeavesTheOthersInTheList)
{
    const QString broken = add(u"rtsp://me:s3cret@a/broken"_s).item->download_id();
    const TFullRequest request{.url = u"http://a/clip"_s};
    add(request.url).item->set_target_folder(u"~nobody_here"_s);
    ASSERT_TRUE(storage.take_document(*storage.open(request), clip));

    const TextCipher fails = [](const QString &text) {
        return text.contains(u"s3cret"_s) ? throw std::runtime_error("no key") : text;
    };
    TDownloadRepo next(engines, plain, fails);
    next.surroundings().storage.working_folder = folder.path();
    ASSERT_TRUE(next.load_cache());
    ASSERT_TRUE(wait_for([&] { return !next.getlist().isEmpty(); }));
    EXPECT_EQ(next.getlist().first()->url(), request.url);
    EXPECT_EQ(next.getlist().first()->target_folder(), u"~nobody_here/"_s);
    EXPECT_TRUE(storage.is_saved(broken));
}

TEST_F(Repo, WhatFailsWithACredentialFailsWithoutOne)
{
    EXPECT_EQ(repo.blacklist_urls({u"http://a/1"_s, u"http://a/2"_s, u"http://a/1"_s}, false), 2);
    EXPECT_TRUE(repo.url_is_blacklisted(u"http://a/1"_s, false));
    EXPECT_FALSE(repo.url_is_blacklisted(u"http://a/1"_s, true));
    EXPECT_EQ(repo.blacklist_urls({u"http://a/1"_s}, true), 1);
    EXPECT_TRUE(repo.url_is_blacklisted(u"http://a/1"_s, true));
    EXPECT_FALSE(repo.url_is_blacklisted(u"http://a/3"_s, false));
}

TEST_F(Repo, TheBlacklistForgetsWhatIsOldAndKeepsWhatIsNamedAgain)
{
    const QString token(1 << 16, u'x');
    const auto page = [&](int number) { return u"http://a/%1?"_s.arg(number) + token; };
    const int count = TDownloadRepo::blacklist_characters / token.size() + 1;
    repo.blacklist_urls({u"http://a/init"_s}, true);
    for (int number = 0; number <= count; ++number)
        repo.blacklist_urls({u"http://a/init"_s, page(number)}, false);
    EXPECT_FALSE(repo.url_is_blacklisted(page(0), false));
    EXPECT_TRUE(repo.url_is_blacklisted(page(count), false));
    EXPECT_TRUE(repo.url_is_blacklisted(u"http://a/init"_s, true));
}

} // namespace

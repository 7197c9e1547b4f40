/*
 * Checks what ItemStorage keeps of an item between two starts and what it makes of files that are
 * cut off, altered or not its own. The usual path is open() for a request, take_document() for the
 * page, prepare() to plan the files, save_progress() for the choices, and then load() or a second
 * open() to see what comes back. An item has its page in an ".info" file and its choices in a
 * ".progress" file, both named by its id in the working folder, and many tests write or change
 * these directly. State is judged from them together with the media files found on the disk, so
 * the order of writing and loading matters in each test.
 */
#include "core/crypto/cipher.h"
#include "engine/item/item_storage.h"
#include "engine/item/work_state.h"
#include "engine/model/credential.h"
#include "engine/model/site_secrets.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Working and target folder lie in one temporary directory, which goes with the fixture, so no
// test sees files of another. The target folder is only named here; a test that puts files there
// has to create it first.
class Storage : public testing::Test {
protected:
    Storage()
    {
        storage.working_folder = folder.path();
        storage.target_folder = folder.filePath(u"target"_s);
        // Text passes unchanged, so stored values can be compared as they are. A test of
        // enciphering has to replace both functions, or what one writes could not be read by the
        // other.
        storage.encrypt = storage.decrypt = [](const QString &text) { return text; };
    }

    // What yt-dlp prints of a page.
    PageDocument take(const ItemRecord &record, const QByteArray &members) const
    {
        // The members are a fragment without braces that follows the id and title given here. The
        // call also stores the page, so later calls of load() find what was taken.
        const auto page = storage.take_document(record, R"({"id": "a", "title": "Clip", )" + members + '}');
        EXPECT_TRUE(page);
        // An ASSERT can't be used in a function that returns a value. An empty document lets the
        // test go on after the failure has been noted.
        return page ? *page : PageDocument();
    }

    void write(const QString &name, const QByteArray &text) const { put(folder.filePath(name), text); }
    QByteArray read(const QString &name) const { return content(folder.filePath(name)); }

    QTemporaryDir folder;
    ItemStorage storage;
};

// Without outer braces, so that it can be put into a page through take() as well as into an entry
// of a playlist.
const QByteArray one_format = R"("formats": [{"format_id": "1", "ext": "mp4", "url": "http://a/1"}])";

TEST_F(Storage, AnEpisodeIsAsItsFeedSaysUnlessItsPageKnowsBetter)
{
    const PageDocument feed = take({.id = u"feed"_s}, R"("_type": "playlist", "entries": [
        {"_type": "url", "url": "http://a/1.mp3", "duration": 3600, "thumbnail": "http://a/feed.jpg"}])");
    ASSERT_EQ(feed.titles.size(), 1);
    // The record of an entry carries what the feed said of it; taking the episode's own page with
    // this record is what brings the two together.
    const ItemRecord &episode = *feed.titles.first();
    const auto told = [&](const QByteArray &members) {
        const Tydl_meta_information page = take(episode, members).information;
        return std::pair(page.duration, page.thumbnails.value(0).url);
    };
    // A null is no knowledge: the 3600 seconds of the feed stay. In the next case the page has a
    // number and a picture of its own, and both replace those of the feed.
    EXPECT_EQ(told(R"("duration": null)"), std::pair(3600.0, u"http://a/feed.jpg"_s));
    EXPECT_EQ(told(R"("duration": 3541.5, "thumbnails": [{"url": "http://a/own.jpg"}])"),
              std::pair(3541.5, u"http://a/own.jpg"_s));
}

TEST_F(Storage, AnItemComesBackWithItsChoices)
{
    const TFullRequest request{.url = u"http://a/clip"_s};
    ItemRecord record = *storage.open(request);
    EXPECT_EQ(record.state, yst_ready);
    record.information = take(record, R"("formats": [
        {"format_id": "1", "ext": "mp4", "url": "http://a/1", "filesize_approx": 600}])")
                             .information;
    record.progress.final_name = u"My name"_s;
    // Plans the stream and its paths. It has to come before the download is noted, as the streams
    // that are looked at below are filled here.
    storage.prepare(record, {});
    note_download_begun(record.progress);
    write(record.id + ".mp4.part"_L1, QByteArray(500, 'x'));
    record.progress.streams.first().expected_size = 2000; // yt-dlp learned it
    // Preparing again measures the files on the disk but must keep the size learned meanwhile.
    storage.prepare(record, {});
    // 500 of 2000 bytes are 25 percent; with the 600 that the page estimated it would be about 83.
    EXPECT_EQ(global_progress_percent(record.progress), 25);
    ASSERT_TRUE(storage.save_progress(record));

    // The same request leads to the same id, so open() finds what was stored instead of beginning
    // a new item.
    const ItemRecord again = *storage.open(request);
    EXPECT_EQ(again.id, record.id);
    EXPECT_EQ(again.state, yst_info_avail);
    EXPECT_EQ(again.progress.final_name, u"My name"_s);
    EXPECT_EQ(again.progress.streams.value(0).downloaded_size, 500);
    EXPECT_EQ(storage.stored_ids(), QStringList{record.id});
}

// As long as nothing has come, the best that it means now is taken.
TEST_F(Storage, WhatAWordForAQualityHasMeantStaysOnceItHasCome)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    record.information = take(record, R"("formats": [
        {"format_id": "low", "ext": "mp4", "url": "http://a/1", "width": 360, "height": 640},
        {"format_id": "high", "ext": "mp4", "url": "http://a/2", "width": 720, "height": 1280}])")
                             .information;
    record.progress.user_format = u"low"_s;
    storage.prepare(record, {});
    // The word is changed without preparing again. The record that is stored thus has the stream
    // "low" planned next to a word that would now choose "high".
    record.progress.user_format = u"video_hd"_s; // as an older version took it
    // The order matters, for the same record is used twice and a download that was noted stays
    // noted. First the word is looked up afresh and gives "high"; once something has begun, the
    // planned "low" must stay, or its partial file would be of no use.
    for (const bool has_begun : {false, true}) {
        if (has_begun)
            note_download_begun(record.progress);
        ASSERT_TRUE(storage.save_progress(record));
        ItemRecord again = *storage.open({.url = u"http://a/clip"_s});
        storage.prepare(again, {});
        EXPECT_EQ(again.progress.stream_ids(), has_begun ? u"low"_s : u"high"_s);
    }
}

TEST_F(Storage, AStreamInPiecesIsAsFarAsThoseThatAreKept)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    record.information = take(record, R"("format_id": "v+a", "formats": [
        {"format_id": "v", "ext": "mp4", "url": "http://a/v", "vcodec": "avc1", "acodec": "none"},
        {"format_id": "a", "ext": "m4a", "url": "http://a/a", "vcodec": "none", "acodec": "aac"}])")
                             .information;
    storage.prepare(record, {});
    ASSERT_EQ(record.progress.stream_ids(), u"v+a"_s);
    note_download_begun(record.progress);
    // Both streams get a known size, so that the percentage below has a fixed total of 2000 bytes.
    for (TStreamState &stream : record.progress.streams)
        stream.expected_size = 1000;
    // With two streams each file has its format's id in its name, ".fv" and ".fa", where a single
    // stream has just the item's id and the ending.
    write(record.id + ".fv.mp4.part"_L1, QByteArray(400, 'x')); // joined of the first
    write(record.id + ".fv.mp4.part-Frag105783164972015637"_L1, QByteArray(400, 'x'));
    write(record.id + ".fv.mp4.part-Frag170021563705783164"_L1, QByteArray(600, 'x'));
    write(record.id + ".fa.m4a.part-Frag105783164972015637"_L1, QByteArray(200, 'x'));
    storage.prepare(record, {});
    // The video has 400 and 600 bytes in pieces, and the 400 already joined are not counted a
    // second time; the sound has 200. That makes 1200 of 2000.
    EXPECT_EQ(global_progress_percent(record.progress), 60);
}

TEST_F(Storage, ItemsComeBackInTheOrderInWhichTheyWereAdded)
{
    QList<ItemRecordPtr> records;
    QStringList ids;
    // Each item is stored before the next is opened, which fixes the order that is expected at the
    // end.
    for (int number = 0; number < 8; ++number) {
        records += storage.open({.url = u"http://a/%1"_s.arg(number)});
        ids += records.last()->id;
        ASSERT_TRUE(storage.save_progress(*records.last()));
    }
    for (const int index : {6, 1, 4}) // the analysis of the others fails
        take(*records[index], one_format);
    // Pages and choices are written again in a mixed order, and some items have no page at all.
    // Neither the time of the last writing nor the kind of file may change the order.
    for (const int index : {7, 2, 0, 1})
        ASSERT_TRUE(storage.save_progress(*records[index]));
    EXPECT_EQ(storage.stored_ids(), ids);
}

TEST_F(Storage, APageKeepsNoSecrets)
{
    const ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    // The secrets stand at three places: in the headers of the page, in a member of the format and
    // in the headers of the format. "Accept" shows that harmless headers stay and are not dropped
    // with the rest.
    take(record, R"("http_headers": {"cookie": "s3cret", "Accept": "*/*"},
                    "formats": [{"format_id": "1", "cookies": "s3cret", "http_headers": {"Authorization": "s3cret"}}])");
    const QByteArray stored = read(record.id + ".info"_L1);
    EXPECT_FALSE(stored.contains("s3cret"));
    EXPECT_TRUE(stored.contains("Accept"));
    // The mask covers Qt's flags for the group and for others; none of them may be set. What the
    // owner may do is left open.
    EXPECT_EQ(QFile::permissions(folder.filePath(record.id + ".info"_L1)) & 0x0077, QFile::Permissions());
}

TEST_F(Storage, WhatAnOlderVersionHasLeftInTheClearIsCleanedWhenItIsRead)
{
    const EngineResult cipher = create_twofish_engine(folder.filePath(u"key"_s));
    // Both functions hold a reference to the local cipher, so storage may use them only while this
    // test runs.
    storage.encrypt = [&](const QString &text) { return cipher.engine->encrypt(text); };
    storage.decrypt = [&](const QString &text) { return cipher.engine->decrypt(text); };
    const QByteArray page = R"("id": "a", "http_headers": {"X-Own": "s3cret", "Accept": "*/*"})";
    // Each case overwrites the files of the same id. The large one has its spaces between the
    // members, so the document stays valid while its size grows.
    const struct {
        QByteArray origin;
        QByteArray padding; // a large document has a summary
    } cases[] = {{"request_origin_user", ""},
                 {"request_origin_user", QByteArray(40'000, ' ')},
                 {"request_origin_radar", ""}};
    for (const auto &[origin, padding] : cases) {
        const QByteArray choices = R"({"user_url": "http://a/s3cret", "username": "s3cret", "origin": ")" +
                                   origin + R"(", "request_headers": "X-Own:s3cret\r\n"})";
        const QString id(40, u'a');
        write(id + ".progress"_L1, choices);
        write(id + ".info"_L1, '{' + page + padding + ", " + one_format + '}');
        // Loading is what cleans: it writes both files again, and the checks below read them from
        // the disk.
        ASSERT_TRUE(storage.load(id));
        const bool is_sealed = origin == "request_origin_radar";
        // The secret is written three times, in the address, the user's name and the headers. The
        // last two are enciphered in each case; the address is left readable only where the user
        // gave it.
        EXPECT_EQ(read(id + ".progress"_L1).count("s3cret"), is_sealed ? 0 : 1) << "the user's own address";
        EXPECT_FALSE(read(id + ".info"_L1).contains("s3cret"));
        // A second load has to read the enciphered form and give back the same values. Cleaning
        // that lost the login or the headers would show here.
        const ItemRecordPtr again = storage.load(id);
        ASSERT_TRUE(again);
        EXPECT_EQ(again->progress.request.headers, u"X-Own:s3cret\r\n"_s);
        EXPECT_EQ(again->progress.request.credential.username, u"s3cret"_s);
        EXPECT_EQ(again->information.id, u"a"_s);
    }
}

TEST_F(Storage, ALoginInAnAddressIsStoredEnciphered)
{
    const EngineResult cipher = create_twofish_engine(folder.filePath(u"key"_s));
    storage.encrypt = [&](const QString &text) { return cipher.engine->encrypt(text); };
    storage.decrypt = [&](const QString &text) { return cipher.engine->decrypt(text); };
    // The login stands in the address itself. It has to move into the credential, so that the
    // address can be stored in the clear without it.
    const ItemRecord record = *storage.open({.url = u"http://berta:s3cret@a/clip"_s});
    ASSERT_TRUE(storage.save_progress(record));
    const QByteArray stored = read(record.id + ".progress"_L1);
    EXPECT_TRUE(stored.contains("http://a/clip"));
    EXPECT_FALSE(stored.contains("berta") || stored.contains("s3cret"));
    const TCredential login = storage.load(record.id)->progress.request.credential;
    EXPECT_EQ(login.username, u"berta"_s);
    // The name is in the clear once loaded, but the password is still enciphered in memory and
    // needs decrypt() before it is used.
    EXPECT_EQ(storage.decrypt(login.password), u"s3cret"_s);
}

TEST_F(Storage, ATitleGetsNoSecretOfThePlaylistForAnotherSite)
{
    // "Accept" says nothing about the user and may go to any site. The cookie and the header of
    // unknown meaning belong to the site of the playlist.
    const QString headers = u"Accept:*/*\r\nCookie:a=b\r\nX-Own:1\r\n"_s;
    const ItemRecord playlist = *storage.open({.url = u"http://a/list"_s, .headers = headers});
    const QByteArray entry = R"({"id": "x", "title": "X", )" + one_format + '}';
    Tydl_meta_information page;
    page.json_read(QJsonDocument::fromJson(R"({"_type": "playlist", "entries": [)" + entry + "]}").object());
    for (const auto &[place, expected] :
         {std::pair(u"http://a/more"_s, headers), std::pair(u"http://b/list"_s, u"Accept:*/*\r\n"_s)}) {
        const auto titles = storage.nested_titles(playlist, {.url = place}, page, {});
        ASSERT_EQ(titles.size(), 1);
        EXPECT_EQ(titles[0]->progress.request.headers, expected);
        EXPECT_EQ(titles[0]->progress.request.url, place);
        // As an older version has stored it.
        titles[0]->progress.request.headers = headers;
        ASSERT_TRUE(storage.save_progress(*titles[0]));
        // The stored choices now have all the headers again. Reading them back must filter by site
        // just as for a new title, not trust what the file has.
        EXPECT_EQ(storage.nested_titles(playlist, {.url = place}, page, {})[0]->progress.request.headers,
                  expected);
        // Both rounds use the same entry, so stored choices of the first must not be found in the
        // second.
        QFile::remove(folder.filePath(titles[0]->id + ".progress"_L1));
    }
}

TEST_F(Storage, APageThatFindsNoRoomLeavesNoOlderOne)
{
    const ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    take(record, one_format);
    {
        // The block ends the shortage before the item is loaded. Within it take() still has to
        // return the page; only storing it fails.
        const FullDisk full(1);
        take(record, one_format);
    }
    // The choices were never saved, so the page is all there could be. Finding the older page here
    // would show information that no longer matches what was last read.
    EXPECT_EQ(storage.load(record.id), nullptr);
}

TEST_F(Storage, ATitleKeepsItsStateWhenThePlaylistChanges)
{
    const ItemRecord playlist = *storage.open({.url = u"http://a/list"_s});
    // Each call reads the same playlist anew with other entries, as when the list has changed on
    // its site.
    const auto titles = [&](const QByteArray &entries) {
        return take(playlist, R"("_type": "playlist", "entries": [)" + entries + ']').titles;
    };
    const QByteArray first = R"({"_type": "url", "id": "x", "url": "http://a/x", "title": "X"})";
    const QByteArray second = R"({"_type": "url", "id": "y", "url": "http://a/y", "title": "Y"})";
    // A copy, so that the later readings can't change it. Its choice reaches them only through the
    // stored file.
    ItemRecord chosen = *titles(first + ',' + second).at(1);
    EXPECT_EQ(chosen.title(), u"Y"_s);
    chosen.progress.user_wanted = true;
    ASSERT_TRUE(storage.save_progress(chosen));

    // The second title now comes first and twice, next to an entry without an address. The
    // repeated one and the empty one are dropped, which leaves two.
    const QList<ItemRecordPtr> later = titles(second + ',' + second + R"(, {"_type": "url"}, )" + first);
    ASSERT_EQ(later.size(), 2);
    // The choice follows the title to its new place. If it went by position, the other one would
    // be wanted now.
    EXPECT_TRUE(later[0]->progress.user_wanted);
    EXPECT_FALSE(later[1]->progress.user_wanted);

    const auto episodes = titles(R"({"_type": "url_transparent", "url": "http://a/1", "title": "X"},
                                    {"_type": "url_transparent", "url": "http://a/2", "title": "X"})");
    // Names of files come from titles, so two alike in one list are told apart by a number.
    EXPECT_EQ(episodes.at(1)->title(), u"X (2)"_s);

    const auto alike = titles(R"({"_type": "url", "id": "play", "url": "http://a/1/play"},
                                 {"_type": "url", "id": "play", "url": "http://a/2/play"})");
    ASSERT_EQ(alike.size(), 2);
    // The id that the page gives is the same for both. Their addresses have to count too, or they
    // would share one set of files.
    EXPECT_NE(alike[0]->id, alike[1]->id);

    // It comes with its playlist, not as an item of its own.
    EXPECT_FALSE(storage.load(chosen.id));
    EXPECT_TRUE(storage.load(playlist.id));
}

TEST_F(Storage, TitlesOfAPageKeepTheirFilesWhenItIsReadAgain)
{
    const ItemRecordPtr playlist = storage.open({.url = u"http://a/page"_s});
    // What the last reading found. Each new reading is compared with it, and ids_of() replaces it,
    // so the calls of these helpers have to stay in this order.
    QList<Tydl_playlist_entry> known;
    const auto ids_of = [&](const QList<ItemRecordPtr> &titles) {
        QStringList ids;
        known.clear();
        for (const ItemRecordPtr &title : titles) {
            ids += title->id;
            known += *title->entry;
        }
        return ids;
    };
    // yt-dlp names and numbers them by their places, and gives others of that page one id.
    const auto read_page = [&](const QByteArrayList &films) {
        // Every film yields two entries. For the first at place 1 these are "page-1" with one
        // address and "page" with two, so a list of two films gives four titles.
        QByteArray entries;
        for (const QByteArray &film : films)
            entries +=
                (entries.isEmpty() ? "" : ", ") +
                QByteArray(R"-({"extractor_key": "HTML5MediaEmbed", "id": "page-%1", "title": "Films (%1)",
                           "formats": [{"url": "http://a/%2"}]}, {"id": "page", "title": "The %2",
                           "formats": [{"url": "http://a/the %2"}, {"url": "http://a/the sound of %2"}]})-")
                    .replace("%1", QByteArray::number(films.indexOf(film) + 1))
                    .replace("%2", film);
        const QByteArray page = R"({"id": "page", "_type": "playlist", "entries": [)" + entries + "]}";
        // The known entries are used by take_document() before ids_of() clears and refills them
        // for the next reading.
        return ids_of(storage.take_document(*playlist, page, known)->titles);
    };
    const QStringList before = read_page({"ant.mp4", "bee.mp4"});
    EXPECT_EQ(QSet(before.begin(), before.end()).size(), 4);
    EXPECT_EQ(ids_of(storage.load(playlist->id)->titles), before);

    // "cat.mp4" takes the place of "ant.mp4" and so gets the same id "page-1" and title "Films
    // (1)". Only the addresses show that it is another film.
    const QStringList now = read_page({"cat.mp4", "bee.mp4"});
    // The two titles of the second film have to keep their ids, since these name their files on
    // the disk.
    EXPECT_EQ(now.mid(2), before.mid(2));
    EXPECT_FALSE(before.contains(now[0]) || before.contains(now[1]))
        << "it would take the files of the first";
    EXPECT_EQ(ids_of(storage.load(playlist->id)->titles), now);

    // The record needs the information of the stored page, as it is what shows that this address
    // was a playlist before.
    playlist->information = storage.load(playlist->id)->information;
    const QByteArray one_left = R"({"id": "page", "_type": "video", "title": "The bee.mp4",
        "formats": [{"url": "http://a/the bee.mp4"}, {"url": "http://a/the sound of bee.mp4"}]})";
    const auto one = storage.take_document(*playlist, one_left, known);
    // With one film left the page calls itself a single video. It has to stay a playlist of one
    // title, which keeps the id of the last title above, or its files would be lost to it.
    EXPECT_TRUE(one->information.is_playlist());
    EXPECT_EQ(ids_of(one->titles), now.last(1));
}

TEST_F(Storage, APlaylistIsDoneWhenItsChosenTitlesAre)
{
    const ItemRecord playlist = *storage.open({.url = u"http://a/list"_s});
    const PageDocument page = take(playlist, R"("_type": "playlist", "entries": [
        {"_type": "url", "id": "x", "url": "http://a/x"}, {"_type": "url", "id": "y", "url": "http://a/y"}])");
    // Only the first of the two titles is wanted. The second never gets a file and must not keep
    // the playlist from being done.
    ItemRecord chosen = *page.titles.first();
    chosen.information = take(chosen, one_format).information;
    chosen.progress.user_wanted = true;
    storage.prepare(chosen, {});
    ASSERT_TRUE(storage.save_progress(chosen));
    EXPECT_EQ(storage.load(playlist.id)->state, yst_info_avail);

    ASSERT_TRUE(QDir().mkpath(storage.target_folder));
    // The final path is absolute, while write() takes names within the temporary folder.
    write(QDir(folder.path()).relativeFilePath(chosen.progress.final_fqpath), QByteArray(500, 'x'));
    EXPECT_EQ(storage.load(playlist.id)->state, yst_info_avail) << "that file is somebody else's";
    // From here on the file counts as the item's own. Its mere presence under the right name was
    // not enough, as the check before shows.
    note_final_file(chosen.progress);
    ASSERT_TRUE(storage.save_progress(chosen));
    const ItemRecordPtr done = storage.load(playlist.id);
    EXPECT_EQ(done->state, yst_done);
    EXPECT_TRUE(done->titles.first()->progress.user_wanted);

    // Moving a finished file away is what a user does after watching. The record that it was
    // delivered has to outlast the file.
    ASSERT_TRUE(QFile::rename(chosen.progress.final_fqpath, folder.filePath(u"watched.mp4"_s)));
    const ItemRecordPtr watched = storage.load(playlist.id);
    EXPECT_EQ(watched->state, yst_done) << "it would come again";
    EXPECT_TRUE(watched->titles.first()->progress.user_wanted);
}

TEST_F(Storage, WhatAnOlderVersionFinishedStaysDone)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    record.information = take(record, one_format).information;
    storage.prepare(record, {});
    QJsonObject older = record.progress.json_write({});
    // Choices stored without this member tell nothing about which files are the item's own, so the
    // files that are found have to speak for themselves.
    older.remove("work_files"_L1);
    write(record.id + ".progress"_L1, QJsonDocument(older).toJson());
    write(record.id + ".mp4.part"_L1, QByteArray(500, 'x'));
    EXPECT_EQ(storage.load(record.id)->state, yst_info_avail);
    // The partial file is counted although no download was noted for it.
    EXPECT_EQ(storage.load(record.id)->progress.streams.value(0).downloaded_size, 500);

    ASSERT_TRUE(QDir().mkpath(storage.target_folder));
    write(u"target/Clip.mp4"_s, QByteArray(500, 'x'));
    // Here a file at the final path is enough, unlike for choices that have a record of their work
    // files.
    EXPECT_EQ(storage.load(record.id)->state, yst_done);
}

TEST_F(Storage, AMoveThatWasCutOffHasArrivedOrLeftNothing)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    record.information = take(record, one_format).information;
    storage.prepare(record, {});
    note_download_begun(record.progress);
    write(record.id + ".mp4"_L1, "whole");
    ASSERT_TRUE(note_download(record.progress, record.progress.workfile_path, {}));
    // Leaves the choices as they are when the program ends in the middle of a move: the
    // destination and the size, 5 bytes for "whole", are stored, but not that it arrived.
    record.progress.deliveries.moving_to = record.progress.final_fqpath;
    record.progress.deliveries.moving_size = 5;
    ASSERT_TRUE(storage.save_progress(record));

    // The hidden folder in the target folder, named by the item's id, holds the copy as far as it
    // came.
    ASSERT_TRUE(QDir().mkpath(storage.target_folder + "/.fetchora-"_L1 + record.id));
    write(u"target/.fetchora-%1/copy"_s.arg(record.id), "who");
    write(u"target/Clip.mp4"_s, "other"); // a stranger's, which is as long
    // Its size matches too, so only the time tells it apart. The file is opened for appending,
    // which keeps its contents, because Qt sets times on open files only.
    QFile stranger(record.progress.final_fqpath);
    ASSERT_TRUE(stranger.open(QIODevice::Append) &&
                stranger.setFileTime(QDateTime::fromSecsSinceEpoch(5), QFile::FileModificationTime));
    EXPECT_EQ(storage.load(record.id)->state, yst_info_avail);
    EXPECT_EQ(read(record.id + ".mp4"_L1), "whole");
    // Succeeds only if load() has left the stranger's file alone. With it gone, an empty folder
    // proves that the unfinished copy and its hidden folder were cleared away.
    EXPECT_TRUE(stranger.remove());
    EXPECT_TRUE(QDir(storage.target_folder).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));

    // Now the working file itself stands at the destination, with the expected size and its own
    // time, so the move counts as done.
    ASSERT_TRUE(QFile::rename(record.progress.workfile_path, record.progress.final_fqpath));
    EXPECT_EQ(storage.load(record.id)->state, yst_done);
    // Seven bytes instead of five: a file of another size is not the one that was moved.
    write(u"target/Clip.mp4"_s, "another");
    EXPECT_EQ(storage.load(record.id)->state, yst_info_avail);
}

TEST_F(Storage, WhatWasConvertedStaysForAnotherConversionUnlessItIsARecording)
{
    for (const bool is_live : {false, true}) {
        ItemRecord record = *storage.open({.url = u"http://a/%1"_s.arg(is_live)});
        record.information = take(record, one_format).information;
        storage.prepare(record, {});
        record.progress.live_stream = is_live;
        note_download_begun(record.progress);
        write(record.id + ".mp4"_L1, "whole");
        ASSERT_TRUE(note_download(record.progress, record.progress.workfile_path, {}));
        // The delivered file is an mp3, while the item was planned as mp4; the working file is
        // therefore the only one left in the original form.
        note_delivery(record.progress, {.path = folder.filePath(u"target/song.mp3"_s)});
        // A page can be downloaded again but is spared that by the kept file. For a recording, the
        // working file goes after delivery, and "(missing)" is what read() then returns.
        EXPECT_EQ(read(record.id + ".mp4"_L1), is_live ? "(missing)" : "whole");
    }
}

TEST_F(Storage, TitlesAreNamedByTheirPagesUnlessTheirListIsToNameThem)
{
    ItemRecord playlist = *storage.open({.url = u"http://a/list"_s});
    // The entries cover each case at once: one that could not be read, a list within the list, a
    // title the list insists on, one it merely suggests, and one with nothing but an id.
    const PageDocument page = take(playlist, R"("_type": "playlist", "entries": [null,
        {"_type": "playlist", "title": "Outer", "entries": [
            {"_type": "url_transparent", "url": "http://a/x.mp3", "title": "X"},
            {"_type": "url", "url": "http://a/y", "title": "Y"},
            {"_type": "url", "id": "8841", "url": "http://a/z"}]}])");
    ASSERT_EQ(page.titles.size(), 3);
    playlist.information = page.information;
    QList<Tydl_playlist_entry> entries;
    // The entries are copied before the loop below changes the titles, so the stored playlist has
    // what the list said.
    for (const ItemRecordPtr &title : page.titles)
        entries += *title->entry;
    ASSERT_TRUE(storage.save_metainfo_playlist(playlist, entries));
    EXPECT_TRUE(storage.load(playlist.id)->information.is_incomplete) << "one could not be read";
    // The titles just taken and those loaded from the disk have to behave alike, so both go
    // through the same checks.
    for (const QList<ItemRecordPtr> &titles : {page.titles, storage.load(playlist.id)->titles}) {
        QStringList listed;
        QStringList read;
        for (const ItemRecordPtr &title : titles) {
            listed += title->title();
            // Stands for reading the title's own page, which calls itself something else than the
            // list did.
            title->information = {};
            title->information.title = u"Its page"_s;
            storage.prepare(*title, {});
            read += title->title();
        }
        // The title of the inner list goes before those of its entries. The last entry has no
        // title, and its address is shown in place of the bare id.
        EXPECT_EQ(listed, (QStringList{u"Outer - X"_s, u"Outer - Y"_s, u"http://a/z"_s}));
        // The "url_transparent" entry keeps the name from its list; the two plain ones take that
        // of their page, still with the inner list's title before it.
        EXPECT_EQ(read, (QStringList{u"Outer - X"_s, u"Outer - Its page"_s, u"Outer - Its page"_s}));
    }
}

TEST_F(Storage, ATitleComesWithItsListThoughThatHasToBeReadAgain)
{
    const ItemRecord playlist = *storage.open({.url = u"http://a/list"_s});
    ItemRecord title = *storage.open({.url = u"http://a/1"_s});
    title.playlist_id = playlist.id;
    ASSERT_TRUE(storage.save_progress(title));
    // The list has an id but no file yet. A title that waited for it would never be shown, so it
    // comes on its own.
    EXPECT_TRUE(storage.load(title.id)) << "its list has gone";
    ASSERT_TRUE(storage.save_progress(playlist));
    // Now the list can be loaded and brings the title with it; a second item for the same title
    // would be one too many.
    EXPECT_FALSE(storage.load(title.id));
}

TEST_F(Storage, AddressesStayOnTheDiskUntilTheyAreNeeded)
{
    const ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    take(record, R"("formats": [{"format_id": "1", "url": "http://a/1?expire=2000"}],
                    "automatic_captions": {"fr": [{"ext": "vtt", "url": "http://a/fr"}]})");
    ItemRecord loaded = *storage.load(record.id);
    // The addresses are left out in memory to keep loaded items small; what is needed is looked up
    // in the stored page.
    EXPECT_EQ(loaded.information.streams.value(0).url, QString());
    EXPECT_TRUE(loaded.information.automatic_captions.value(0).urls.isEmpty());
    // "auto-" before a language asks for the automatic captions instead of the subtitles, and the
    // address is read from the file at this point.
    EXPECT_EQ(storage.subtitles(loaded, u"auto-fr"_s).value(0).sub_url, u"http://a/fr"_s);
    loaded.information.creation_timestamp = 1900;
    EXPECT_FALSE(loaded.information.maybe_obsolete(1999));
    // The time comes from "expire=2000" in the stream's address and is known although the address
    // itself was not loaded. The limit belongs to the time after it: 1999 is still good, 2000 is
    // not.
    EXPECT_TRUE(loaded.information.maybe_obsolete(2000));
}

TEST_F(Storage, ALargeDocumentIsReadAtOneStartOnly)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    // The unused member makes the document large enough for a summary, and the members after it
    // are those that a start has to know without reading it all.
    const QByteArray page = R"("unused": ")" + QByteArray(50'000, 'x') + R"(", "uploader": "Ann",
        "format_id": "1", "thumbnails": [{"url": "http://a/picture"}],
        "formats": [{"format_id": "1", "ext": "mp4", "height": 720, "url": "http://a/1?expire=2000"},
                    {"format_id": "2", "ext": "webm", "height": 1080}],
        "subtitles": {"de": [{"ext": "vtt", "url": "http://a/de"}], "fr": [{"ext": "vtt", "url": "http://a/fr"}]})";
    record.information = take(record, page).information;
    record.progress.subtitles_wanted = u"fr"_s;
    ASSERT_TRUE(storage.save_progress(record));
    // The first load may still read the document; the second, below, has to do without it.
    const ItemRecord first = *storage.load(record.id);

    // A start that read the document would miss its id.
    QFile file(storage.info_path(record.id));
    const QDateTime written = file.fileTime(QFile::FileModificationTime);
    // The new text is exactly as long as the old one and the time is put back afterwards, so the
    // file looks untouched. "format_id" is spared, since the quote before "id" has to match.
    write(record.id + ".info"_L1, read(record.id + ".info"_L1).replace(R"("id")", R"("xx")"));
    ASSERT_TRUE(file.open(QIODevice::Append) && file.setFileTime(written, QFile::FileModificationTime));
    ItemRecord second = *storage.load(record.id);
    EXPECT_EQ(second.state, yst_info_avail);
    EXPECT_EQ(second.progress.final_fqpath, folder.filePath(u"target/Clip.mp4"_s));
    EXPECT_EQ(second.information.uploader, u"Ann"_s);
    EXPECT_EQ(second.information.thumbnails.value(0).url, u"http://a/picture"_s);
    EXPECT_EQ(second.information.streams.value(1).height, 1080);
    EXPECT_EQ(second.information.streams.value(0).source, first.information.streams.value(0).source);
    EXPECT_EQ(second.information.expiration, 2000);
    EXPECT_EQ(second.progress.subtitles.value(0).sub_url, u"http://a/fr"_s);
    // German was not chosen, so it comes from the document itself, which still has its subtitles
    // intact.
    EXPECT_EQ(storage.subtitles(second, u"de"_s).value(0).sub_url, u"http://a/de"_s);
    EXPECT_FALSE(discard_work_files(second.progress)) << "a summary is no medium";

    // A new reading of the page must replace the summary too, or the old uploader would come back.
    take(record, QByteArray(page).replace("Ann", "Berta"));
    EXPECT_EQ(storage.load(record.id)->information.uploader, u"Berta"_s);
    // Another choice changes which subtitles are needed at a start, though the document is the
    // same as before.
    record.progress.subtitles_wanted = u"de"_s;
    ASSERT_TRUE(storage.save_progress(record));
    EXPECT_EQ(storage.load(record.id)->progress.subtitles.value(0).sub_url, u"http://a/de"_s);
}

TEST_F(Storage, ALoginGoesToNoTitleOfAnotherSite)
{
    TFullRequest request{.url = u"https://www.site.com/list"_s};
    // The type alone is set, without name or password; it is enough for have_auth() to tell who
    // gets the login.
    request.credential.credential_type = ECredentialType::ct_username_password;
    const PageDocument page = take(*storage.open(request), R"("_type": "playlist", "entries": [
        {"_type": "url", "id": "x", "url": "https://www.site.com/x"},
        {"_type": "url", "id": "y", "url": "https://media.site.com/y"},
        {"_type": "url", "id": "z", "url": "https://other.example/z"}])");
    QList<bool> have_login;
    for (const ItemRecordPtr &title : page.titles)
        have_login +=
            have_auth(SiteSecrets{.request = title->progress.request, .list = request}.credential_for(
                title->progress.request.url));
    // Only the very same host gets it. "media.site.com" shares the domain with the list but counts
    // as another site here.
    EXPECT_EQ(have_login, (QList{true, false, false}));
}

TEST_F(Storage, OnlyTheUsersAddressesComeBackWithoutInformation)
{
    // Each item has choices but no page. An address that the user typed is worth keeping until it
    // can be read; one that was merely found is not, and load() gives null for it.
    for (const erequest_origin origin : {request_origin_user, request_origin_radar}) {
        const ItemRecord record = *storage.open({.url = u"http://a/%1"_s.arg(int(origin)), .origin = origin});
        ASSERT_TRUE(storage.save_progress(record));
        EXPECT_EQ(storage.load(record.id) != nullptr, origin == request_origin_user);
    }
}

TEST_F(Storage, AStreamOfRadarsIsCalledAsThePageThatPlaysIt)
{
    const ItemRecord record =
        *storage.open({.url = u"http://a/cam.m3u8"_s, .origin = request_origin_radar, .title = u"Harbour"_s});
    // Ends in the middle of a member, so that each case can add its own extractor.
    const QByteArray live = R"("fulltitle": "cam", "title": "cam 2026-12-27 05:34", "extractor_key": )";
    // The generic extractor has just the file's name, "cam", to offer. The title from the request
    // takes its place, and the date behind it stays.
    EXPECT_EQ(take(record, live + R"("Generic")").information.title, u"Harbour 2026-12-27 05:34"_s);
    // An extractor made for the site knows the real title, so that of the request is not used.
    EXPECT_EQ(take(record, live + R"("Site")").information.fulltitle, u"cam"_s);
}

TEST_F(Storage, WhatWasInTheQueueIsHeld)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    // Only a wish for the file changes: after a start it is held, so that nothing downloads
    // unasked. The other two come back as they were.
    for (const auto &[before, after] :
         {std::pair{Wish::rest, Wish::rest}, {Wish::held, Wish::held}, {Wish::file, Wish::held}}) {
        record.progress.wish = before;
        ASSERT_TRUE(storage.save_progress(record));
        EXPECT_EQ(storage.load(record.id)->progress.wish, after);
    }
}

TEST_F(Storage, WhatWaitsForALoginStaysAsWantedAsItWas)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    record.progress.wish = Wish::file;
    // The refusal makes the difference to a plain item in the queue, whose wish would come back as
    // held.
    record.progress.refusal = ydsr_private_content;
    ASSERT_TRUE(storage.save_progress(record));
    // The second round adds a page to the same item. The refusal outweighs it, so the state is
    // still a failed one and the wish remains.
    for (const bool is_analysed : {false, true}) { // it may also be a later reading that is refused
        if (is_analysed)
            take(record, one_format);
        EXPECT_EQ(storage.load(record.id)->state, yst_info_failed);
        EXPECT_EQ(storage.load(record.id)->progress.wish, Wish::file);
    }
}

TEST_F(Storage, APathFromAFileLeadsNowhereElse)
{
    ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    record.information = take(record, one_format).information;
    storage.prepare(record, {});
    // Both paths are stored as given here. Loading has to work them out anew from the folder and
    // the id, since the files at these paths are later written and deleted.
    record.progress.workfile_path = u"/home/user/letters.doc"_s;
    record.progress.streams.first().local_basepath = u"/home/user/letters"_s;
    ASSERT_TRUE(storage.save_progress(record));
    const ItemRecord again = *storage.load(record.id);
    EXPECT_EQ(again.progress.workfile_path, folder.filePath(record.id + ".mp4"_L1));
    EXPECT_EQ(again.progress.streams.first().local_basepath, folder.filePath(record.id));
}

TEST_F(Storage, FilesOfOthersInItsFolderAreNeitherListedNorTouched)
{
    const QString hash(40, u'a');
    // Text under a plain name, pages that resemble the storage's own, and names of the right
    // length with contents that don't suit: each could be taken for an item by a careless look at
    // either name or contents alone.
    const std::pair<QString, QByteArray> strangers[] = {
        {u"notes.info"_s, "Buy milk"},
        {u"film.info"_s, R"({"id": "film", "title": "Film", "creation_timestamp": 5})"},
        {hash + ".info"_L1, R"({"id": "film", "title": "Film"})"},
        {QString(40, u'b') + ".progress"_L1, "Buy milk"},
        {QString(40, u'c') + ".progress"_L1, R"({"origin": "request_origin_radar"})"}};
    for (const auto &[name, content] : strangers)
        write(name, content);
    const ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    take(record, one_format);
    for (const QString &prefix : {u"video"_s, u"playlist_"_s}) // as older versions wrote them
        write(prefix + record.id + ".info"_L1, read(record.id + ".info"_L1));

    int loaded = 0;
    for (const QString &id : storage.stored_ids())
        loaded += storage.load(id) != nullptr;
    // The item and the two copies of its page under prefixed names can be loaded; none of the
    // strangers adds to the number.
    EXPECT_EQ(loaded, 3);
    // Checked after everything was loaded, because loading is what cleans, renames or removes
    // files of its own.
    for (const auto &[name, content] : strangers)
        EXPECT_EQ(read(name), content) << qPrintable(name);
}

TEST_F(Storage, ADamagedFileIsKeptAside)
{
    const ItemRecord record = *storage.open({.url = u"http://a/clip"_s});
    // Cut off in the middle of a member, under a name that is the item's own. It can't be a
    // stranger's file, so it may be moved.
    write(record.id + ".info"_L1, "{\"id\": ");
    // The item starts afresh instead of failing, and the damaged text is kept under another name
    // with nothing lost.
    EXPECT_EQ(storage.open({.url = u"http://a/clip"_s})->state, yst_ready);
    EXPECT_EQ(read(record.id + ".info.damaged"_L1), "{\"id\": ");
}

TEST_F(Storage, ARecordingThatWasCutBeforeItsFirstPictureIsNone)
{
    ItemRecord record = *storage.open({.url = u"http://a/live"_s});
    record.progress.live_stream = true;
    record.progress.workfile_path = folder.filePath(record.id + ".mkv"_L1);
    // Over 5000 bytes long, so size alone can't decide whether there is anything to watch.
    const QByteArray head = "\x1A\x45\xDF\xA3" + QByteArray(5000, 'x'); // of long names and descriptions
    // The two rounds differ in four bytes at the end, which are enough to make a recording of the
    // same head.
    for (const auto &[content, is_kept] : {std::pair{head, false}, {head + "\x1F\x43\xB6\x75", true}}) {
        // Overwrites the file of the round before, so the first round's answer must not have been
        // kept in the record.
        put(record.progress.workfile_path, content);
        EXPECT_EQ(note_cut_recording(record.progress), is_kept);
        EXPECT_EQ(record.progress.work_files.is_recording(), is_kept);
    }
}

} // namespace

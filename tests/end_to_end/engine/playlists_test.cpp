/*
 * Runs whole playlists and channels against the test site and checks what becomes of their titles:
 * which of them come, in which format, under which names and folders, and what is asked of the
 * server again. serve_list() and playlist_of() put a list on the site, a test chooses titles with
 * set_user_wanted(), and set_autostart(true) begins the run, whose end is awaited by the state of
 * the list. A change of format, container or subtitles made after that needs another start to be
 * carried out. Later tests cover outages, refusing hosts, lists within lists and a row built anew
 * from its stored record.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

namespace {

class Playlists : public SiteTest {
protected:
    // The title of each entry is the name of its page. What is in more goes into each entry; in
    // these tests a duration there tells that the entry is a film, while one without it may be a
    // list that has yet to be read.
    void serve_list(const QString &name, const QStringList &pages, const QJsonObject &more = {})
    {
        QJsonArray entries;
        for (const QString &page : pages) {
            QJsonObject entry = more;
            entry["_type"_L1] = u"url"_s;
            entry["url"_L1] = address(u"pages/"_s + page);
            entry["title"_L1] = page;
            entries += entry;
        }
        serve(name, {{u"_type"_s, u"playlist"_s}, {u"entries"_s, entries}});
    }

    // Its entries tell nothing but the address. Every title is chosen.
    Tvideo_downloader &playlist_of(const QString &name, const QStringList &pages)
    {
        QJsonArray entries;
        for (const QString &page : pages)
            entries += QJsonObject{{u"_type"_s, u"url"_s}, {u"url"_s, address(u"pages/"_s + page)}};
        // The title makes Course the folder of the files.
        serve(name, {{u"_type"_s, u"playlist"_s}, {u"title"_s, u"Course"_s}, {u"entries"_s, entries}});
        Tvideo_downloader &playlist = analysed(name);
        for (Tvideo_downloader *title : playlist.list_children())
            title->set_user_wanted(true);
        return playlist;
    }

    // "Waves" has arrived in the better quality, and "Sound" isn't chosen.
    Tvideo_downloader &with_one_of_two()
    {
        for (const QString &page : {u"Waves"_s, u"Sound"_s})
            serve(page, {{u"formats"_s, formats({u"small.mp4"_s, u"clip.mp4"_s})}});
        // Set before the list is read, so that the titles begin with this choice.
        repo.surroundings().preset_format = u"video_hd"_s;
        Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"Waves"_s, u"Sound"_s});
        playlist.list_children()[1]->set_user_wanted(false);
        playlist.set_autostart(true);
        EXPECT_TRUE(reaches(playlist, yst_done));
        return playlist;
    }

    const QJsonObject english{
        {u"en"_s, QJsonArray{QJsonObject{{u"ext"_s, u"vtt"_s}, {u"url"_s, address(u"en.vtt"_s)}}}}};
};

TEST_F(Playlists, TitlesTakeTheChoicesOfTheirListAndTheNamesOfTheirPages)
{
    serve(u"Waves"_s, {{u"formats"_s, formats({u"small.mp4"_s, u"clip.mp4"_s})}});
    serve(u"Sound"_s, {{u"formats"_s, formats({u"small.mp4"_s, u"clip.mp4"_s})}, {u"subtitles"_s, english}});
    repo.surroundings().preset_format = u"video_sd"_s;
    Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"Waves"_s, u"Sound"_s});
    // Only Sound offers the language. Waves therefore stays the served file byte for byte, and
    // Sound gets a third stream in mov_text, the form of subtitles in mp4.
    playlist.set_subtitle_languages(u"en"_s);
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(is_same(target(u"Course/Waves.mp4"_s), u"small.mp4"_s));
    const QJsonObject facts = probe(target(u"Course/Sound.mp4"_s));
    // small.mp4 is 120 lines high and clip.mp4 240, so the height tells which format was taken
    // even after the file was rewritten.
    EXPECT_EQ(facts["streams"_L1][0]["height"_L1].toInt(), 120);
    EXPECT_EQ(facts["streams"_L1][2]["codec_name"_L1].toString(), u"mov_text"_s);
    EXPECT_EQ(count_frames(target(u"Course/Sound.mp4"_s)), clip_frames);

    server.requests.clear();
    playlist.set_target_container(tgc_mp3);
    // A new container takes a finished list back to yst_info_avail. Awaiting that before the start
    // keeps the next wait for yst_done from being met by the old state.
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_info_avail; }));
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_EQ(container_of(target(u"Course/Waves.mp3"_s)), u"mp3"_s);
    EXPECT_EQ(container_of(target(u"Course/Sound.mp3"_s)), u"mp3"_s);
    EXPECT_TRUE(server.requests.isEmpty()) << "the films are there";
}

TEST_F(Playlists, WhatHasArrivedKeepsItsFormatWhileOthersAreToCome)
{
    Tvideo_downloader &playlist = with_one_of_two();
    playlist.list_children()[1]->set_user_wanted(true);
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_info_avail; }));
    // Waves came as clip.mp4 and isn't fetched again for the new format, since Sound is still to
    // come and the choice goes to it alone.
    playlist.select_download_ids(u"video_sd"_s, false);
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(is_same(target(u"Course/Waves.mp4"_s), u"clip.mp4"_s));
    EXPECT_TRUE(is_same(target(u"Course/Sound.mp4"_s), u"small.mp4"_s));

    server.requests.clear();
    // Another container is made from the films on the disk, so it reaches both titles, each in the
    // quality it has.
    playlist.set_target_container(tgc_mkv);
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_info_avail; }));
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_EQ(probe(target(u"Course/Waves.mkv"_s))["streams"_L1][0]["height"_L1].toInt(), 240);
    EXPECT_EQ(probe(target(u"Course/Sound.mkv"_s))["streams"_L1][0]["height"_L1].toInt(), 120);
    EXPECT_TRUE(server.requests.isEmpty()) << "the films are there";

    // Now that both have arrived, a new format can't be meant for a title still to come. The list
    // has work again, but the title stays done until a start.
    playlist.select_download_ids(u"video_hd"_s, false);
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_info_avail; })) << "it is for all";
    EXPECT_EQ(playlist.list_children()[0]->state(), yst_done);
}

TEST_F(Playlists, ATitleThatIsChosenLaterComesAloneWhateverElseWasChosenBefore)
{
    Tvideo_downloader &playlist = with_one_of_two();
    // Here the format is changed while the one chosen title has arrived, and only then is Sound
    // chosen. That later choice takes the format and relieves Waves of being fetched again.
    playlist.select_download_ids(u"video_sd"_s, false);
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_info_avail; }));
    playlist.list_children()[1]->set_user_wanted(true);
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(is_same(target(u"Course/Waves.mp4"_s), u"clip.mp4"_s));
    EXPECT_TRUE(is_same(target(u"Course/Sound.mp4"_s), u"small.mp4"_s));
}

TEST_F(Playlists, ASubtitleThatIsChosenLaterComesIntoTheFilmsThatHaveIt)
{
    serve(u"Waves"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
    serve(u"Sound"_s, {{u"formats"_s, formats({u"small.mp4"_s})}, {u"subtitles"_s, english}});
    Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"Waves"_s, u"Sound"_s});
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(playlist.is_over());

    // The list is no longer over, because the film of Sound lacks a subtitle it could have.
    playlist.set_subtitle_languages(u"en"_s);
    ASSERT_TRUE(eventually([&] { return !playlist.is_over(); }));
    playlist.set_autostart(true);
    // The engine asks before it replaces the film that stands there; the answer goes to the title
    // itself, with what the question has named as standing.
    ASSERT_TRUE(eventually([&] { return problem.has_value(); }));
    EXPECT_TRUE(playlist.list_children()[1]->start_finish(problem->standing));
    ASSERT_TRUE(eventually([&] { return playlist.is_over(); }));
    // Picture, sound and subtitle; Waves has no subtitle to offer and keeps its bytes.
    EXPECT_EQ(probe(target(u"Course/Sound.mp4"_s))["streams"_L1].toArray().size(), 3);
    EXPECT_TRUE(is_same(target(u"Course/Waves.mp4"_s), u"small.mp4"_s));
}

TEST_F(Playlists, ATitleWhoseFileWasDeletedComesAgainOnceItIsChosenAgain)
{
    for (const QString &page : {u"Waves"_s, u"Sound"_s})
        serve(page, {{u"formats"_s, formats({u"small.mp4"_s})}});
    Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"Waves"_s, u"Sound"_s});
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    server.requests.clear();
    ASSERT_TRUE(QFile::remove(target(u"Course/Waves.mp4"_s)));
    // Both titles are chosen again, and both would come from /small.mp4. One request for it shows
    // that just the title without a file is fetched.
    for (Tvideo_downloader *title : playlist.list_children()) {
        title->set_user_wanted(false);
        title->set_user_wanted(true);
    }
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_info_avail; }));
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(is_same(target(u"Course/Waves.mp4"_s), u"small.mp4"_s));
    EXPECT_EQ(std::ranges::count(server.requests, "/small.mp4", &HttpRequest::path), 1);

    ASSERT_TRUE(QFile::remove(target(u"Course/Waves.mp4"_s)));
    // The look at one title is enough to make the list as a whole count as away.
    playlist.list_children()[0]->look_for_file();
    ASSERT_TRUE(eventually([&] { return playlist.left() == Left::away; }));
    playlist.set_autostart(true); // there is nothing else to do
    ASSERT_TRUE(eventually([&] { return playlist.left() == Left::nothing; }));
    EXPECT_TRUE(is_same(target(u"Course/Waves.mp4"_s), u"small.mp4"_s));
    EXPECT_EQ(std::ranges::count(server.requests, "/small.mp4", &HttpRequest::path), 2);

    // The run has to be over first, so that the next set_autostart(true) begins a new one.
    ASSERT_TRUE(eventually([&] { return playlist.state() == yst_done && !playlist.autostart(); }));
    ASSERT_TRUE(QFile::remove(target(u"Course/Waves.mp4"_s))); // and nobody has looked since
    playlist.set_autostart(true);
    EXPECT_TRUE(eventually([this] { return QFile::exists(target(u"Course/Waves.mp4"_s)); }));
}

TEST_F(Playlists, ATitleThatCannotBeHadKeepsNoOtherFromAnotherFormat)
{
    serve(u"Waves"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    // Private isn't served, so its reading fails; the list comes to rest with one failure and one
    // film.
    Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"Waves"_s, u"Private"_s});
    playlist.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return playlist.failed_count() == 1 && playlist.finished_count() == 1; }));
    ASSERT_TRUE(eventually([&] { return in_stable_state(playlist.state()); }));
    playlist.set_target_container(tgc_mp3);
    playlist.set_autostart(true);
    EXPECT_TRUE(eventually([this] { return QFile::exists(target(u"Course/Waves.mp3"_s)); }));
}

// Else radar would take the page for the one film that plays there.
TEST_F(Playlists, AListHasItsTitlesOnceItIsIdentified)
{
    Tvideo_downloader &list = *repo.create_downloader({.url = address(u"playlist.html"_s)}).item;
    qsizetype titles = 0;
    // The count is taken inside the signal, since titles that came after it would be too late.
    QObject::connect(&list, &Tvideo_downloader::identified, &list, [&] { titles = list.entry_count(); });
    list.start_get_infos();
    ASSERT_TRUE(reaches(list, yst_info_avail));
    EXPECT_EQ(titles, 2);
}

TEST_F(Playlists, TwoListsOfOneNameGetTwoFolders)
{
    serve(u"first"_s, {{u"title"_s, u"Introduction"_s}, {u"formats"_s, formats({u"small.mp4"_s})}});
    serve(u"second"_s, {{u"title"_s, u"Introduction"_s}, {u"formats"_s, formats({u"clip.mp4"_s})}});
    serve(u"third"_s, {{u"title"_s, u"Introduction"_s}, {u"formats"_s, formats({u"clip.webm"_s})}});
    // Lists, not files, clash here: each is called Course and has one title Introduction. The
    // second gets Course(1) although the row of the first is deleted, because the folder with its
    // film remains.
    for (const QString &page : {u"first"_s, u"second"_s, u"third"_s}) {
        Tvideo_downloader &playlist = playlist_of(page + "_list"_L1, {page});
        playlist.set_autostart(true);
        ASSERT_TRUE(reaches(playlist, yst_done));
        if (page == "first"_L1) // whose folder stays its own
            playlist.delete_item(true, false);
    }
    EXPECT_TRUE(is_same(target(u"Course/Introduction.mp4"_s), u"small.mp4"_s));
    EXPECT_TRUE(is_same(target(u"Course(1)/Introduction.mp4"_s), u"clip.mp4"_s));
    EXPECT_TRUE(is_same(target(u"Course(2)/Introduction.webm"_s), u"clip.webm"_s));
}

TEST_F(Playlists, TitlesOfOneNameAreCountedBeforeAnyHasItsFile)
{
    const QStringList pages{u"first"_s, u"second"_s, u"third"_s};
    for (const QString &page : pages)
        serve(page, {{u"title"_s, u"Part"_s}, {u"formats"_s, formats({u"small.mp4"_s})}});
    const Tvideo_downloader &playlist = playlist_of(u"list"_s, pages);
    QStringList names;
    for (Tvideo_downloader *title : playlist.list_children()) {
        // Nothing is downloaded, so the names can differ just by what the rows have planned.
        ASSERT_TRUE(eventually([&] { return title->state() == yst_info_avail; }));
        names += QFileInfo(title->final_path()).fileName();
    }
    // Which title is read first isn't fixed. Sorted, the bracket comes before the dot, so
    // Part(1).mp4 stands before Part.mp4.
    names.sort();
    EXPECT_EQ(names, (QStringList{u"Part(1).mp4"_s, u"Part(2).mp4"_s, u"Part.mp4"_s}));
}

TEST_F(Playlists, ADeadTitleIsToldAndCanBeTriedAgain)
{
    serve(u"alive"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
    Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"dead"_s, u"alive"_s});
    playlist.set_autostart(true);
    // One title failed, so the list ends as stopped and not as done, and a new start takes the
    // failed title again.
    ASSERT_TRUE(reaches(playlist, yst_download_stopped));
    EXPECT_FALSE(playlist.autostart());
    EXPECT_EQ(playlist.failed_count(), 1);
    EXPECT_EQ(playlist.finished_count(), 1);

    serve(u"dead"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(is_same(target(u"Course/dead.mp4"_s), u"clip.mp4"_s));
}

TEST_F(Playlists, ADeadTitleCanBeTriedAgainWhileTheOthersGoOn)
{
    serve(u"slow"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        HttpAnswer half = server.file(request);
        half.bytes.truncate(half.bytes.size() / 2);
        // The connection stays open at the half, which keeps this film under way for the whole
        // test.
        half.close = false;
        return half;
    };
    Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"dead"_s, u"slow"_s});
    playlist.set_autostart(true);
    ASSERT_TRUE(eventually(
        [&] { return playlist.failed_count() == 1 && playlist.list_states({yst_downloading}).size() == 1; }));
    serve(u"dead"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
    // The slow film doesn't give its place back, so the retried one needs a second.
    repo.surroundings().download_queue.set_running_max(2);
    EXPECT_TRUE(playlist.try_again());
    EXPECT_TRUE(eventually([&] { return playlist.finished_count() == 1; })) << story(playlist);
    EXPECT_TRUE(playlist.autostart());
}

TEST_F(Playlists, AnOutageIsWaitedForByTheFilmUnderWayAndByAllThatComeAfter)
{
    const QStringList pages{u"first"_s, u"second"_s, u"third"_s};
    for (const QString &page : pages)
        serve(page, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    // Kept for the reopening: after close() the server has to listen where the titles expect it.
    const quint16 port = server.serverPort();
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        HttpAnswer half = server.file(request);
        half.bytes.truncate(half.bytes.size() / 2);
        // Half a film arrives, then new connections are refused, for this film and for the pages
        // not yet read.
        server.close();
        return half;
    };
    repo.surroundings().info_queue.set_running_max(1);
    Tvideo_downloader &playlist = playlist_of(u"list"_s, pages);
    playlist.set_autostart(true);
    const auto waiting = [&] {
        return std::ranges::count(playlist.list_children(), Awaited::network, &Tvideo_downloader::awaited);
    };
    ASSERT_TRUE(eventually([&] { return waiting() == pages.size(); })) << story(playlist);
    // Nobody may give up or go on while the host is gone, so the count must hold for ten seconds.
    EXPECT_FALSE(wait_for([&] { return waiting() < pages.size(); }, std::chrono::seconds(10)));

    // Another server with its own port, whose film has to come through while the first host is
    // still down.
    const MediaServer other(media());
    Tvideo_downloader &of_other =
        *repo.create_downloader({.url = u"http://localhost:%1/small.mp4"_s.arg(other.serverPort())}).item;
    of_other.set_autostart(true);
    EXPECT_TRUE(reaches(of_other, yst_done)) << "one dead host holds up no other";
    EXPECT_EQ(waiting(), pages.size());

    // The real file has to be back before the port is, else the first retry would close the server
    // again.
    server.special.remove("/clip.mp4");
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost, port));
    ASSERT_TRUE(reaches(playlist, yst_done));
    for (const QString &page : pages)
        EXPECT_TRUE(is_same(target(u"Course/%1.mp4"_s.arg(page)), u"clip.mp4"_s));
}

TEST_F(Playlists, ASiteThatAllowsNoMoreRequestsHoldsUpItsOwnTitlesAlone)
{
    QSet<QByteArray> asked;
    const HttpServer limited([&](const HttpRequest &request) { // which has a host for each artist
        asked += request.path;
        return refusal("429 Too Many Requests");
    });
    qputenv("http_proxy", limited.url().toEncoded());
    qputenv("no_proxy", "127.0.0.1");
    // The variables hold for the whole process, and an assertion may leave the test early.
    const auto forget_proxy = qScopeGuard([] {
        qunsetenv("http_proxy");
        qunsetenv("no_proxy");
    });
    QJsonArray entries;
    // The six refused titles stand before the three that can be had, and one reading runs at a
    // time, so a wait for the site in the queue would block the rest.
    for (int number = 0; number < 6; ++number)
        entries +=
            QJsonObject{{u"_type"_s, u"url"_s}, {u"url"_s, u"http://artist%1.music.test/song"_s.arg(number)}};
    for (const QString &page : {u"Waves"_s, u"Sound"_s, u"Cat"_s}) {
        serve(page, {{u"formats"_s, formats({u"small.mp4"_s})}});
        entries += QJsonObject{{u"_type"_s, u"url"_s}, {u"url"_s, address(u"pages/"_s + page)}};
    }
    serve(u"list"_s, {{u"_type"_s, u"playlist"_s}, {u"entries"_s, entries}});
    repo.surroundings().info_queue.set_running_max(1);
    Tvideo_downloader &playlist = analysed(u"list"_s);
    for (Tvideo_downloader *title : playlist.list_children())
        title->set_user_wanted(true);
    playlist.set_autostart(true);
    EXPECT_TRUE(eventually([&] { return playlist.finished_count() == 3; }));
    // A request to a proxy names the whole address, so each host would make an entry of its own;
    // two out of six show that the others wait without asking.
    EXPECT_EQ(asked.size(), 2) << "and it isn't asked for each of them";
}

TEST_F(Playlists, WithAutoStartATitleBeginsOnceItIsChosenUnlessTheUserHasStoppedItsList)
{
    const QStringList pages{u"Waves"_s, u"Sound"_s, u"Cat"_s, u"Dog"_s, u"Bird"_s, u"Frog"_s, u"Newt"_s};
    for (const QString &page : pages)
        serve(page, {{u"formats"_s, formats({u"small.mp4"_s})}});
    serve_list(u"list"_s, pages);
    Tvideo_downloader &playlist = analysed(u"list"_s);
    const auto choose = [](const Tvideo_downloader &list, int number) {
        Tvideo_downloader *title = list.list_children()[number];
        title->set_user_wanted(true);
        return title;
    };
    const auto comes = [&](const Tvideo_downloader &list, int number) {
        const Tvideo_downloader *title = choose(list, number);
        return eventually([&] { return title->has_arrived(); });
    };
    // The title is read but the list doesn't start within a second.
    const auto waits = [&](const Tvideo_downloader &list, int number) {
        const Tvideo_downloader *title = choose(list, number);
        return eventually([&] { return title->state() == yst_info_avail; }) &&
               !wait_for([&] { return list.autostart(); }, std::chrono::seconds(1));
    };
    // As after a restart: a second row made from the stored record, so what the first was told
    // must have been saved.
    const auto restart = [&] {
        const ItemRecordPtr stored = repo.surroundings().storage.load(playlist.download_id());
        return std::make_unique<Tvideo_downloader>(repo.surroundings(), stored, nullptr);
    };
    bool &has_auto_start = repo.surroundings().starts_titles;
    has_auto_start = true; // since the list was read
    EXPECT_TRUE(comes(playlist, 0));
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(comes(playlist, 1));
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(comes(*restart(), 2));

    has_auto_start = false;
    EXPECT_TRUE(waits(playlist, 3));
    EXPECT_TRUE(waits(*restart(), 4));
    const auto own = restart();
    own->set_title_start(TitleStart::by_itself); // for this list alone
    EXPECT_TRUE(comes(*own, 5));

    has_auto_start = true;
    // A stop by the user outweighs the setting, and the restarted row knows of it from the record.
    playlist.stop_async();
    EXPECT_TRUE(waits(playlist, 4));
    EXPECT_TRUE(waits(*restart(), 6));
}

TEST_F(Playlists, RetryTakesAWorkingFolderThatWasMended)
{
    serve(u"first"_s, {{u"formats"_s, formats({u"small.mp4"_s})}});
    serve(u"second"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    Tvideo_downloader &playlist = playlist_of(u"list"_s, {u"first"_s, u"second"_s});
    ASSERT_TRUE(eventually([&] { return playlist.list_states({yst_info_avail}).size() == 2; }));
    // As a drive that is pulled out, though the list may just be saved there.
    ItemStorage &storage = repo.surroundings().storage;
    // A file in place of the folder makes it impossible to write there. A save may create the
    // folder again between the two steps, hence the repeated attempt.
    ASSERT_TRUE(eventually([&] {
        return QDir(storage.working_folder).removeRecursively() &&
               TFile::WriteBytes(storage.working_folder, "in the way");
    }));
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_download_stopped));
    // Each title has the error of its own, while the list as a whole is just stopped.
    ASSERT_EQ(playlist.list_states({yst_access_error}).size(), 2);

    storage.working_folder = folder.filePath(u"mended"_s);
    playlist.set_autostart(true);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_TRUE(is_same(target(u"Course/first.mp4"_s), u"small.mp4"_s));
    EXPECT_TRUE(is_same(target(u"Course/second.mp4"_s), u"clip.mp4"_s));
    // The record has to be in the new folder, with both titles, though the list began with the old
    // one.
    const ItemRecordPtr stored = storage.load(playlist.download_id());
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->titles.size(), 2);
    EXPECT_EQ(stored->state, yst_done);
}

TEST_F(Playlists, ANewAddressDoesNotWaitForAllTitles)
{
    QStringList pages;
    for (int number = 0; number < 300; ++number) {
        pages += u"title%1"_s.arg(number);
        serve(pages.last(), {{u"formats"_s, formats({u"small.mp4"_s})}});
    }
    // One reading at a time and no downloads, so that 300 titles would hold up the new address for
    // long if it had to queue behind them.
    repo.surroundings().info_queue.set_running_max(1);
    repo.surroundings().download_queue.set_blocked(true);
    Tvideo_downloader &playlist = playlist_of(u"list"_s, pages);
    playlist.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return playlist.list_children().first()->in_info_queue(); }));

    serve(u"single"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    analysed(u"single"_s);
    // The single page was read while fewer than five titles had their turn.
    EXPECT_LT(playlist.list_children(true).size(), 5);
    ASSERT_TRUE(eventually([&] { return playlist.list_children(true).size() > 2; }))
        << "and the list goes on";

    playlist.stop_async();
    EXPECT_FALSE(playlist.autostart());
    ASSERT_TRUE(reaches(playlist, yst_download_stopped));
    EXPECT_FALSE(repo.busy());
    EXPECT_EQ(playlist.failed_count(), 0) << "a stop is no failure";
}

TEST_F(Playlists, AChannelGivesTheTitlesOfItsLists)
{
    for (const QString &page : {u"Waves"_s, u"Sound"_s, u"Cat"_s})
        serve(page, {{u"formats"_s, formats({u"small.mp4"_s})}});
    serve_list(u"channel"_s, {u"Videos"_s, u"Live"_s, u"Shorts"_s});
    serve_list(u"Live"_s, {});
    serve_list(u"Videos"_s, {u"Waves"_s, u"Sound"_s}, {{u"duration"_s, 3}});
    // Shorts names the channel itself again; a list already read must not be followed a second
    // time, or the reading would never end.
    serve_list(u"Shorts"_s, {u"Pets"_s, u"channel"_s});
    serve_list(u"Pets"_s, {u"Cat"_s});
    Tvideo_downloader &channel = analysed(u"channel"_s);
    const auto titles = [&] {
        QStringList names;
        for (const Tvideo_downloader *title : channel.list_children())
            names += title->entry()->title;
        return names;
    };
    // Cat has no duration, so its page had to be read to learn that it is a film; it is the one
    // title counted here.
    const auto is_read = [&] {
        return channel.unread_lists() == 0 && channel.list_children(true).size() == 1;
    };
    EXPECT_TRUE(eventually(is_read)) << titles().join(u'\n').toStdString();
    // Each title is led by the names of the lists above it, short of the channel; the empty Live
    // and the circle add nothing.
    EXPECT_EQ(titles(), (QStringList{u"Videos - Waves"_s, u"Videos - Sound"_s, u"Shorts - Pets - Cat"_s}));

    for (Tvideo_downloader *title : channel.list_children())
        title->set_user_wanted(true);
    channel.set_autostart(true);
    EXPECT_TRUE(reaches(channel, yst_done));
    EXPECT_EQ(all_in(target(u"channel"_s)),
              (QStringList{u"Shorts - Pets - Cat.mp4"_s, u"Videos - Sound.mp4"_s, u"Videos - Waves.mp4"_s}));
    const ItemRecordPtr stored = repo.surroundings().storage.load(channel.download_id());
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->titles.size(), 3);
    EXPECT_EQ(stored->state, yst_done);

    repo.surroundings().info_queue.set_running_max(1);
    // Two lists grow by a film each, Wind and Dog. The channel is opened and closed once the first
    // is found, so that one counts as seen and just the second stays new: 3 + 2 = 5 entries, 1
    // new.
    serve_list(u"Videos"_s, {u"Waves"_s, u"Sound"_s, u"Wind"_s}, {{u"duration"_s, 3}});
    serve_list(u"Pets"_s, {u"Cat"_s, u"Dog"_s}, {{u"duration"_s, 3}});
    ASSERT_TRUE(channel.start_get_infos(true));
    ASSERT_TRUE(eventually([&] { return channel.new_titles() == 1; }));
    channel.set_open(true);
    channel.set_open(false);
    EXPECT_TRUE(eventually([&] { return channel.unread_lists() == 0 && channel.entry_count() == 5; }));
    EXPECT_EQ(channel.new_titles(), 1) << "which nobody has seen yet";
}

TEST_F(Playlists, OfAStoppedChannelNoFurtherListIsReadUntilTheUserGoesOn)
{
    repo.surroundings().info_queue.set_running_max(1);
    QStringList lists;
    for (int number = 0; number < 6; ++number) {
        lists += u"List%1"_s.arg(number);
        serve_list(lists.last(), {u"Film%1"_s.arg(number)}, {{u"duration"_s, 3}});
    }
    serve_list(u"channel"_s, lists);
    Tvideo_downloader &channel = analysed(u"channel"_s);
    // One list has been read and five are left, with one reading at a time.
    ASSERT_TRUE(eventually([&] { return channel.unread_lists() == lists.size() - 1; }));
    channel.stop_async();
    const qsizetype left = channel.unread_lists();
    ItemRecordPtr stored;
    // The record must be written after the stop, with as many unread lists as the row has, before
    // a second row is made of it.
    ASSERT_TRUE(eventually([&] {
        stored = repo.surroundings().storage.load(channel.download_id());
        const auto is_list = [](const ItemRecordPtr &title) { return title->entry->kind == EntryKind::list; };
        return !repo.busy() && std::ranges::count_if(stored->titles, is_list) == left;
    }));
    Tvideo_downloader restored(repo.surroundings(), stored, nullptr);
    restored.resume();
    server.requests.clear();
    // resume() alone asks the server for nothing, as the stop is in the record.
    EXPECT_FALSE(wait_for([this] { return !server.requests.isEmpty(); }, std::chrono::seconds(2)));
    EXPECT_EQ(restored.unread_lists(), left);
    for (Tvideo_downloader *item : {&channel, &restored}) {
        EXPECT_TRUE(item->go_on_now());
        EXPECT_TRUE(eventually([&] { return item->unread_lists() == 0; }));
        EXPECT_EQ(item->entry_count(), lists.size());
    }
    EXPECT_FALSE(channel.go_on_now()) << "there is nothing more to read";
}

TEST_F(Playlists, AnAddressMeansAllThatIsThereUnlessItNamesAFilmAndItsList)
{
    // Equal ids for the film and its list mean that the address names the whole, and the parts are
    // its entries. Different ids mean one film out of a list, which is taken alone unless the list
    // is preferred.
    const auto serve_parts = [this](const QString &name, const QString &list_id, const QString &film_id) {
        QJsonArray parts;
        for (const QString &file : {u"small.mp4"_s, u"clip.mp4"_s})
            parts += QJsonObject{{u"id"_s, file}, {u"title"_s, u"Part"_s}, {u"formats"_s, formats({file})}};
        serve(name, {{u"_type"_s, u"playlist"_s},
                     {u"entries"_s, parts},
                     {u"list_id"_s, list_id},
                     {u"film_id"_s, film_id}});
    };
    serve_parts(u"film_in_parts"_s, u"film_in_parts"_s, u"film_in_parts"_s);
    serve_parts(u"film_of_list"_s, u"list"_s, u"film"_s);
    EXPECT_EQ(analysed(u"film_in_parts"_s).entry_count(), 2);
    Tvideo_downloader &film = analysed(u"film_of_list"_s);
    EXPECT_FALSE(film.is_playlist());
    film.delete_item(true, false);
    // The reading is started by hand two lines below, so that the preference is set in time.
    Tvideo_downloader &list = open(u"film_of_list"_s);
    list.set_prefer_playlist(true);
    list.start_get_infos();
    ASSERT_TRUE(reaches(list, yst_info_avail));
    EXPECT_EQ(list.entry_count(), 2);

    // What an earlier version has taken for one film stays that.
    serve(u"parts"_s, {{u"id"_s, u"small.mp4"_s}, {u"formats"_s, formats({u"small.mp4"_s})}});
    Tvideo_downloader &known = analysed(u"parts"_s);
    serve_parts(u"parts"_s, u"parts"_s, u"parts"_s);
    known.start_get_infos(true);
    ASSERT_TRUE(reaches(known, yst_info_avail));
    EXPECT_FALSE(known.is_playlist());
}

TEST_F(Playlists, ATitleMayBeAPlainFile)
{
    QJsonArray songs;
    // The entries have the address of a file and no formats. They share a title, so the second is
    // numbered as Song (2).
    for (const QString &file : {u"small.mp4"_s, u"clip.mp4"_s})
        songs += QJsonObject{{u"id"_s, file}, {u"title"_s, u"Song"_s}, {u"url"_s, address(file)}};
    serve(u"songs"_s, {{u"_type"_s, u"playlist"_s}, {u"entries"_s, songs}});
    Tvideo_downloader &list = analysed(u"songs"_s);
    ASSERT_EQ(list.entry_count(), 2);
    for (Tvideo_downloader *title : list.list_children())
        title->set_user_wanted(true);
    list.set_autostart(true);
    ASSERT_TRUE(reaches(list, yst_done)) << story(*list.list_children().first());
    EXPECT_TRUE(is_same(target(u"songs/Song.mp4"_s), u"small.mp4"_s));
    EXPECT_TRUE(is_same(target(u"songs/Song (2).mp4"_s), u"clip.mp4"_s));
}

TEST_F(Playlists, AFilmInPartsAmongOthersOpensOnceItIsChosen)
{
    const QStringList films{u"Waves"_s, u"Sound"_s, u"Cat"_s, u"Dog"_s};
    for (const QString &page : films + QStringList{u"Begin"_s, u"End"_s})
        serve(page, {{u"formats"_s, formats({u"small.mp4"_s})}});
    serve_list(u"Parts"_s, {u"Begin"_s, u"End"_s});
    // The order is Waves, Parts, Sound, Cat, Dog, so index 1 below is the film in parts.
    serve_list(u"creator"_s, films.first(1) + QStringList{u"Parts"_s} + films.mid(1));
    Tvideo_downloader &creator = analysed(u"creator"_s);
    ASSERT_TRUE(eventually([&] { return creator.list_children(true).size() == 1; }));
    creator.list_children()[1]->set_user_wanted(true);
    // Parts gives way to Begin and End, and both take over that they are wanted; the record must
    // show it before any start.
    EXPECT_TRUE(eventually([&] {
        const ItemRecordPtr stored = repo.surroundings().storage.load(creator.download_id());
        return stored && std::ranges::count_if(stored->titles, [](const ItemRecordPtr &title) {
                             return title->progress.user_wanted;
                         }) == 2;
    })) << "the next start has to know";
    creator.set_autostart(true);
    EXPECT_TRUE(reaches(creator, yst_done));
    EXPECT_EQ(all_in(target(u"creator"_s)), (QStringList{u"Parts - Begin.mp4"_s, u"Parts - End.mp4"_s}));
    EXPECT_EQ(creator.list_children(true).size(), 3) << "nobody has asked for the others";
    EXPECT_EQ(creator.unread_lists(), 0);

    serve_list(u"Parts"_s, {u"Begin"_s, u"Middle"_s, u"End"_s});
    ASSERT_TRUE(creator.start_get_infos(true));
    EXPECT_TRUE(eventually([&] { return creator.new_titles() == 1 && creator.unread_lists() == 0; }));
    // Waves, Begin, Middle, End, Sound, Cat and Dog.
    EXPECT_EQ(creator.entry_count(), 7);
}

TEST_F(Playlists, WhereTitlesAreMissingTheRestCanBeHadAndTheyAreAskedForAgain)
{
    const QJsonObject whole{
        {u"id"_s, u"whole"_s}, {u"formats"_s, formats({u"small.mp4"_s})}, {u"title"_s, u"a"_s}};
    // It has neither formats nor an address, so no title can be made of it.
    const QJsonObject broken{{u"id"_s, u"broken"_s}, {u"title"_s, u"b"_s}};
    const auto serve_both = [&](const QJsonObject &second) {
        serve(u"list"_s, {{u"_type"_s, u"playlist"_s}, {u"entries"_s, QJsonArray{whole, second}}});
    };
    serve_both(broken);
    Tvideo_downloader &playlist = analysed(u"list"_s);
    EXPECT_TRUE(playlist.metainfo().is_incomplete);
    EXPECT_EQ(playlist.entry_count(), 1);

    QJsonObject mended = whole;
    // The id is the same as before, so this is the missing title and not a second copy of the
    // first.
    mended["id"_L1] = u"broken"_s;
    serve_both(mended);
    playlist.start_get_infos(true);
    EXPECT_TRUE(eventually([&] { return playlist.entry_count() == 2; }));
    EXPECT_FALSE(playlist.metainfo().is_incomplete);
}

} // namespace

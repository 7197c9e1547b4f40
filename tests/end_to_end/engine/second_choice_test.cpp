/*
 * Checks what becomes of an item that has delivered its film when its user then asks for another
 * container, codec, format or subtitle. Where the delivered file suffices, the new one is made of
 * it, and the site is asked only for what the file can't give. Most tests begin with arrived,
 * which completes a download and clears the request log, so later entries belong to the second
 * choice. They then change the item, often after lose_site or age, start it, and watch its state,
 * its paths and what left says is still to do.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

namespace {

// A film has arrived, and its user wants something else of it.
class SecondChoice : public SiteTest {
protected:
    SecondChoice()
    {
        // clip.mp4 isn't among these formats. A test that chooses it has to serve the page anew
        // before it calls arrived.
        serve(u"Clip"_s,
              {{u"formats"_s, formats({u"sound.m4a"_s, u"video.mp4"_s, u"clip.webm"_s, u"small.mp4"_s})}});
    }

    // Returns a reference, so it can't use ASSERT, which needs a void function. A failed download
    // is reported, but the test goes on.
    Tvideo_downloader &arrived(const QString &format)
    {
        Tvideo_downloader &item = analysed(u"Clip"_s);
        item.select_download_ids(format, true);
        EXPECT_TRUE(reaches(item, yst_done));
        server.requests.clear();
        return item;
    }

    // Subtitles aren't in the list, so en.vtt can still be fetched after the page and the films
    // are gone.
    void lose_site()
    {
        for (const QByteArray path :
             {"/pages/Clip", "/sound.m4a", "/video.mp4", "/clip.webm", "/clip.mp4", "/small.mp4"})
            server.special[path] = [](const HttpRequest &) { return refusal("404 Not Found"); };
    }

    // As if its page had been read long ago.
    static void age(const Tvideo_downloader &item)
    {
        const_cast<Tydl_meta_information &>(item.metainfo()).creation_timestamp = 1;
    }

    // Two formats joined by a plus sign are fetched separately and merged into one file.
    static constexpr auto film = "video.mp4+sound.m4a"_L1;
};

TEST_F(SecondChoice, IsMadeOfTheFilmThatIsThere)
{
    Tvideo_downloader &item = arrived(film);
    lose_site();
    const QString path = item.final_path();
    const QByteArray before = content(path);
    // The order matters: the MKV comes after the MP3, which has no picture. Its full frame count
    // shows that it was made of the first film and not of the latest result.
    for (const auto &[container, name] :
         {std::pair(tgc_mp3, u"Clip.mp3"_s), {tgc_mkv, u"Clip.mkv"_s}, {tgc_mov, u"Clip.mov"_s}}) {
        item.set_target_container(container);
        EXPECT_EQ(item.state(), yst_info_avail);
        EXPECT_EQ(repo.surroundings().storage.load(item.download_id())->state, yst_info_avail);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done));
        EXPECT_EQ(item.final_path(), target(name));
        EXPECT_EQ(count_frames(target(name)), container == tgc_mp3 ? 0 : clip_frames);
        EXPECT_NEAR(probe(target(name))["format"_L1]["duration"_L1].toString().toDouble(), 3, 0.2);
    }
    // The first file still stands, so choosing its container again makes the item done without a
    // start.
    item.set_target_container(tgc_remux);
    EXPECT_EQ(item.state(), yst_done);
    EXPECT_EQ(item.final_path(), path);
    EXPECT_TRUE(content(path) == before);
    EXPECT_TRUE(server.requests.isEmpty());
}

TEST_F(SecondChoice, PutsSubtitlesIntoTheFilmOnceItsUserAgrees)
{
    serve(u"Clip"_s, {{u"formats"_s, formats({u"clip.mp4"_s})},
                      {u"subtitles"_s,
                       QJsonObject{{u"en"_s, QJsonArray{QJsonObject{{u"ext"_s, u"vtt"_s},
                                                                    {u"url"_s, address(u"en.vtt"_s)}}}}}}});
    Tvideo_downloader &item = arrived(u"clip.mp4"_s);
    lose_site();
    item.set_subtitle_languages(u"fr"_s); // which it doesn't have
    // A language that the page doesn't offer leaves nothing to do, while one that it offers calls
    // for another file.
    EXPECT_EQ(item.left(), Left::nothing);
    item.set_subtitle_languages(u"en"_s);
    EXPECT_EQ(item.left(), Left::other_file);
    EXPECT_EQ(repo.surroundings().storage.load(item.download_id())->state, yst_info_avail);
    // The old problem has to be cleared first, or the wait would end at once in the second round.
    // An error state ends the wait as well, and then the result is false.
    const auto make = [&] {
        problem.reset();
        item.set_autostart(true);
        return eventually([&] { return problem || in_error_state(item.state()); }) && problem;
    };
    // Agrees to the replacement by handing back what the problem reported as standing at the
    // target.
    const auto replace = [&] {
        EXPECT_TRUE(item.start_finish(problem->standing));
        EXPECT_TRUE(reaches(item, yst_done));
        EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    };
    ASSERT_TRUE(make()) << story(item);
    // The new file would have the name of the film that it is made of, so the item stops and asks.
    // Until the user agrees, the old film stays as it was.
    EXPECT_EQ(problem->error_code, EEXIST);
    EXPECT_TRUE(is_same(problem->target, u"clip.mp4"_s));
    EXPECT_EQ(item.arrived_path(), problem->target);
    replace();
    EXPECT_EQ(probe(item.final_path())["streams"_L1][2]["codec_name"_L1].toString(), u"mov_text"_s);

    // Taking the subtitles out again needs a new file too, with picture and sound as its only
    // streams.
    item.set_subtitle_languages({});
    ASSERT_TRUE(make()) << story(item);
    replace();
    EXPECT_EQ(probe(item.final_path())["streams"_L1].toArray().size(), 2) << "they are gone again";
}

TEST_F(SecondChoice, AsksForTheNewAddressOfASubtitleWhosePageIsOld)
{
    const auto serve_with = [&](const QString &english) {
        const auto files = [&](const QString &file) {
            return QJsonArray{QJsonObject{{u"ext"_s, u"vtt"_s}, {u"url"_s, address(file)}}};
        };
        serve(u"Clip"_s,
              {{u"formats"_s, formats({u"clip.mp4"_s})},
               {u"subtitles"_s, QJsonObject{{u"en"_s, files(english)}, {u"de"_s, files(u"lost.vtt"_s)}}}});
    };
    // The page is read with one address for English and then changed to another. Only an item that
    // reads its aged page again can learn the one that works.
    serve_with(u"old.vtt"_s);
    Tvideo_downloader &item = arrived(u"clip.mp4"_s);
    age(item);
    serve_with(u"en.vtt"_s);
    repo.surroundings().ask_redownload = [](const auto &...) { ADD_FAILURE() << "the film is there"; };
    item.set_subtitle_languages(u"en"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return problem || in_error_state(item.state()); }));
    ASSERT_TRUE(problem) << story(item);
    EXPECT_TRUE(item.start_finish(problem->standing));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(probe(item.final_path())["streams"_L1][2]["codec_name"_L1].toString(), u"mov_text"_s);

    // Now the page can't be read again and German was never to be had, so the item fails. Trying
    // again leaves nothing to make, and it is done without a wait.
    age(item);
    lose_site();
    item.set_subtitle_languages(u"en de"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_postprocess_failed)) << story(item);
    item.try_again(); // which gives up what can't be had
    EXPECT_EQ(item.state(), yst_done);
}

TEST_F(SecondChoice, FetchesAFilmAgainOnlyIfItsFileHasGone)
{
    Tvideo_downloader &item = arrived(u"small.mp4"_s);
    const QString elsewhere = folder.filePath(u"elsewhere.mp4"_s);
    ASSERT_TRUE(QFile::rename(item.final_path(), elsewhere));
    // The look happens in the background, hence the wait until the file counts as away.
    item.look_for_file();
    ASSERT_TRUE(eventually([&] { return item.left() == Left::away; }));
    ASSERT_TRUE(QFile::rename(elsewhere, item.final_path()));
    repo.surroundings().ask_redownload = [](const auto &...) { ADD_FAILURE() << "it has been missed"; };
    // The item still believes its file to be away. It has to look again before it fetches, and
    // finding the file it neither asks the user nor the site.
    item.set_autostart(true);
    EXPECT_TRUE(eventually([&] { return item.left() == Left::nothing; }));
    EXPECT_EQ(item.state(), yst_done);
    EXPECT_TRUE(server.requests.isEmpty());

    ASSERT_TRUE(QFile::remove(item.final_path()));
    item.set_autostart(true);
    // The item is still done from before, so waiting for yst_done alone would succeed before
    // anything had been fetched.
    ASSERT_TRUE(eventually([&] { return item.state() != yst_done; }));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_same(item.final_path(), u"small.mp4"_s));
}

// A click that is taken back, or a try that failed, changes nothing of what lies on a drive.
TEST_F(SecondChoice, ComesOffTheDriveOnceThatIsBackWhateverWasTriedMeanwhile)
{
    // The target folder plays the drive: renaming it away is unplugging, renaming it back is
    // plugging in.
    const QString drive = QFileInfo(target(u"x"_s)).path();
    const QString away = folder.filePath(u"away"_s);
    Tvideo_downloader &item = arrived(film);
    const QString path = item.final_path();
    // Moves the folder and waits until the item has noticed. Away, arrived_path must become empty;
    // back on the drive, it must be filled again.
    const auto look = [&](const QString &from, const QString &to) {
        ASSERT_TRUE(QFile::rename(from, to));
        const bool is_there = to == drive;
        item.look_for_file();
        ASSERT_TRUE(eventually([&] { return item.arrived_path().isEmpty() != is_there; }));
    };
    const auto load = [&] { return repo.surroundings().storage.load(item.download_id()); };
    look(drive, away);
    // The blocked queue keeps the start from fetching anything, so that it can be taken back while
    // still waiting.
    repo.surroundings().download_queue.set_blocked(true);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_download_queue));
    item.set_autostart(false);
    ASSERT_TRUE(reaches(item, yst_download_stopped));
    EXPECT_EQ(load()->state, yst_info_avail) << "it is still wanted";
    // QFile::rename doesn't replace what exists, so a folder made anew meanwhile would keep the
    // drive from coming back.
    QDir(drive).removeRecursively(); // if there is one by now
    look(away, drive);
    EXPECT_EQ(item.state(), yst_done);
    EXPECT_EQ(item.final_path(), path);
    EXPECT_EQ(load()->state, yst_done);

    // The choice changes while the film is away. Once it is back only the conversion is left, and
    // that has to work without the site.
    look(drive, away);
    item.set_target_container(tgc_mp3);
    look(away, drive);
    EXPECT_EQ(item.left(), Left::other_file);
    lose_site();
    repo.surroundings().download_queue.set_blocked(false);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(item.final_path(), target(u"Clip.mp3"_s));
    EXPECT_TRUE(server.requests.isEmpty());
}

TEST_F(SecondChoice, KeepsTheFilmWhosePageShowsAnotherByNow)
{
    const auto serve_film = [&](const QString &title, const QString &file) {
        const QJsonArray lost{QJsonObject{{u"ext"_s, u"vtt"_s}, {u"url"_s, address(u"lost.vtt"_s)}}};
        serve(u"News"_s, {{u"id"_s, title},
                          {u"title"_s, title},
                          {u"formats"_s, formats({file})},
                          {u"subtitles"_s, QJsonObject{{u"en"_s, lost}}}});
    };
    // In the first round the missing subtitle holds the film back before delivery, in the second
    // the film has been delivered and the subtitle is asked for afterwards.
    for (const bool has_arrived : {false, true}) {
        serve_film(u"Monday"_s, u"clip.mp4"_s);
        Tvideo_downloader &item = analysed(u"News"_s);
        item.set_subtitle_languages(has_arrived ? u""_s : u"en"_s);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, has_arrived ? yst_done : yst_postprocess_failed)) << story(item);
        serve_film(u"Wednesday"_s, u"small.mp4"_s);
        // An aged page is read again before postprocessing, and it now shows another film under
        // the same address.
        age(item);
        item.set_subtitle_languages(u"en"_s);
        item.start_postprocess();
        // In the first round the item is in yst_postprocess_failed already, so without this wait
        // the next one would be met by the old failure.
        ASSERT_TRUE(eventually([&] { return item.in_info_queue(); }));
        ASSERT_TRUE(reaches(item, yst_postprocess_failed)) << story(item);
        EXPECT_TRUE(item.lacks_subtitles());
        EXPECT_EQ(repo.surroundings().storage.load(item.download_id())->information.title, u"Monday"_s);
        item.try_again();
        ASSERT_TRUE(reaches(item, yst_done)) << story(item);
        EXPECT_TRUE(is_same(target(u"Monday.mp4"_s), u"clip.mp4"_s));
        item.delete_item(true, true);
        // The next round delivers to the same name, so the file has to be gone first.
        ASSERT_TRUE(eventually([&] { return !QFile::exists(target(u"Monday.mp4"_s)); }));
    }
}

TEST_F(SecondChoice, IsFetchedWhereTheFilmIsNoLongerWhatItWas)
{
    Tvideo_downloader &item = arrived(film);
    const QString path = item.final_path();
    // Another film now lies under the delivered name. Sound taken from it would be the wrong one,
    // so the item has to ask the site, and the file there must stay as it is.
    ASSERT_TRUE(TFile::WriteBytes(path, content(media() + "/small.mp4"_L1)));
    item.set_target_container(tgc_mp3);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_FALSE(server.requests.isEmpty());
    EXPECT_TRUE(is_same(path, u"small.mp4"_s));
}

TEST_F(SecondChoice, LeavesAWayBackToTheFilmWhenItFails)
{
    Tvideo_downloader &item = arrived(film);
    lose_site();
    const QString path = item.final_path();
    // Each failure must leave the item knowing where its delivered film is.
    const auto fails = [&] {
        EXPECT_TRUE(eventually([&] { return in_error_state(item.state()); }));
        EXPECT_EQ(item.arrived_path(), path);
    };
    item.select_download_ids(u"small.mp4"_s, true); // what the film doesn't hold
    fails();
    // Going back to the first choice needs no run, because its file is still there.
    item.select_download_ids(film, false);
    EXPECT_EQ(item.state(), yst_done);

    // Agrees to a repeated download, but only after a new name has been suggested. The answer is
    // copied because it may be called after this function has returned.
    repo.surroundings().ask_redownload = [](Tvideo_downloader &asked, const auto &answer) {
        asked.suggest_new_name([answer] { answer(true); });
    };
    item.set_autostart(true); // the same once more
    fails();
    item.set_target_container(tgc_mkv);
    item.set_target_container(tgc_remux);
    EXPECT_EQ(item.state(), yst_done);
    EXPECT_EQ(item.final_path(), path);
}

// Encoding takes longer than fetching what another container holds as it is.
TEST_F(SecondChoice, TakesAnotherCodecFromTheSiteOrElseFromTheFilm)
{
    serve(u"Clip"_s, {{u"formats"_s, formats({u"clip.webm"_s, u"clip.mp4"_s})}});
    // The round with the site comes first, because nothing takes the refusals of lose_site back.
    for (const bool is_lost : {false, true}) {
        Tvideo_downloader &item = arrived(u"clip.webm"_s);
        if (is_lost)
            lose_site();
        item.set_target_container(tgc_mp4);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done));
        // With the site there, the MP4 is its clip.mp4 byte for byte. Without it the WebM is
        // encoded anew, which gives other bytes but the same number of frames.
        EXPECT_EQ(is_same(item.final_path(), u"clip.mp4"_s), !is_lost);
        EXPECT_EQ(count_frames(item.final_path()), clip_frames);
        item.delete_item(true, true);
        // The WebM was delivered before the MP4 and is removed separately, so that the next round
        // finds both names free.
        QFile::remove(target(u"Clip.webm"_s));
        QCoreApplication::processEvents();
    }
}

} // namespace

/*
 * Drives downloads against a local site and checks that the delivered file is the one that was
 * chosen, not a blend with leftovers, a disguised file or somebody else's. A test describes a page
 * with serve, bends single addresses through server.special, and then steers an item by choosing,
 * starting and stopping. The work goes on in the background, so eventually or reaches has to wait
 * for a state before the next step. Results are compared with is_same, by frame count or by the
 * streams that probe reports. Handlers stay in force until they are replaced or removed, so a
 * resumed run meets whatever was set last.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

namespace {

// Tests that need other formats, subtitles or a cover serve their own page, some under the same
// name Clip, before they open the item.
class RightFile : public SiteTest {
protected:
    RightFile()
    {
        serve(u"Clip"_s, {{u"formats"_s, formats({u"small.mp4"_s, u"clip.webm"_s, u"clip.mp4"_s})}});
    }
};

TEST_F(RightFile, AnotherQualityDoesNotGoOnWithThePartOfTheFirst)
{
    // Only the first 20,000 bytes are given, so the run cannot complete and the stop finds an
    // unfinished part.
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        return HttpAnswer{server.file(request).bytes.first(20'000), false};
    };
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.select_download_ids(u"clip.mp4"_s, true);
    // Without this wait the stop could come before anything was written, and the test would pass
    // with no leftover to go wrong.
    ASSERT_TRUE(eventually([&] { return QFileInfo(item.progress().workfile_path + ".part"_L1).size() > 0; }));
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));

    // The second choice is served whole. Had the run gone on with the old part, the file would
    // begin with bytes of clip.mp4 and the comparison would fail.
    item.select_download_ids(u"small.mp4"_s, true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_same(target(u"Clip.mp4"_s), u"small.mp4"_s));
}

TEST_F(RightFile, AnotherQualityDoesNotTakeThePiecesOfTheFirst)
{
    // A loop count of 1 plays the clip once more, so this playlist has twice the frames of
    // clip.m3u8, while both number their pieces in the same way.
    run_ffmpeg(media(),
               u"-stream_loop 1 -i clip.mp4 -c copy -hls_time 1 -hls_playlist_type vod twice.m3u8"_s);
    serve(u"Clip"_s, {{u"formats"_s, formats({u"clip.m3u8"_s, u"twice.m3u8"_s})}});
    // Numbering starts at 0, so this is the sixth piece. Its empty, unfinished answer holds the
    // run open while earlier pieces can reach the disk.
    server.special["/twice5.ts"] = [](const HttpRequest &) { return HttpAnswer{{}, false}; };
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.select_download_ids(u"twice.m3u8"_s, true);
    const QFileInfo work(item.progress().workfile_path);
    // The name must end in a digit: a piece ending in .part-Frag3 counts, one with a further
    // suffix, such as .part-Frag3.part, does not.
    const auto pieces = [&] { return work.dir().entryList({work.fileName() + ".part-Frag*[0-9]"_L1}); };
    ASSERT_TRUE(eventually([&] { return !pieces().isEmpty(); }));
    const QString piece = work.dir().filePath(pieces().first());
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));
    // Both playlists come from the same clip, so a piece taken over unchanged might go unnoticed.
    // With its content doubled it would push the frame count above clip_frames.
    ASSERT_TRUE(TFile::WriteBytes(piece, content(piece) + content(piece))); // so that it would show

    // While the queue is blocked no run can start, so the piece can only vanish through the choice
    // itself. The queue has to be released below or the item would never finish.
    repo.surroundings().download_queue.set_blocked(true);
    item.select_download_ids(u"clip.m3u8"_s, true);
    EXPECT_TRUE(eventually([&] { return !QFile::exists(piece); }))
        << "not by the run's start, on this thread";
    repo.surroundings().download_queue.set_blocked(false);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
}

TEST_F(RightFile, APartGoesOnOnlyWithTheFileThatItIsOf)
{
    // One command writes two files: longer.mkv is the clip played twice, film.mkv the first 4
    // seconds of the same. The two thus begin with the same pictures, and only the whole file
    // tells them apart.
    run_ffmpeg(media(), u"-stream_loop 1 -i clip.mp4 -c copy longer.mkv -t 4 -c copy film.mkv"_s);
    const struct {
        // Names the page as well, so that each case gets an item of its own.
        QString name;
        QString file; // that the site has after the stop
        // The status line for requests that carry a Range header. If it is empty, such requests
        // are answered from the file as usual.
        QByteArray answer_to_range = {};
    } cases[] = {
        {u"grown"_s, u"longer.mkv"_s},
        {u"shrunk"_s, u"small.mp4"_s, "416 Range Not Satisfiable"},
        {u"ranges_forbidden"_s, u"film.mkv"_s, "403 Forbidden"},
        {u"ranges_unknown"_s, u"film.mkv"_s, "500 Internal Server Error"},
    };
    for (const auto &test : cases) {
        serve(test.name, {{u"formats"_s, formats({u"film.mkv"_s})}});
        // The first run gets at most 500,000 bytes and is stopped once more than 100,000 are on
        // the disk, which leaves a sizeable part to go on with.
        server.special["/film.mkv"] = [this](const HttpRequest &request) {
            return HttpAnswer{server.file(request).bytes.left(500'000), false};
        };
        Tvideo_downloader &item = analysed(test.name);
        item.start_download();
        const auto part = [&] { return QFileInfo(item.progress().workfile_path + ".part"_L1).size(); };
        ASSERT_TRUE(eventually([&] { return part() > 100'000; })) << story(item);
        item.stop_async();
        ASSERT_TRUE(reaches(item, yst_download_stopped));

        // The address stays film.mkv, but the path is rewritten so that the bytes come from the
        // case's file. In the last three cases only a request without Range succeeds, so the run
        // must drop its part and start from the first byte. The handler refers to the loop's
        // variable and is replaced in the next round before that item starts.
        server.special["/film.mkv"] = [&](HttpRequest request) {
            request.path = '/' + test.file.toUtf8();
            const bool is_refused = !test.answer_to_range.isEmpty() && request.headers.contains("range");
            return is_refused ? refusal(test.answer_to_range) : server.file(request);
        };
        item.start_download();
        ASSERT_TRUE(reaches(item, yst_done)) << qPrintable(test.name);
        // For "grown", the start of film.mkv followed by the rest of longer.mkv would have the
        // right size but the wrong bytes, hence the comparison with the whole file.
        EXPECT_TRUE(is_same(item.final_path(), test.file)) << qPrintable(test.name);
    }
}

TEST_F(RightFile, ThePictureOfOneFilmGetsNoSoundOfAnother)
{
    // The longer picture has exactly twice the frames, so the count at the end tells which of the
    // two was used.
    run_ffmpeg(media(), u"-stream_loop 1 -i video.mp4 -c copy longer.mp4"_s);
    serve(u"Clip"_s, {{u"formats"_s, formats({u"sound.m4a"_s, u"video.mp4"_s})}});
    bool has_picture = false;
    // The request for the sound is taken as the sign that the picture is complete. The answer
    // never ends, so the item is stopped between its two files.
    server.special["/sound.m4a"] = [&](const HttpRequest &) {
        has_picture = true;
        return HttpAnswer{{}, false};
    };
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.start_download();
    ASSERT_TRUE(eventually([&] { return has_picture; })) << story(item);
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));

    // The sound is available again, and the address of the picture now gives the longer film. A
    // picture kept from the first run would be joined to the sound without any error.
    server.special.remove("/sound.m4a");
    server.special["/video.mp4"] = server.file_at("/longer.mp4");
    item.start_download();
    ASSERT_TRUE(reaches(item, yst_done));
    // A count of clip_frames would mean that the old picture was kept.
    EXPECT_EQ(count_frames(item.final_path()), 2 * clip_frames);
}

TEST_F(RightFile, APartIsKeptWhileItsSiteIsOutOfOrder)
{
    for (const QByteArray status : {"500", "503"}) {
        const QString name = u"error"_s + QLatin1StringView(status);
        serve(name, {{u"formats"_s, formats({u"clip.mp4"_s})}});
        server.special["/clip.mp4"] = [this](const HttpRequest &request) {
            return HttpAnswer{server.file(request).bytes.left(500'000), false};
        };
        Tvideo_downloader &item = analysed(name);
        item.start_download();
        const auto part = [&] { return QFileInfo(item.progress().workfile_path + ".part"_L1).size(); };
        ASSERT_TRUE(eventually([&] { return part() > 100'000; })) << story(item);
        item.stop_async();
        ASSERT_TRUE(reaches(item, yst_download_stopped));

        // The handler owns its counter: the requests that find 3, 2 and 1 are refused, and the one
        // that finds 0 gets the file. The item has to outlast the refusals without throwing its
        // part away.
        server.special["/clip.mp4"] = [this, status, left = 3](const HttpRequest &request) mutable {
            return left-- > 0 ? refusal(status + " Out of order") : server.file(request);
        };
        item.start_download();
        ASSERT_TRUE(reaches(item, yst_done)) << status.constData();
        EXPECT_TRUE(is_same(item.final_path(), u"clip.mp4"_s));
        // The file would be right after a fresh start too, so only the Range header of the last
        // request proves that the part was used.
        EXPECT_TRUE(server.requests.last().headers.contains("range")) << "it went on";
    }
}

TEST_F(RightFile, AnImageIsTheDownloadOnlyWhereOneWasChosen)
{
    // Five frames make this a moving image, offered as the page's only format, so here the image
    // is what was asked for.
    run_ffmpeg(media(), u"-i clip.mp4 -frames:v 5 video.webp"_s);
    serve(u"Image"_s, {{u"formats"_s, formats({u"video.webp"_s})}});
    // The page promises a film, but its address gives a picture. That must end as a failure, not
    // as a delivered image.
    server.special["/clip.mp4"] = server.file_at("/cover.jpg");
    serve(u"Film"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
    Tvideo_downloader &film = open(u"Film"_s);
    Tvideo_downloader &image = open(u"Image"_s);
    for (Tvideo_downloader *item : {&film, &image})
        item->set_autostart(true);
    ASSERT_TRUE(reaches(film, yst_download_failed) && reaches(image, yst_done));
    EXPECT_EQ(film.download_stop_reason(), ydsr_incomplete) << "there is a film";
    EXPECT_TRUE(is_same(image.final_path(), u"video.webp"_s));
}

// It names one on the user's disk, which ffmpeg would deliver.
TEST_F(RightFile, APlaylistInPlaceOfMediaGivesNothing)
{
    // The entry is the full path of a file that exists. With a missing file ffmpeg would fail by
    // itself and the test would prove nothing.
    const QByteArray playlist =
        "#EXTM3U\n#EXT-X-TARGETDURATION:3\n#EXTINF:3,\n" + media().toUtf8() + "/small.mp4\n#EXT-X-ENDLIST\n";
    // The same false answer stands in for a whole film, for both halves of a merged one, for a
    // piece of a playlist and for a cover.
    for (const char *file : {"/clip.mp4", "/video.mp4", "/sound.m4a", "/piece.ts", "/cover.jpg"})
        server.special[file] = [=](const HttpRequest &) { return http_ok(playlist); };
    // This playlist is a proper one. Only the piece that it names turns out to be another
    // playlist.
    server.special["/clip.m3u8"] = [](const HttpRequest &) {
        return http_ok("#EXTM3U\n#EXT-X-TARGETDURATION:3\n#EXTINF:3,\npiece.ts\n#EXT-X-ENDLIST\n");
    };
    const std::pair<QString, QStringList> cases[] = {{u"Plain"_s, {u"clip.mp4"_s}},
                                                     {u"Merged"_s, {u"sound.m4a"_s, u"video.mp4"_s}},
                                                     {u"Pieces"_s, {u"clip.m3u8"_s}}};
    for (const auto &[name, files] : cases) {
        serve(name, {{u"formats"_s, formats(files)}});
        Tvideo_downloader &item = open(name);
        item.set_autostart(true);
        EXPECT_TRUE(reaches(item, yst_download_failed)) << qPrintable(name);
        EXPECT_EQ(item.download_stop_reason(), ydsr_no_av_content) << story(item);
    }
    // Nothing may be left in the target folder after the three failures, not even a partial file.
    EXPECT_EQ(all_in(target()), QStringList());

    // small.mp4 has no false answer, so the film itself is good. A false cover must not fail the
    // download: the item finishes and records "nothumb" instead of a path.
    serve(u"Cover"_s, {{u"formats"_s, formats({u"small.mp4"_s})}, {u"thumbnail"_s, address(u"cover.jpg"_s)}});
    Tvideo_downloader &item = open(u"Cover"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(item.progress().thumbnail_fqpath, u"nothumb"_s);
}

TEST_F(RightFile, APageThatNamesItsFormatsAnewGivesTheSameChoice)
{
    QJsonArray all = formats({u"sound.m4a"_s, u"small.mp4"_s, u"video.mp4"_s});
    serve(u"Clip"_s, {{u"formats"_s, all}});
    Tvideo_downloader &item = analysed(u"Clip"_s);
    // With false the choice is only noted. The run starts further down, after the page has been
    // read again.
    item.select_download_ids(u"video.mp4+sound.m4a"_s, false);
    // The last format is video.mp4. It keeps everything but its id, so the chosen id no longer
    // exists on the page and the choice has to be carried over by what the format is.
    QJsonObject video = all.last().toObject();
    video["format_id"_L1] = u"hls-1390"_s;
    all.replace(all.size() - 1, video);
    serve(u"Clip"_s, {{u"formats"_s, all}});
    item.start_get_infos(true);
    ASSERT_TRUE(eventually([&] { return item.progress().user_format.contains("hls-1390"_L1); }))
        << qPrintable(item.progress().user_format);

    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    EXPECT_EQ(count_frames(item.final_path()), clip_frames) << "or it is the sound alone";
}

TEST_F(RightFile, EachChoiceGivesItsOwnFile)
{
    // One item delivers three times under the title Clip, and each result has to keep its own
    // content beside the others.
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.select_download_ids(u"clip.webm"_s, true);
    ASSERT_TRUE(reaches(item, yst_done));

    // Its working file stays after the conversion.
    item.set_target_container(tgc_mkv);
    item.select_download_ids(u"small.mp4"_s, true);
    ASSERT_TRUE(reaches(item, yst_done));

    item.set_target_container(tgc_remux);
    // The working file of small.mp4 is still there, and it must not be passed off as this choice.
    item.select_download_ids(u"clip.mp4"_s, true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(all_in(target()), (QStringList{u"Clip.mkv"_s, u"Clip.mp4"_s, u"Clip.webm"_s}));
    EXPECT_TRUE(is_same(target(u"Clip.webm"_s), u"clip.webm"_s));
    EXPECT_TRUE(is_same(target(u"Clip.mp4"_s), u"clip.mp4"_s));
    EXPECT_EQ(count_frames(target(u"Clip.mkv"_s)), clip_frames);

    // Nothing is started here: the item finds its earlier Clip.webm and is done at once.
    item.select_download_ids(u"clip.webm"_s, false);
    EXPECT_EQ(item.state(), yst_done) << "that one it has delivered";
}

TEST_F(RightFile, SomebodyElsesFileMakesNothingDone)
{
    // Both names are taken by bytes that are no film, so an item that looked only at names would
    // believe its work done.
    const QByteArray other(5000, 'x');
    for (const QString &name : {u"Clip.mp4"_s, u"Clip.mkv"_s})
        ASSERT_TRUE(TFile::WriteBytes(target(name), other));
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.select_download_ids(u"clip.mp4"_s, true);
    // The item doesn't finish by itself: it reports the occupied path and waits. What is stored
    // must not say done, or a later load would take the stranger's file for its own.
    ASSERT_TRUE(eventually([&] { return problem.has_value(); })) << story(item);
    EXPECT_EQ(problem->target, target(u"Clip.mp4"_s));
    EXPECT_EQ(repo.surroundings().storage.load(item.download_id())->state, yst_info_avail);

    // Another path settles the conflict. The film goes there and the file in the way keeps its
    // bytes.
    ASSERT_TRUE(item.deliver_to(target(u"Mine.mp4"_s)));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_same(target(u"Mine.mp4"_s), u"clip.mp4"_s));
    EXPECT_EQ(content(target(u"Clip.mp4"_s)), other);
    EXPECT_EQ(repo.surroundings().storage.load(item.download_id())->state, yst_done);
}

TEST_F(RightFile, AnOddAddressGetsASafeAndFittingExtension)
{
    // The query belongs to the key. The address ends in no media extension, so .mp4 in the
    // expected name get.mp4 has to come from what arrived.
    server.special["/get.php?id=5"] = server.file_at("/clip.mp4");
    server.special["/book.m4b"] = server.file_at("/sound.m4a");
    Tvideo_downloader &script = add(u"get.php?id=5"_s);
    Tvideo_downloader &book = add(u"book.m4b"_s);
    for (Tvideo_downloader *item : {&script, &book})
        item->set_autostart(true);
    ASSERT_TRUE(reaches(script, yst_done) && reaches(book, yst_done));
    EXPECT_TRUE(is_same(target(u"get.mp4"_s), u"clip.mp4"_s)) << qPrintable(script.final_path());
    EXPECT_TRUE(is_same(book.final_path(), u"sound.m4a"_s));
    // Both extensions suit this sound, so the test doesn't insist on one of them.
    EXPECT_TRUE(book.final_path().endsWith(".m4b"_L1) || book.final_path().endsWith(".m4a"_L1));
}

TEST_F(RightFile, ASubtitleIsWaitedForOrMissedAloud)
{
    const auto file = [this](const QString &name) {
        return QJsonArray{QJsonObject{{u"ext"_s, u"vtt"_s}, {u"url"_s, address(name)}}};
    };
    serve(u"Talk"_s,
          {{u"formats"_s, formats({u"clip.mp4"_s})},
           {u"subtitles"_s, QJsonObject{{u"en"_s, file(u"en.vtt"_s)}, {u"fr"_s, file(u"gone.vtt"_s)}}}});
    Tvideo_downloader &item =
        *repo.create_downloader({.url = address(u"pages/Talk"_s), .headers = u"X-Key: 1\r\n"_s}).item;
    // It comes late, and only with the request's headers. Nobody asks for it for ever.
    int refusals = 0;
    // The first request is refused if it comes before postprocessing, since refusals is then 0,
    // and later ones are served. Once the item is in the postprocess queue the counter no longer
    // matters. The x-key header is needed either way.
    server.special["/en.vtt"] = [&](const HttpRequest &request) {
        const bool is_served =
            (item.in_postprocess_queue() || refusals++ > 0) && request.headers.contains("x-key");
        return is_served ? server.file(request) : http_answer("403 Forbidden", "Content-Length: 0\r\n", {});
    };
    item.set_subtitle_languages(u"en fr"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_postprocess_failed));
    EXPECT_TRUE(item.lacks_subtitles());

    // The blocked queue holds the item before its conversion, so that the stop can be observed
    // there. Giving up the missing French leaves "en", and the stopped state shows that the film
    // need not be fetched again.
    repo.surroundings().convert_queue.set_blocked(true);
    EXPECT_TRUE(item.reset_error_state(true, true));
    EXPECT_EQ(item.subtitle_languages(), u"en"_s);
    item.stop_async();
    EXPECT_EQ(item.state(), yst_postprocess_stopped);
    repo.surroundings().convert_queue.set_blocked(false);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    const QJsonObject facts = probe(item.final_path());
    // Streams 0 and 1 are picture and sound. mov_text is the form in which an MP4 file holds text
    // subtitles.
    EXPECT_EQ(facts["streams"_L1][2]["codec_name"_L1].toString(), u"mov_text"_s);
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
}

TEST_F(RightFile, ASubtitleThatTheFileCannotHoldIsMissedAloud)
{
    run_ffmpeg(media(), u"-i clip.mp4 -c copy clip.flv"_s);
    // Two subtitles that arrive but yield no line: a document that breaks off before its closing
    // tags, and one that holds only a NOTE, which is a comment in WebVTT.
    server.special["/cut.dfxp"] = [](const HttpRequest &) { return http_ok("<tt><p end='1s'>Hello</p>"); };
    server.special["/none.vtt"] = [](const HttpRequest &) { return http_ok("WEBVTT\n\nNOTE no speech\n"); };
    // Each case gives the film, the kind of subtitle, its address and a piece of the expected
    // message. The kind also names the page, so no two cases may share one.
    const std::tuple<QString, QString, QString, QLatin1StringView> cases[] = {
        {u"clip.mp4"_s, u"json3"_s, u"en.vtt"_s, "json3) can't be put"_L1},
        {u"clip.mp4"_s, u"dfxp"_s, u"cut.dfxp"_s, "dfxp) has no line"_L1},
        {u"clip.flv"_s, u"vtt"_s, u"en.vtt"_s, "vtt) can't be put"_L1},
        {u"clip.mp4"_s, u"srt"_s, u"none.vtt"_s, "srt) has no line"_L1},
    };
    for (const auto &[file, kind, subtitle, message] : cases) {
        const QJsonArray files{QJsonObject{{u"ext"_s, kind}, {u"url"_s, address(subtitle)}}};
        serve(kind, {{u"formats"_s, formats({file})}, {u"subtitles"_s, QJsonObject{{u"en"_s, files}}}});
        Tvideo_downloader &item = open(kind);
        item.set_subtitle_languages(u"en"_s);
        item.set_autostart(true);
        // The film is delivered all the same. The loss shows in the fault and in the log.
        ASSERT_TRUE(reaches(item, yst_done));
        EXPECT_EQ(count_frames(item.final_path()), clip_frames);
        EXPECT_EQ(item.fault(), MediaFault::omits_subtitles);
        EXPECT_TRUE(item.log().log_generate_report(false).contains(message));
    }
}

TEST_F(RightFile, ASubtitleThatTakesLongerThanTheVideoIsInIt)
{
    Tvideo_downloader &item = add(u"subtitles.html"_s);
    // The answer is held back until the item waits for postprocessing, so the subtitle arrives
    // after the film.
    server.special["/en.vtt"] = [&](const HttpRequest &request) {
        const HttpAnswer answer = server.file(request);
        eventually([&] { return item.in_postprocess_queue(); });
        return answer;
    };
    item.set_subtitle_languages(u"en"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    const QJsonObject facts = probe(item.final_path());
    EXPECT_EQ(facts["streams"_L1][2]["codec_name"_L1].toString(), u"mov_text"_s);
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    EXPECT_EQ(item.fault(), MediaFault::none);
}

TEST_F(RightFile, EvenLoudnessKeepsTheKindAndTheRateOfASound)
{
    // ffmpeg applies output options to the next file only, hence -vn before each of the two.
    run_ffmpeg(media(), u"-i clip.mp4 -vn wave.wav -vn -c:a libvorbis song.ogg"_s);
    // Decodes to one channel with one byte per sample, so the size of the file is the number of
    // samples: a second at 44,100 Hz gives 44,100 bytes.
    const auto samples = [this](const QString &path) {
        run_ffmpeg(folder.path(), u"-i %1 -ac 1 -f u8 samples"_s.arg(path));
        return int(content(folder.filePath(u"samples"_s)).size());
    };
    for (const auto &[file, codec] :
         {std::pair{u"wave.wav"_s, u"pcm_s16le"_s}, {u"song.ogg"_s, u"vorbis"_s}}) {
        Tvideo_downloader &item = add(file);
        item.set_audio_normalize(true);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done));
        // An unchanged file would pass the checks below, so this one shows that the sound was
        // worked on.
        EXPECT_FALSE(is_same(target(file), file));
        const QJsonObject facts = probe(target(file));
        EXPECT_EQ(facts["streams"_L1][0]["codec_name"_L1].toString(), codec);
        EXPECT_EQ(facts["streams"_L1][0]["sample_rate"_L1].toString(), u"44100"_s);
        EXPECT_NEAR(samples(target(file)), samples(media() + u'/' + file), 2048); // a block of the codec
    }
}

TEST_F(RightFile, MusicKeepsItsCoverInAContainerThatTakesItFromAFileOnly)
{
    // The cover is a picture stream marked as attached, not a film. After the change to Matroska
    // it must still be there beside the sound.
    run_ffmpeg(media(),
               u"-i sound.m4a -i cover.jpg -map 0 -map 1 -c copy -disposition:v attached_pic song.m4a"_s);
    Tvideo_downloader &item = add(u"song.m4a"_s);
    item.set_target_container(tgc_mkv);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    const QJsonObject facts = probe(item.final_path());
    EXPECT_EQ(facts["streams"_L1][0]["codec_name"_L1].toString(), u"aac"_s);
    EXPECT_EQ(facts["streams"_L1][1]["codec_name"_L1].toString(), u"mjpeg"_s);
    EXPECT_EQ(facts["streams"_L1][1]["width"_L1].toInt(), 320);
}

TEST_F(RightFile, ANameThatIsGivenDuringTheAnalysisStays)
{
    Tvideo_downloader &item = open(u"Clip"_s);
    item.set_autostart(true);
    // The name has to be given while the page is being read, because the title found there could
    // then overwrite it.
    ASSERT_TRUE(eventually([&] { return item.state() == yst_info_fetching; }));
    item.set_final_name(u"Mine"_s);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(all_in(target()), QStringList{u"Mine.mp4"_s});
}

TEST_F(RightFile, RetryTakesAWorkingFolderThatWasMended)
{
    // No folder can be made under /proc, so the working folder is unusable. The error is expected
    // at once, without waiting.
    repo.surroundings().storage.working_folder = u"/proc/nowhere"_s;
    Tvideo_downloader &item = open(u"Clip"_s);
    item.set_autostart(true);
    ASSERT_EQ(item.state(), yst_access_error);
    use_folder(folder.path());
    // The error has to be cleared before the item can start again in the mended folder.
    EXPECT_TRUE(item.reset_error_state(true));
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
}

TEST_F(RightFile, ADamagedDocumentIsFetchedAnew)
{
    Tvideo_downloader &first = analysed(u"Clip"_s);
    // The path is taken before the item is deleted. The document itself outlives that call, as it
    // is read and rewritten below.
    const QString path = repo.surroundings().storage.info_path(first.download_id());
    first.delete_item(false, false);
    QJsonObject page = QJsonDocument::fromJson(content(path)).object();
    // The JSON stays readable but two values have the wrong type, a number and a string where
    // lists or objects belong. Only a look at the content can reveal the damage.
    page["thumbnails"_L1] = 5;
    page["subtitles"_L1] = u"none"_s;
    ASSERT_TRUE(TFile::WriteBytes(path, QJsonDocument(page).toJson()));

    Tvideo_downloader &item = open(u"Clip"_s);
    ASSERT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    // A film alone would not show where the page came from. This tells that the damaged document
    // was not used.
    EXPECT_FALSE(item.is_from_cache());
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
}

} // namespace

/*
 * Records live streams from a test HTTP server and checks the files that come out. A test first
 * sets the answers in server.special or through serve, then records either with an item in this
 * process or with a separate driver process that is ended by a signal. For an item,
 * set_autostart(true) begins the recording and set_autostart(false) ends it, after which the item
 * has to reach yst_done with a playable file. Progress is judged from outside, by the requests for
 * .ts pieces or by the size of the working files. The checks ask for less than was requested,
 * because the last pieces may not have reached the file.
 */
#include "core/files/file_content.h"
#include "engine/item/work_state.h"
#include "tests/end_to_end/engine/site_test.h"

#include <csignal>

namespace {

// A piece stands for one second of picture: expect_recording uses the same number of pieces for
// the frames (times 25) and for the least duration in seconds.
constexpr int frames_of_piece = 25;

class Recordings : public SiteTest {
protected:
    // Tests that need other formats call serve again with the same name before they start
    // anything.
    Recordings() { serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, live_formats()}}); }

    // Counts requests, not distinct files, so a piece that is asked for twice counts twice.
    qsizetype served_pieces() const
    {
        return std::ranges::count_if(server.requests,
                                     [](const HttpRequest &request) { return request.path.endsWith(".ts"); });
    }
    // Counts from the requests made so far, so it can be used again for a later recording in the
    // same test: with 14 requests before, the default waits for the 26th. A piece that was
    // requested need not be written yet, which is why callers that wait for 12 expect only 8 in
    // the file.
    bool records_a_while(int pieces = 12)
    {
        const qsizetype before = served_pieces();
        return eventually([&] { return served_pieces() >= before + pieces; });
    }
    // A kill takes the seconds along that ffmpeg has not written yet.
    void expect_recording(const QString &path, int pieces) const
    {
        EXPECT_EQ(container_of(path), path.endsWith(".mkv"_L1) ? u"matroska"_s : u"mov"_s);
        EXPECT_GE(count_frames(path), pieces * frames_of_piece);
        // The probe gives the duration as a string. If it is missing, the conversion yields 0 and
        // the check fails.
        const QJsonObject facts = probe(path);
        EXPECT_GE(facts["format"_L1]["duration"_L1].toString().toDouble(), pieces) << "it was not finished";
    }
};

TEST_F(Recordings, TheSecondIsAnotherThanTheFirst)
{
    // The same base name with another ending is taken already. The first recording must still get
    // First.mp4, and this file counts as one of the three at the end.
    ASSERT_TRUE(TFile::WriteBytes(target(u"First.mkv"_s), QByteArray(5000, 'x')));
    Tvideo_downloader &item = analysed(u"live"_s);
    item.set_target_container(tgc_mp4);
    item.set_final_name(u"First"_s);
    int pieces_before = 0; // the second is made longer, so that the first can't pass for it
    for (const bool is_first : {true, false}) {
        item.set_autostart(true);
        ASSERT_TRUE(records_a_while(pieces_before + 12)) << story(item);
        item.set_autostart(false);
        ASSERT_TRUE(reaches(item, yst_done));
        EXPECT_EQ(item.final_path() == target(u"First.mp4"_s), is_first) << "that name was for one";
        expect_recording(item.final_path(), pieces_before + 8);
        // The real length of the first recording sets the bar for the second. If the first has 300
        // frames, that makes 12 pieces, so the next round waits for 24 and expects at least 20.
        pieces_before = count_frames(item.final_path()) / frames_of_piece;
    }
    EXPECT_EQ(all_in(target()).size(), 3);
}

TEST_F(Recordings, OneWhosePlaylistStandsStillEndsSoon)
{
    // Holds the newest playlist that was served. The handler dereferences it once stands_still is
    // set, so at least one playlist must have gone out before; records_a_while sees to that.
    std::optional<HttpAnswer> last;
    bool stands_still = false;
    // The init capture copies the handler that was there before, so the new one can still call it
    // after taking its place.
    server.special["/air.m3u8"] = [&, answer = server.special["/air.m3u8"]](const HttpRequest &request) {
        if (!stands_still)
            last = answer(request);
        return *last;
    };
    Tvideo_downloader &item = analysed(u"live"_s);
    item.set_autostart(true);
    ASSERT_TRUE(records_a_while()) << story(item);
    stands_still = true;
    // A playlist without new pieces must not end the recording by itself, so the item has to stay
    // in yst_downloading for the whole five seconds.
    EXPECT_FALSE(wait_for([&] { return item.state() != yst_downloading; }, std::chrono::seconds(5)))
        << "it waits for more";
    QElapsedTimer time;
    time.start();
    item.set_autostart(false);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_LT(time.elapsed(), 20'000) << "ffmpeg was killed for want of an answer";
    expect_recording(item.final_path(), 8);
}

TEST_F(Recordings, OneThatWasCutWithItsSoundInAnotherFileHasBoth)
{
    // Splits the clip into one file with only the picture and one with only the sound, to stand
    // for two streams that were fetched apart.
    run_ffmpeg(media(), u"-i clip.mp4 -an -c copy video.ts -vn -c copy sound.ts"_s);
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, formats({u"sound.ts"_s, u"video.ts"_s})}});
    const ItemStorage &storage = repo.surroundings().storage;
    const ItemRecordPtr cut = storage.load(analysed(u"live"_s).download_id());
    // The driver is another process and learns from the stored record that this download had
    // begun, so the change has to be saved before it starts.
    note_download_begun(cut->progress);
    ASSERT_TRUE(storage.save_progress(*cut));
    // As yt-dlp leaves streams that it fetches by itself.
    const QString base = storage.working_folder + u'/' + cut->id;
    // The picture is there under its finished name while the sound still ends in .part, as if the
    // cut came in the middle of the sound. Both must be used: the result needs the full
    // clip_frames and an aac stream.
    ASSERT_TRUE(QFile::copy(media() + "/video.ts"_L1, base + ".fvideo.ts.ts"_L1));
    ASSERT_TRUE(QFile::copy(media() + "/sound.ts"_L1, base + ".fsound.ts.ts.part"_L1));

    ASSERT_TRUE(ends(*start_driver(u"live"_s, {u"wait"_s})));
    ASSERT_EQ(all_in(target()).size(), 1);
    const QString path = target(all_in(target()).first());
    EXPECT_EQ(count_frames(path), clip_frames);
    const QJsonObject facts = probe(path);
    EXPECT_EQ(facts["streams"_L1][1]["codec_name"_L1].toString(), u"aac"_s);
}

TEST_F(Recordings, ABarePlaylistIsRecordedWithTheCookiesThatItWasFoundWith)
{
    // Refuses the playlist unless both cookies arrive, so a recording that drops one of them on
    // any request for it gets no further pieces listed.
    server.special["/air.m3u8"] = [answer = server.special["/air.m3u8"]](const HttpRequest &request) {
        const QByteArray cookies = request.headers.value("cookie");
        return cookies.contains("id=1") && cookies.contains("play=2")
                   ? answer(request)
                   : http_answer("403 Forbidden", "Content-Length: 0\r\n", {});
    };
    Tvideo_downloader &item =
        *repo.create_downloader({.url = address(u"air.m3u8"_s), .headers = u"Cookie:id=1; play=2\r\n"_s})
             .item;
    item.set_autostart(true);
    ASSERT_TRUE(records_a_while()) << story(item);
    EXPECT_TRUE(item.is_live());
    item.set_autostart(false);
    ASSERT_TRUE(reaches(item, yst_done));
    expect_recording(item.final_path(), 8);
}

TEST_F(Recordings, WhereAReceivedPageIsOutOfDateTheSiteIsAsked)
{
    // The request is taken by value so that its path can be set back to the plain one. The former
    // handler then answers the same for either query.
    const auto on_air = [answer = server.special["/air.m3u8"]](HttpRequest request) {
        request.path = "/air.m3u8";
        return answer(request);
    };
    const QByteArray page = "<title>Air</title><video src='/air.m3u8?s=1'></video>";
    // The site now names s=2 while the received page still names s=1. The replacement works on a
    // copy, since the captured page is const.
    server.special["/air.html"] = [page](const HttpRequest &) {
        return http_ok(QByteArray(page).replace("=1", "=2"));
    };
    server.special["/air.m3u8?s=1"] = server.special["/air.m3u8?s=2"] = on_air;
    Tvideo_downloader &item =
        *repo.create_downloader({.url = address(u"air.html"_s), .origin = request_origin_radar}).item;
    // The handler returns a whole HTTP answer, so the headers before #EXTM3U are cut off to leave
    // the playlist as a browser would hand it over.
    const QByteArray playlist = on_air({}).bytes;
    item.set_received({{item.url(), u"text/html"_s, page},
                       {address(u"air.m3u8?s=1"_s), u"application/vnd.apple.mpegurl"_s,
                        playlist.mid(playlist.indexOf("#EXTM3U"))}});
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_avail));
    // From here on the address in the received page is refused. Pieces can only come if the page
    // is fetched again and s=2 is taken from it.
    server.special["/air.m3u8?s=1"] = [](const HttpRequest &) { return refusal("403 Forbidden"); };
    item.set_autostart(true);
    ASSERT_TRUE(records_a_while()) << story(item);
    item.set_autostart(false);
    EXPECT_TRUE(reaches(item, yst_done));
}

TEST_F(Recordings, AStationThatNobodyCallsLiveIsRecordedWhenItIsStopped)
{
    // The clip is played 20 times. song.mp3 keeps the Xing header, which can tell the length of an
    // MP3, and radio.mp3 is written without it.
    run_ffmpeg(media(), u"-stream_loop 19 -i clip.mp4 -vn song.mp3 -vn -write_xing 0 radio.mp3 "
                        "-vn -c:a libvorbis radio.ogg"_s);
    const auto answer = [&](const QString &name, const QByteArray &type, bool close) {
        // The sound is read once, when the handler is made. Capturing by value matters because
        // type refers to a temporary of the caller, which is gone when a request comes.
        return [=, sound = content(media() + u'/' + name)](const HttpRequest &request) {
            const QByteArray body = request.method == "HEAD" ? QByteArray() : sound;
            return http_answer("200 OK", "Content-Type: " + type + "\r\n", body, close || body.isEmpty());
        };
    };
    server.special["/radio.mp3"] = answer(u"radio.mp3"_s, "audio/mpeg", false);
    server.special["/radio.ogg"] = answer(u"radio.ogg"_s, "application/ogg", false);
    server.special["/script.mp3"] = answer(u"radio.mp3"_s, "audio/mpeg", true);
    Tvideo_downloader &station = add(u"radio.mp3"_s);
    // The second round must add a file beside the first one and not replace it: one match after
    // round 1, two after round 2.
    for (int count = 1; count <= 2; ++count) {
        station.set_autostart(true);
        ASSERT_TRUE(eventually([&] { return QFileInfo(station.progress().workfile_path).size() > 10'000; }))
            << story(station);
        EXPECT_TRUE(station.is_live());
        station.set_autostart(false);
        ASSERT_TRUE(reaches(station, yst_done));
        EXPECT_EQ(container_of(station.final_path()), u"mp3"_s);
        EXPECT_GT(probe(station.final_path())["format"_L1]["duration"_L1].toString().toDouble(), 2);
        EXPECT_EQ(all_in(target()).filter(QRegularExpression(u"^radio 20.*\\.mp3$"_s)).size(), count)
            << qPrintable(all_in(target()).join(u'\n'));
    }

    // Both stations have to be recording at the same time when StopAllDownload is called.
    repo.surroundings().download_queue.set_running_max(2);
    Tvideo_downloader &other = add(u"radio.ogg"_s);
    for (Tvideo_downloader *item : {&station, &other}) {
        item->set_autostart(true);
        ASSERT_TRUE(eventually([&] { return QFileInfo(item->progress().workfile_path).size() > 10'000; }));
    }
    repo.StopAllDownload();
    ASSERT_TRUE(reaches(station, yst_done) && reaches(other, yst_done));
    EXPECT_EQ(container_of(station.final_path()), u"mp3"_s) << "at the end of the program too";
    EXPECT_EQ(container_of(other.final_path()), u"ogg"_s) << "though the page doesn't tell that it is sound";
    // The files below are still to be analysed, so the info queue must not stay blocked after
    // StopAllDownload.
    repo.surroundings().info_queue.set_blocked(false);

    server.special["/song.mp3"] = answer(u"song.mp3"_s, "audio/mpeg", false);
    server.special["/slow.mp4"] = [this](const HttpRequest &request) {
        const bool is_head = request.method == "HEAD";
        return http_answer("200 OK", "Content-Type: video/mp4\r\n",
                           is_head ? QByteArray() : content(media() + "/clip.mp4"_L1), is_head);
    };
    // Each of these lacks something that marks the station: script.mp3 has the same bytes as
    // radio.mp3 but is answered with close set, song.mp3 has the Xing header, and slow.mp4 is
    // video.
    for (const QString &ending : {u"script.mp3"_s, u"song.mp3"_s, u"slow.mp4"_s}) {
        Tvideo_downloader &file = add(ending);
        file.start_get_infos();
        ASSERT_TRUE(reaches(file, yst_info_avail));
        EXPECT_FALSE(file.is_live()) << qPrintable(ending);
    }
}

TEST_F(Recordings, ALiveManifestOnAPageIsLive)
{
    // This playlist only points to a variant and says nothing about being live itself. That can be
    // seen only in air.m3u8, which it names.
    server.special["/live.m3u8"] = [](const HttpRequest &) {
        return http_ok("#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=900000,RESOLUTION=320x240\nair.m3u8\n");
    };
    const QByteArray manifest = content(media() + "/clip.mpd"_L1);
    // In a DASH manifest the type "dynamic" marks a live presentation, so changing this one
    // attribute turns the clip's manifest into a live one.
    server.special["/live.mpd"] = [manifest](const HttpRequest &) {
        return http_ok(QByteArray(manifest).replace("type=\"static\"", "type=\"dynamic\""));
    };
    for (const QString &name : {u"live.mpd"_s, u"live.m3u8"_s}) {
        const QString page = name + ".html"_L1;
        server.special['/' + page.toUtf8()] = [name](const HttpRequest &) {
            return http_answer("200 OK", "Content-Type: text/html\r\n",
                               "<title>Show</title><video src='" + name.toUtf8() + "'></video>");
        };
        Tvideo_downloader &item = add(page);
        item.start_get_infos();
        ASSERT_TRUE(reaches(item, yst_info_avail));
        EXPECT_TRUE(item.is_live()) << qPrintable(name);
    }
}

// One way in which the driver process is ended. After SIGTERM the same process has to finish the
// file; after SIGKILL it can't, and a second driver does it.
struct End {
    const char *name;
    int signal;
    bool has_cookie; // then yt-dlp is asked first
};

class RecordingAtTheEnd : public Recordings, public testing::WithParamInterface<End> {
protected:
    // Starts a driver, waits until records() is true, sends the signal and checks the one file
    // that results. The ASSERTs leave only this function and not the calling test, so tests call
    // it as their last step.
    void expect_arrival(const std::function<bool()> &records)
    {
        const End &end = GetParam();
        const QStringList options = end.has_cookie ? QStringList{u"cookie"_s} : QStringList();
        auto driver = start_driver(u"live"_s, options);
        ASSERT_TRUE(records());
        ::kill(pid_t(driver->processId()), end.signal);
        ASSERT_TRUE(ends(*driver));
        // Checked before a second driver starts, so even a killed process, which had no chance to
        // tidy up, must have left nothing here.
        EXPECT_EQ(all_in(runtime_folder()), QStringList()) << "no file may keep the cookie";
        if (end.signal == SIGKILL) {
            driver = start_driver(u"live"_s, options + QStringList{u"wait"_s});
            ASSERT_TRUE(ends(*driver));
        }
        // Read from the driver that finished the recording, which after SIGKILL is the second one.
        EXPECT_EQ(driver->readLine(), "done\n");
        ASSERT_EQ(all_in(target()).size(), 1);
        const QString path = target(all_in(target()).first());
        expect_recording(path, end.signal == SIGKILL ? 4 : 8);
        const QJsonObject facts = probe(path);
        EXPECT_EQ(facts["streams"_L1][1]["codec_name"_L1].toString(), u"aac"_s);
    }

    // For streams whose progress can't be told well from the number of .ts requests. Sorting by
    // size puts the largest file first, and it must exceed 4 << 20 = 4194304 bytes. In an empty
    // folder value(0) gives a default entry of size 0, so the wait goes on.
    bool writes_a_while() const
    {
        const QString work = folder.filePath(u"work"_s);
        return eventually(
            [&] { return QDir(work).entryInfoList(QDir::Files, QDir::Size).value(0).size() > 4 << 20; });
    }
};

TEST_P(RecordingAtTheEnd, Arrives)
{
    expect_arrival([this] { return records_a_while(); });
}

TEST_P(RecordingAtTheEnd, OfTwoStreamsHasPictureAndSound)
{
    // Picture and sound become separate playlists of pieces of about a second. A list size of 0
    // keeps all pieces in the playlist instead of only the newest.
    run_ffmpeg(media(), u"-stream_loop 39 -i clip.mp4 -an -c copy -hls_time 1 -hls_list_size 0 video.m3u8 "
                        "-vn -c copy -hls_time 1 -hls_list_size 0 sound.m3u8"_s);
    serve(u"live"_s,
          {{u"is_live"_s, true}, {u"formats"_s, live_formats({u"sound.m3u8"_s, u"video.m3u8"_s})}});
    expect_arrival([this] { return writes_a_while(); });
}

// A fixture of its own, so that its test can be instantiated with fewer ends than the tests of
// RecordingAtTheEnd.
class RecordingOfPlainStreams : public RecordingAtTheEnd {};

TEST_P(RecordingOfPlainStreams, DoesNotWaitWithTheSoundForTheEndOfThePicture)
{
    // Each stream is one long file here, not a playlist. If the sound were fetched only after the
    // picture, a kill in between would leave none of it, and the aac check in expect_arrival would
    // fail.
    run_ffmpeg(media(), u"-stream_loop 9 -i clip.mp4 -an -c copy video.ts -vn -c copy sound.ts"_s);
    for (const char *path : {"/video.ts", "/sound.ts"})
        server.special[path] = [](const HttpRequest &request) {
            return http_answer("200 OK", {}, content(media() + QString::fromUtf8(request.path)), false);
        };
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, formats({u"sound.ts"_s, u"video.ts"_s})}});
    expect_arrival([this] { return writes_a_while(); });
}

// GoogleTest accepts only letters, digits and underscores in these names and wants them unique
// within a suite, so each End needs a name of that kind.
const auto name_of_end = [](const auto &tested) { return tested.param.name; };

INSTANTIATE_TEST_SUITE_P(OfTheProgram, RecordingAtTheEnd,
                         testing::Values(End{"closed", SIGTERM, false}, End{"killed", SIGKILL, false},
                                         End{"closed_with_cookie", SIGTERM, true},
                                         End{"killed_with_cookie", SIGKILL, true}),
                         name_of_end);
INSTANTIATE_TEST_SUITE_P(OfTheProgram, RecordingOfPlainStreams,
                         testing::Values(End{"killed_with_cookie", SIGKILL, true}), name_of_end);

} // namespace

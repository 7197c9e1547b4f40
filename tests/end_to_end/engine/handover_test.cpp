/*
 * Downloads films and subtitles that come as lists of pieces, enciphered, cut to a section or over
 * a foreign protocol, and checks that they arrive whole, mostly by counting frames or reading
 * streams. ffmpeg makes the lists in the media folder, serve_film puts them on a page with the
 * protocol that yt-dlp passes on, start sets an item going, and end_of waits for success or
 * failure. Several tests then mend what the server sends and revive the same item with
 * reset_error_state(true). Two others note all command lines at each guarded request, to search
 * them for secrets.
 */
#include "core/files/file_content.h"
#include "core/log/log.h"
#include "tests/end_to_end/engine/site_test.h"

// Streams that yt-dlp can't fetch by itself, and would hand over to an ffmpeg of its own.

namespace {

const QByteArray token = "token-7c2e";
const QByteArray cookie = "cookie-7c2e";
const QByteArray key = "0123456789abcdef";

class HandedOver : public SiteTest {
protected:
    // yt-dlp passes this protocol on at once, unlike "m3u8_native".
    void serve_film(const QStringList &lists)
    {
        QJsonArray all;
        for (const QJsonValue entry : formats(lists)) {
            QJsonObject format = entry.toObject();
            format["protocol"_L1] = u"m3u8"_s;
            all += format;
        }
        serve(u"film"_s, {{u"formats"_s, all}});
    }

    Tvideo_downloader &start(const TFullRequest &request)
    {
        Tvideo_downloader &item = *repo.create_downloader(request).item;
        item.set_autostart(true);
        return item;
    }
    Tvideo_downloader &start_film() { return start({.url = address(u"pages/film"_s)}); }

    // Its pieces are enciphered with "locked.key".
    QByteArray locked_list() const
    {
        EXPECT_TRUE(TFile::WriteBytes(media() + "/locked.key"_L1, key));
        // key_info holds first the key's address as the list shall name it, then the file ffmpeg
        // reads it from; both are the same here, as the list lies in the same folder.
        EXPECT_TRUE(TFile::WriteBytes(media() + "/key_info"_L1, "locked.key\nlocked.key\n"));
        run_ffmpeg(media(), u"-i clip.mp4 -c copy -hls_time 1 -hls_playlist_type vod "
                            "-hls_key_info_file key_info locked.m3u8"_s);
        return content(media() + "/locked.m3u8"_L1);
    }

    static eydl_state end_of(const Tvideo_downloader &item)
    {
        // Stops at either end, so a test that expects success fails at once with the actual state
        // instead of waiting out the time. If neither comes, the state reached by then is
        // returned.
        eventually([&] { return item.state() == yst_done || in_error_state(item.state()); });
        return item.state();
    }
};

TEST_F(HandedOver, WhatRadarFoundArrivesAndNoCommandLineHasItsSecrets)
{
    // ffmpeg can't write pieces of that method, but to name it is enough for yt-dlp.
    const QByteArray list =
        locked_list().replace("#EXT-X-KEY", "#EXT-X-KEY:METHOD=SAMPLE-AES,URI=\"unused\"\n#EXT-X-KEY");

    // Whoever asks is running at that moment.
    QByteArray command_lines;
    const auto with_cookie = [&](const HttpRequest &request) {
        command_lines += all_command_lines();
        if (request.headers.value("cookie") != "id=" + cookie)
            return refusal("403 Forbidden");
        return request.path.contains(".m3u8")
                   ? http_answer("200 OK", "Content-Type: application/vnd.apple.mpegurl\r\n", list)
                   : server.file(request);
    };
    // The list, its key and a piece all want the cookie, so it has to go along with each request
    // and not only with the first.
    for (const QByteArray &path : QByteArrayList{"/locked.m3u8?t=" + token, "/locked.key", "/locked1.ts"})
        server.special[path] = with_cookie;

    Tvideo_downloader &item = start({.url = address(u"locked.m3u8"_s) + "?t="_L1 + QString::fromLatin1(token),
                                     .headers = u"Cookie: id=%1\r\n"_s.arg(QString::fromLatin1(cookie)),
                                     .origin = request_origin_radar});
    ASSERT_EQ(end_of(item), yst_done) << story(item);
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    EXPECT_EQ(container_of(item.final_path()), u"mov"_s);

    // Without this the checks for the secrets would also pass if the lists of processes had been
    // taken at the wrong moments.
    EXPECT_TRUE(command_lines.contains(item.download_id().toLatin1() + ".copy.mp4")) << "ffmpeg was seen";
    const QByteArray shown =
        command_lines + program_log().log_generate_report(false).toUtf8() + story(item).data();
    EXPECT_FALSE(shown.contains(token));
    EXPECT_FALSE(shown.contains(cookie));
}

TEST_F(HandedOver, AKeyThatCannotBeOpenedFailsTheDownloadAndOneInTheListIsUsed)
{
    // With that method ffmpeg goes on without the key, and copies what it could not decipher.
    QByteArray list = content(media() + "/clip.m3u8"_L1);
    list.insert(list.indexOf("#EXTINF"), "#EXT-X-KEY:METHOD=SAMPLE-AES,URI=\"file:///key\"\n");
    // The list is captured by reference, so the one put together further down is served at the
    // same address after the reset.
    server.special["/keyed.m3u8"] = [&](const HttpRequest &) { return http_ok(list); };
    serve_film({u"keyed.m3u8"_s});
    Tvideo_downloader &item = start_film();
    ASSERT_EQ(end_of(item), yst_download_failed);
    EXPECT_EQ(all_in(target()), QStringList());

    list = locked_list().replace("locked.key", "data:text/plain;base64," + key.toBase64());
    ASSERT_TRUE(item.reset_error_state(true));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
}

TEST_F(HandedOver, PictureAndSoundArriveWholeThroughAnOutage)
{
    // One run writes two lists: options stand before the output they belong to, so -an leaves
    // video.m3u8 without sound and -vn leaves sound.m3u8 without picture.
    run_ffmpeg(media(), u"-i clip.mp4 -an -c copy -hls_time 1 -hls_playlist_type vod video.m3u8 "
                        "-vn -c copy -hls_time 1 -hls_playlist_type vod sound.m3u8"_s);
    serve_film({u"sound.m3u8"_s, u"video.m3u8"_s});
    // A refusal, an empty answer and one that breaks off after 1880 of 9000 bytes. The fourth
    // request gets the real piece, so the copy has to try at least four times.
    const HttpAnswer mishaps[] = {refusal("503 Service Unavailable"),
                                  {},
                                  http_answer("200 OK", "Content-Length: 9000\r\n", QByteArray(1880, 'G'))};
    std::size_t requests = 0;
    server.special["/video1.ts"] = [&](const HttpRequest &request) {
        return requests < std::size(mishaps) ? mishaps[requests++] : server.file(request);
    };
    Tvideo_downloader &item = start_film();
    ASSERT_EQ(end_of(item), yst_done) << story(item);
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    const QJsonObject facts = probe(item.final_path());
    EXPECT_EQ(facts["streams"_L1][1]["codec_name"_L1].toString(), u"aac"_s);
}

TEST_F(HandedOver, TheSoundArrivesAlsoBehindMegabytesOfPicture)
{
    // Noise without loss hardly compresses and the sound starts two seconds late, so megabytes of
    // picture come first. ffmpeg looks at a limited stretch to find the streams, and would miss a
    // sound that begins behind it.
    run_ffmpeg(
        media(),
        u"-i clip.mp4 -itsoffset 2 -i clip.mp4 -map 0:v -map 1:a -vf scale=320:240,noise=alls=99:allf=t "
        "-preset ultrafast -qp 0 -c:a copy -hls_playlist_type vod heavy.m3u8"_s);
    serve_film({u"heavy.m3u8"_s});
    Tvideo_downloader &item = start_film();
    ASSERT_EQ(end_of(item), yst_done) << story(item);
    const QJsonObject facts = probe(item.final_path());
    EXPECT_EQ(facts["streams"_L1][1]["codec_name"_L1].toString(), u"aac"_s);
}

TEST_F(HandedOver, APieceThatIsGoneFailsTheDownloadUntilItIsBack)
{
    serve_film({u"clip.m3u8"_s});
    // A gap in the middle must not pass for a finished film, so one missing piece fails the whole
    // and leaves the target folder empty.
    server.special["/clip1.ts"] = [](const HttpRequest &) { return refusal("404 Not Found"); };
    Tvideo_downloader &item = start_film();
    ASSERT_EQ(end_of(item), yst_download_failed);
    EXPECT_EQ(item.download_stop_reason(), ydsr_removed_content);
    EXPECT_EQ(all_in(target()), QStringList());

    server.special.remove("/clip1.ts");
    ASSERT_TRUE(item.reset_error_state(true));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    EXPECT_EQ(item.fault(), MediaFault::none);
}

TEST_F(HandedOver, AStoppedCopyTellsHowFarItWasAndIsNotTakenForTheWhole)
{
    run_ffmpeg(media(),
               u"-stream_loop 19 -i clip.mp4 -c copy -hls_time 1 -hls_playlist_type vod long.m3u8"_s);
    serve_film({u"long.m3u8"_s});
    // ffmpeg reports twice a second, but only while it gets something.
    server.special["/long20.ts"] = [&, requests = 0](const HttpRequest &request) mutable {
        // The refusals make the copy last long enough for a report, and the piece that follows
        // brings it out; the counter lives in the lambda itself.
        return ++requests <= 3 ? refusal("503 Service Unavailable") : server.file(request);
    };
    // This piece never comes, so the copy can't finish before it is stopped, which also holds the
    // progress under the 60 percent checked below.
    server.special["/long30.ts"] = [](const HttpRequest &) { return refusal("503 Service Unavailable"); };
    Tvideo_downloader &item = start_film();
    ASSERT_TRUE(eventually([&] { return item.percent() > 20; })) << story(item);
    EXPECT_LT(item.percent(), 60);
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));

    serve(u"film"_s, {{u"formats"_s, formats({u"long.m3u8"_s})}}); // now yt-dlp fetches it
    server.special.remove("/long30.ts");
    ASSERT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    // The loop adds 19 plays to the first, so 20 times the clip's frames; a half copy taken for
    // the whole would have fewer.
    EXPECT_EQ(count_frames(item.final_path()), 20 * clip_frames);
}

TEST_F(HandedOver, OnlyTheSectionThatThePageMeansArrives)
{
    // A key frame every 25 frames, which is one a second, gives a copy without encoding a place to
    // start each second.
    run_ffmpeg(media(), u"-stream_loop 9 -i clip.mp4 -an -g 25 -preset ultrafast -qp 0 video.whole.mp4"_s);
    run_ffmpeg(media(), u"-i video.whole.mp4 -c copy -seg_duration 1 video.whole.mpd -c copy -hls_time 1 "
                        "-hls_playlist_type vod -hls_segment_type fmp4 video.whole.m3u8"_s);
    // Its index is at its end, and only by trying does one learn that this server can seek.
    server.special["/video.whole.mp4"] = [&](const HttpRequest &request) {
        return request.headers.contains("range") ? server.file(request)
                                                 : http_ok(content(media() + "/video.whole.mp4"_L1));
    };
    const auto start_section = [&](const QString &kind, int from) -> Tvideo_downloader & {
        QJsonObject format = formats({u"video.whole."_s + kind}).first().toObject();
        format["ext"_L1] = u"mp4"_s;
        if (kind == "mpd"_L1)
            format["protocol"_L1] = u"http_dash_segments"_s;
        const QString name = kind + QString::number(from);
        serve(name,
              {{u"formats"_s, QJsonArray{format}}, {u"section_start"_s, from}, {u"section_end"_s, from + 4}});
        return start({.url = address(u"pages/"_s + name)});
    };
    for (const QString &kind : {u"mp4"_s, u"m3u8"_s, u"mpd"_s}) {
        SCOPED_TRACE(kind.toStdString());
        Tvideo_downloader &item = start_section(kind, 20);
        ASSERT_EQ(end_of(item), yst_done) << story(item);
        // Four seconds of 25 frames make 100; two more or fewer are allowed, as a cut needn't fall
        // exactly on a frame.
        EXPECT_NEAR(count_frames(item.final_path()), 4 * 25, 2);
        item.delete_item(true, true);
    }
    // The film ends before second 100, so not one frame falls into the section.
    EXPECT_EQ(end_of(start_section(u"m3u8"_s, 100)), yst_download_failed) << "nothing is no download";
}

TEST_F(HandedOver, ASubtitleInPiecesArrivesAndNoCommandLineHasItsToken)
{
    QByteArray command_lines;
    const auto serve_text = [&](const QByteArray &path, const QByteArray &text) {
        // The text is copied because the lambda outlives the call that hands it in, while the
        // command lines are shared by all three answers.
        server.special[path] = [&, text](const HttpRequest &request) {
            command_lines += all_command_lines();
            return request.headers.value("cookie") == "id=" + cookie ? http_ok(text)
                                                                     : refusal("403 Forbidden");
        };
    };
    serve_text("/en.m3u8?t=" + token, "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\none.vtt\n"
                                      "#EXTINF:1,\ntwo.vtt?n=2\n#EXT-X-ENDLIST\n");
    serve_text("/one.vtt", "WEBVTT\n\nSTYLE\n::cue { color: red }\n\n00:00.000 --> 00:01.000\nFirst\n\n");
    serve_text("/two.vtt?n=2", "WEBVTT\n\n00:01.000 --> 00:02.000\nSecond\n\n");
    const QJsonObject list{{u"url"_s, address(u"en.m3u8"_s) + "?t="_L1 + QString::fromLatin1(token)},
                           {u"ext"_s, u"vtt"_s}};
    serve(u"film"_s, {{u"formats"_s, formats({u"clip.mp4"_s})},
                      {u"subtitles"_s, QJsonObject{{u"en"_s, QJsonArray{list}}}}});

    Tvideo_downloader &item = start({.url = address(u"pages/film"_s),
                                     .headers = u"Cookie: id=%1\r\n"_s.arg(QString::fromLatin1(cookie)),
                                     .origin = request_origin_radar});
    item.set_subtitle_languages(u"en"_s);
    ASSERT_EQ(end_of(item), yst_done) << story(item);
    const QByteArray file = content(item.final_path());
    // The film holds the cues as plain text, so a search through its bytes finds them.
    EXPECT_TRUE(file.contains("First") && file.contains("Second"));
    EXPECT_TRUE(command_lines.contains("webvtt")) << "ffmpeg was seen";
    EXPECT_FALSE(command_lines.contains(token));
}

TEST_F(HandedOver, AStreamThatIsNotOfTheWebIsLeftToYtDlpUnlessRadarFoundIt)
{
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    int calls = 0;
    // Counts who connects and hangs up at once; a call is enough to show that somebody tried the
    // address.
    QObject::connect(&other, &QTcpServer::newConnection, [&] {
        ++calls;
        other.nextPendingConnection()->close();
    });
    for (const QString &protocol : {u"rtsp"_s, u"rtmpe"_s, u"rtmp"_s, u"rtmp_ffmpeg"_s}) {
        const QJsonObject format{{u"url"_s, u"rtmp://127.0.0.1:%1/a/b"_s.arg(other.serverPort())},
                                 {u"protocol"_s, protocol},
                                 {u"ext"_s, u"flv"_s}};
        // A page may be its only format.
        serve(u"film"_s, protocol == "rtsp"_L1 ? format : QJsonObject{{u"formats"_s, QJsonArray{format}}});
        Tvideo_downloader &found = start({.url = address(u"pages/film"_s), .origin = request_origin_radar});
        ASSERT_EQ(end_of(found), yst_download_failed);
        EXPECT_EQ(found.download_stop_reason(), ydsr_unsupported) << story(found);
        // The count stays zero over all four rounds, so the address was refused without being
        // tried.
        EXPECT_EQ(calls, 0);
        found.delete_item(true, true);
    }

    // The page of the last round is still served. Without radar as its origin the same stream is
    // tried, which shows as a call.
    start_film();
    EXPECT_TRUE(eventually([&] { return calls > 0; }));
}

} // namespace

/*
 * Downloads streams that come in pieces, HLS and DASH, from a local server and checks that no
 * piece is lost, taken twice or mixed with another film's. ffmpeg cuts the clip into pieces of
 * about a second, entries in server.special put an outage, an error, a web page or half an answer
 * in place of single ones, and the result is judged by its frames or by an md5 of its pictures.
 * After the two tests of an outage, each test runs its download twice: first into a fault until it
 * fails or is stopped, then without it.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

#include <QElapsedTimer>

using namespace Qt::StringLiterals;

namespace {

// Three pieces, clip0 to clip2, of 25 frames each.
constexpr int frames_of_clip = 75;

int frames(const QString &path)
{
    const QJsonObject facts = probe(path);
    return facts["streams"_L1][0]["nb_frames"_L1].toString().toInt();
}

// All of them, in their order.
QByteArray pictures_of(const QString &path)
{
    QProcess ffmpeg;
    // Hashes the decoded pictures, not the file, so that equal films in different containers
    // compare as equal. With passthrough ffmpeg neither drops nor repeats frames to even out the
    // time stamps.
    ffmpeg.start(u"ffmpeg"_s, {u"-v"_s, u"error"_s, u"-i"_s, path, u"-map"_s, u"0:v"_s, u"-fps_mode"_s,
                               u"passthrough"_s, u"-f"_s, u"md5"_s, u"-"_s});
    EXPECT_TRUE(ffmpeg.waitForFinished(-1));
    return ffmpeg.readAll();
}

HttpAnswer unavailable()
{
    return http_answer("503 Service Unavailable", "Content-Length: 0\r\n", {});
}

class Pieces : public EngineTest {
protected:
    // The picture and the sound come apart.
    void serve_two_streams()
    {
        run_ffmpeg(media(), u"-i clip.mp4 -an -c copy -hls_time 1 -hls_playlist_type vod silent.m3u8 "
                            "-vn -c copy -hls_time 1 -hls_playlist_type vod spoken.m3u8"_s);
        // The AUDIO group ties the sound list to the picture list, so that both are fetched as
        // streams of their own and joined at the end.
        server.special["/master.m3u8"] = [](const HttpRequest &) {
            return http_ok("#EXTM3U\n#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID=\"a\",NAME=\"a\",URI=\"spoken.m3u8\"\n"
                           "#EXT-X-STREAM-INF:BANDWIDTH=900000,CODECS=\"avc1.42c01e,mp4a.40.2\",AUDIO=\"a\"\n"
                           "silent.m3u8\n");
        };
    }
};

TEST_F(Pieces, AShortOutageLosesNone)
{
    QElapsedTimer outage;
    server.special["/clip1.ts"] = [&](const HttpRequest &request) {
        // The outage begins with the first request for the piece, so that a slow start can't use
        // up its three seconds.
        if (!outage.isValid())
            outage.start();
        return outage.hasExpired(3000) ? server.file(request) : unavailable();
    };
    Tvideo_downloader &item = add(u"clip.m3u8"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(frames(item.final_path()), frames_of_clip);
    EXPECT_EQ(QDir(folder.filePath(u"work"_s)).entryList({u"*Frag*"_s}), QStringList());
}

TEST_F(Pieces, AShortOutageLosesNoneOfDash)
{
    // Number counts from 1 in ffmpeg's DASH names, so dash2.m4s is the second piece.
    run_ffmpeg(media(),
               u"-i clip.mp4 -an -c copy -seg_duration 1 -media_seg_name dash$Number$.m4s dash.mpd"_s);
    QElapsedTimer outage;
    server.special["/dash2.m4s"] = [&](const HttpRequest &request) {
        if (!outage.isValid())
            outage.start();
        return outage.hasExpired(3000) ? server.file(request) : unavailable();
    };
    Tvideo_downloader &item = add(u"dash.mpd"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(outage.isValid());
    EXPECT_EQ(count_frames(item.final_path()), frames_of_clip);
}

// With many of them, as those behind the gap arrive while those before it are joined.
TEST_F(Pieces, OneThatIsGoneFailsTheDownloadUntilItIsBack)
{
    // Looping 15 times plays the clip 16 times, 16 * 75 = 1200 frames in about 48 pieces. Piece 20
    // is missing with more than twenty behind it.
    run_ffmpeg(media(),
               u"-stream_loop 15 -i clip.mp4 -c copy -hls_time 1 -hls_playlist_type vod long.m3u8"_s);
    server.special["/long20.ts"] = [](const HttpRequest &) {
        return http_answer("404 Not Found", "Content-Length: 0\r\n", {});
    };
    Tvideo_downloader &item = add(u"long.m3u8"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return item.state() == yst_done || in_error_state(item.state()); }));
    ASSERT_EQ(item.state(), yst_download_failed);
    EXPECT_EQ(item.download_stop_reason(), ydsr_removed_content);
    EXPECT_FALSE(QFile::exists(item.final_path()));

    server.special.clear();
    ASSERT_TRUE(item.reset_error_state(true));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(frames(item.final_path()), 16 * frames_of_clip);
    // The requests of both runs are counted here, so 1 means that the second run took the piece
    // from the disk.
    EXPECT_EQ(std::ranges::count(server.requests, "/long19.ts", &HttpRequest::path), 1) << "it was kept";
}

TEST_F(Pieces, AWebPageAmongThemIsNoPieceAndTheOthersAreKept)
{
    serve_two_streams();
    for (const QString &list : {u"clip.m3u8"_s, u"master.m3u8"_s}) {
        const QByteArray name = list.startsWith(u'c') ? "/clip" : "/silent";
        // The status is 200, so nothing but the content tells that this is no piece.
        server.special[name + "2.ts"] = [](const HttpRequest &) {
            return http_ok("<!DOCTYPE html><title>Your session has run out</title>");
        };
        Tvideo_downloader &item = add(list);
        item.set_autostart(true);
        ASSERT_TRUE(eventually([&] { return item.state() == yst_done || in_error_state(item.state()); }));
        ASSERT_EQ(item.state(), yst_download_failed) << story(item);
        EXPECT_EQ(item.download_stop_reason(), ydsr_auth_error);

        server.special.remove(name + "2.ts");
        ASSERT_TRUE(item.reset_error_state(true));
        ASSERT_TRUE(reaches(item, yst_done));
        EXPECT_EQ(count_frames(item.final_path()), frames_of_clip);
        const auto count = [&](const QByteArray &piece) {
            return std::ranges::count(server.requests, name + piece, &HttpRequest::path);
        };
        // Two requests are those of the first run; the third is for the piece that the second run
        // looks at again before it uses what it has.
        EXPECT_EQ(count("0.ts") + count("1.ts"), 2 + 1) << "they were kept, and one was looked at";
    }
}

TEST_F(Pieces, APictureBeforeEachIsDroppedButNoneTakesThePlaceOfOne)
{
    const QByteArray picture = content(media() + "/cover.jpg"_L1);
    // The lambda copies the number, as it answers long after the loop has moved on. Pieces 0 and 2
    // have the picture in front of their own bytes; piece 1 is the picture and nothing else.
    for (int piece = 0; piece < 3; ++piece)
        server.special["/clip" + QByteArray::number(piece) + ".ts"] = [=](const HttpRequest &) {
            return http_ok(piece == 1 ? picture : picture + content(media() + u"/clip%1.ts"_s.arg(piece)));
        };
    Tvideo_downloader &item = add(u"clip.m3u8"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return item.state() == yst_done || in_error_state(item.state()); }));
    ASSERT_EQ(item.state(), yst_download_failed);
    EXPECT_EQ(item.download_stop_reason(), ydsr_no_av_content) << story(item);

    // The other two still have the picture in front, and 75 frames show that it was cut off and
    // the pieces were used.
    server.special.remove("/clip1.ts");
    ASSERT_TRUE(item.reset_error_state(true));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), frames_of_clip);
}

TEST_F(Pieces, WhatACutRunJoinedIsNotTrusted)
{
    int first_piece_requests = 0;
    server.special["/clip0.ts"] = [&](const HttpRequest &request) {
        ++first_piece_requests;
        return server.file(request);
    };
    server.special["/clip1.ts"] = [](const HttpRequest &) { return unavailable(); };
    Tvideo_downloader &item = add(u"clip.m3u8"_s);
    item.set_autostart(true);
    const QDir work(folder.filePath(u"work"_s));
    const auto joined = [&] { return QDir(work.path()).entryInfoList({u"*.mp4.part"_s}).value(0); };
    ASSERT_TRUE(eventually([&] { return joined().size() > 0; }));
    const QString path = joined().filePath();
    // Cuts off the word part: film.mp4.part becomes film.mp4. and then film.mp4.ytdl, the name of
    // the note beside it.
    const QString note_path = path.chopped(4) + "ytdl"_L1;
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));

    // As a kill leaves it between joining the next piece and noting that.
    ASSERT_TRUE(
        TFile::WriteBytes(path, content(media() + "/clip0.ts"_L1) + content(media() + "/clip1.ts"_L1)));
    // The file holds pieces 0 and 1 while the note counts one. Going on by the note would join
    // piece 1 twice and give 100 frames instead of 75.
    ASSERT_TRUE(TFile::WriteBytes(note_path, R"({"downloader": {"current_fragment": {"index": 1}}})"));

    server.special.remove("/clip1.ts");
    ASSERT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(frames(item.final_path()), frames_of_clip);
    EXPECT_EQ(first_piece_requests, 1);
}

// A stream as its site shows it at one visit.
struct Visit {
    QString film = u"seen"_s;
    QByteArray address = "/film/#.ts"; // of a piece; "#" is its number
    QList<int> breaks = {};            // the pieces that an advertisement stands before
};

struct Change {
    const char *name;
    Visit before = {}, after = {};
    bool is_same_film = true;
};

class SecondVisit : public EngineTest, public testing::WithParamInterface<Change> {
protected:
    static void SetUpTestSuite()
    {
        // This function hides that of the base class, which would not run unless called here.
        EngineTest::SetUpTestSuite();
        // Both lists have 12 pieces, 4 * 3, and the second film is mirrored, so a piece taken from
        // the wrong one changes the md5. A key frame every 25 frames lets it be cut each second.
        run_ffmpeg(media(), u"-stream_loop 3 -i clip.mp4 -c copy -hls_time 1 -hls_list_size 0 seen.m3u8 "
                            "-vf hflip -preset ultrafast -g 25 -hls_time 1 -hls_list_size 0 other.m3u8"_s);
    }

    // Puts a visit's list and pieces on the server and sets the counters back. For the cut visit
    // piece 7 hangs at its half, so the run can't end by itself.
    void show(const Visit &visit, bool is_whole)
    {
        shown = {};
        asked = 0;
        QByteArray list = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n";
        for (int piece = 0; piece < 12; ++piece) {
            if (visit.breaks.contains(piece))
                list += add_piece("/break.ts", u"clip0"_s, true);
            const QByteArray address = QByteArray(visit.address).replace("#", QByteArray::number(piece));
            list += add_piece(address, visit.film + QString::number(piece), is_whole || piece != 7);
        }
        server.special["/film.m3u8"] = [list](const auto &) { return http_ok(list + "#EXT-X-ENDLIST\n"); };
    }

    QByteArrayList shown;
    int asked = 0;

private:
    QByteArray add_piece(const QByteArray &address, const QString &name, bool is_whole)
    {
        shown += content(media() + u'/' + name + ".ts"_L1);
        HttpAnswer answer = http_ok(shown.last());
        if (!is_whole)
            answer = {answer.bytes.first(answer.bytes.size() / 2), false};
        server.special[address] = [this, answer](const auto &) {
            ++asked;
            return answer;
        };
        return "#EXTINF:1,\n" + address + '\n';
    }
};

TEST_P(SecondVisit, BringsTheFilmThatIsShownThen)
{
    show(GetParam().before, false);
    Tvideo_downloader &item = add(u"film.m3u8"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return asked == shown.size(); }));
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));
    QStringList kept = QDir(folder.filePath(u"work"_s)).entryList({u"*Frag*"_s});
    kept.removeIf([](const QString &name) { return name.endsWith(".part"_L1); });
    EXPECT_GE(kept.size(), 8);

    show(GetParam().after, true);
    ASSERT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    const QString joined = folder.filePath(u"joined.ts"_s);
    ASSERT_TRUE(TFile::WriteBytes(joined, shown.join()));
    EXPECT_EQ(pictures_of(item.final_path()), pictures_of(joined));
    // If 11 of 12 pieces were kept, one request is left for the second run; for another film it is
    // all 12, although the addresses are the same.
    EXPECT_EQ(asked, shown.size() - (GetParam().is_same_film ? kept.size() : 0));
}

INSTANTIATE_TEST_SUITE_P(
    AfterAChangeOf, SecondVisit,
    testing::Values(Change{"nothing"},
                    Change{"a_signature_in_the_path", {.address = "/1/#.ts"}, {.address = "/2/#.ts"}},
                    Change{"a_signature_in_the_query", {.address = "/#?key=1"}, {.address = "/#?key=2"}},
                    Change{"the_advertisements", {.breaks = {2}}, {.breaks = {5, 9}}},
                    Change{"the_film", {}, {.film = u"other"_s}, false}),
    [](const auto &tested) { return tested.param.name; });

TEST_F(Pieces, ThePictureOfOneFilmGetsNoSoundOfAnother)
{
    serve_two_streams();
    bool has_picture = false;
    server.special["/spoken0.ts"] = [&](const HttpRequest &) {
        has_picture = true;
        // An empty answer on an open connection holds the sound back, and the request for it is
        // the sign that the picture has come.
        return HttpAnswer{{}, false};
    };
    Tvideo_downloader &item = add(u"master.m3u8"_s);
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return has_picture; }));
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));

    // The new film has the names and length of the old one, so nothing but the bytes tells that
    // the kept picture is out of date.
    run_ffmpeg(media(), u"-i clip.mp4 -an -vf hflip -preset ultrafast -g 25 -hls_time 1 "
                        "-hls_playlist_type vod silent.m3u8"_s); // under the same names
    server.special.remove("/spoken0.ts");
    ASSERT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(pictures_of(item.final_path()), pictures_of(media() + "/silent.m3u8"_L1));
}

} // namespace

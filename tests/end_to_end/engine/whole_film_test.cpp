/*
 * Builds small DASH manifests, HLS playlists and plain media files with ffmpeg, lets the test
 * server hand them out and judges the film that the downloader leaves behind. A test describes its
 * tracks with the XML helpers or puts a handler into server.special, opens the address as an item,
 * turns autostart on and waits for yst_done. Only then does it look at the frames, streams,
 * lengths or fault of the result. The media are prepared once for the suite and tests add files to
 * the same directory, so a new file needs a name that no other test uses.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

namespace {

// The helpers paste their arguments into the XML as they are. A name or attribute that holds a
// quote, an ampersand or an angle bracket has to be escaped by the caller.
class WholeFilm : public SiteTest {
protected:
    // A film of `clip_frames`, its sound, and an advertisement of a second.
    static void SetUpTestSuite()
    {
        // Has to come first, because the commands below read small.mp4 and sound.m4a, which must
        // exist by then.
        SiteTest::SetUpTestSuite();
        // Options of ffmpeg count only for the output that follows them, so the limit of one
        // second is given twice. The sound gets a sampling rate of its own, which sets the
        // advertisement apart from the film.
        run_ffmpeg(media(), u"-i small.mp4 -t 1 -an -c copy ad.mp4 -t 1 -vn -ar 22050 ad.m4a"_s);
        // The two channels of dub.m4a are its mark: tests tell it from sound.m4a, which has one,
        // by counting the channels of the result.
        run_ffmpeg(media(), u"-i sound.m4a -ac 2 -b:a 256k dub.m4a sound.mp3 -c:a libvorbis sound.ogg"_s);
        QFile::link(u"."_s, media() + "/again"_L1); // the same under other addresses
    }

    static QByteArray track(const QByteArray &attributes, const QByteArray &rest)
    {
        return "<AdaptationSet " + attributes + '>' + rest + "</AdaptationSet>";
    }
    // The name is both the id and the address, so it must be unique within a period. The rate is
    // merely claimed, not measured; tests raise it to make a track look better than the one that
    // should win.
    static QByteArray file(const QByteArray &name, const QByteArray &rate = "64000")
    {
        return "<Representation id=\"" + name + "\" bandwidth=\"" + rate + "\"><BaseURL>" + name +
               "</BaseURL></Representation>";
    }
    static QByteArray role(const QByteArray &value)
    {
        return R"(<Role schemeIdUri="urn:mpeg:dash:role:2011" value=")" + value + "\"/>";
    }
    // The seconds are digits as text: "3" becomes the duration PT3S.
    static QByteArray period(const QByteArray &seconds, const QByteArray &tracks)
    {
        return "<Period duration=\"PT" + seconds + "S\">" + tracks + "</Period>";
    }

    const QByteArray picture = R"(mimeType="video/mp4" codecs="avc1.42c00d" width="320" height="240")";
    const QByteArray small_picture = R"(mimeType="video/mp4" codecs="avc1.42c00d" width="160" height="120")";
    const QByteArray sound = R"(mimeType="audio/mp4" codecs="mp4a.40.2")";
    // Members are initialised in the order of their declaration, so picture and sound have to stay
    // above this line.
    const QByteArray files = track(picture, file("video.mp4")) + track(sound, file("sound.m4a"));
    // Names in the period are resolved against it: video.mp4 becomes again/video.mp4, which the
    // link in the media directory leads back to the same bytes. Without it, two periods that name
    // video.mp4 mean two places in one file.
    const QByteArray elsewhere = "<BaseURL>again/</BaseURL>"; // of a period

    // Its page is the manifest.
    Tvideo_downloader &open_manifest(const QByteArray &seconds, const QByteArray &periods)
    {
        // Each call gives a new address, film.mpd?1, then film.mpd?2. With one address for all, a
        // later manifest would take the place of an earlier one in server.special.
        const QByteArray path = "film.mpd?" + QByteArray::number(++manifests_);
        // Captures copies, because the server calls it after this method has returned, when the
        // arguments may be gone.
        server.special['/' + path] = [=](const HttpRequest &) {
            // The length of the whole is given apart from the periods and needn't be their sum,
            // which lets a test claim more than the film will have.
            const QByteArray text = R"(<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" type="static")"
                                    R"( mediaPresentationDuration="PT)" +
                                    seconds + "S\">" + periods + "</MPD>";
            return http_answer("200 OK",
                               "Content-Type: application/dash+xml\r\nContent-Length: " +
                                   QByteArray::number(text.size()) + "\r\n",
                               text);
        };
        return add(QString::fromLatin1(path));
    }

    // Takes the first stream of the kind. The duration is a string in the JSON and has to be
    // converted by way of one. A missing stream yields 0, so a comparison with the expected
    // seconds fails for it as well.
    static double length(const QString &path, const QString &kind)
    {
        for (const QJsonValue stream : probe(path)["streams"_L1].toArray())
            if (stream["codec_type"_L1].toString() == kind)
                return stream["duration"_L1].toString().toDouble();
        return 0;
    }

private:
    int manifests_ = 0;
};

// The advertisement has a smaller picture and another sound than the film. What is left must be
// the film's periods alone, with picture and sound of equal length.
TEST_F(WholeFilm, AllPeriodsComeAndAnAdvertisementDoesNotLendItsSound)
{
    // Numbers begin at 1 in every period and a piece lasts a second, so three seconds of
    // representation 0 are chunk-stream0-00001.m4s to chunk-stream0-00003.m4s.
    const QByteArray pieces = R"(<SegmentTemplate timescale="1" duration="1" startNumber="1" )"
                              R"(initialization="init-stream$RepresentationID$.m4s" )"
                              R"(media="chunk-stream$RepresentationID$-$Number%05d$.m4s"/>)";
    // The sound stands first here, so tracks of two periods can't be paired by their position.
    const QByteArray files_turned = track(sound, file("sound.m4a")) + track(picture, file("video.mp4"));
    const QByteArray in_pieces = track(picture, pieces + R"(<Representation id="0" bandwidth="90000"/>)") +
                                 track(sound, pieces + R"(<Representation id="1" bandwidth="64000"/>)");
    // Its sound claims 128000 against the film's 64000. Whoever chose by the rate alone would take
    // the sound of the advertisement.
    const QByteArray advertisement =
        period("1", track(small_picture, file("ad.mp4")) + track(sound, file("ad.m4a", "128000")));
    const QByteArray german = sound + " lang=\"de\"";
    // English is marked as the main sound, but the period that follows in the last row has German
    // only. So German is the one language that runs through the whole film.
    const QByteArray sounds_with_english = track(sound + " lang=\"en\"", role("main") + file("dub.m4a")) +
                                           track(german, role("dub") + file("sound.m4a"));
    // Only the label changes; the file behind it stays video.mp4.
    const QByteArray other_level = QByteArray(picture).replace("42c00d", "42c00c");
    // In the row with pieces, the first film period has no duration: it begins at 1, after the
    // advertisement, and ends where the next starts, at 4, which makes 3 seconds. In the row with
    // places in one file, both film periods name the same address, so 1 + 2 = 3 seconds come from
    // one video.mp4. In the fifth row, four advertisements make 4 seconds against the film's 3, so
    // the greater total doesn't show which is the film.
    const struct {
        const char *name;
        QByteArray periods;
        // What must be left without the advertisements, not the length that the manifest tells.
        int seconds;
    } films[] = {
        {"files", advertisement + period("3", files) + period("3", elsewhere + files_turned), 6},
        {"pieces, until the next period starts",
         advertisement + "<Period>" + in_pieces + "</Period><Period start='PT4S' duration='PT3S'>" +
             elsewhere + in_pieces + "</Period>",
         6},
        {"files, of which one period has more",
         advertisement +
             period("3", files + track(small_picture, file("small.mp4")) +
                             track(sound + " lang=\"de\"", file("dub.m4a"))) +
             period("3", elsewhere + files),
         6},
        {"places in one file", period("1", files) + advertisement + period("2", files), 3},
        {"files after advertisements that last longer together",
         advertisement.repeated(4) + period("3", files), 3},
        {"files, of which one has another level, tells its rate and lacks a language",
         advertisement + period("3", track(picture, file("video.mp4")) + sounds_with_english) +
             period("3", elsewhere + track(other_level, file("video.mp4")) +
                             track(german + " audioSamplingRate=\"44100\"", file("sound.m4a"))),
         6},
    };
    for (const auto &[name, periods, seconds] : films) {
        Tvideo_downloader &item = open_manifest("7", periods);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done)) << name << story(item);
        // The clips have 25 frames a second: 6 seconds must give 150 frames, 3 seconds 75.
        EXPECT_EQ(count_frames(item.final_path()), seconds * 25) << name;
        EXPECT_NEAR(length(item.final_path(), u"video"_s), seconds, 0.1) << name;
        // Measured apart from the picture, since a period whose sound was left out wouldn't change
        // the number of frames.
        EXPECT_NEAR(length(item.final_path(), u"audio"_s), seconds, 0.1) << name;
        EXPECT_EQ(item.metainfo().duration, 7) << "so the row can tell what is missing";
        item.delete_item(true, true);
    }
}

TEST_F(WholeFilm, PeriodsWhosePicturesNeedAnotherHeaderCanBeSeen)
{
    // Both files hold the same pictures in the same codec, but the encoder settings differ, and
    // with them the header that a decoder needs.
    run_ffmpeg(media(),
               u"-i video.mp4 -c:v libx265 -x265-params log-level=none hevc.mp4 "
               "-c:v libx265 -x265-params log-level=none:ctu=16:ref=5:bframes=0:no-sao=1 other.mp4"_s);
    // Both periods carry this one description, so the manifest gives no hint that their headers
    // differ.
    const QByteArray hevc = R"(mimeType="video/mp4" codecs="hvc1.1.6.L60.90" width="320" height="240")";
    const auto film = [&](const QByteArray &name) {
        return period("3", track(hevc, file(name)) + track(sound, file("sound.m4a")));
    };
    Tvideo_downloader &item = open_manifest("6", film("hevc.mp4") + film("other.mp4"));
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    // Twice the frames of one clip, so neither period may be lost at the seam.
    EXPECT_EQ(count_frames(item.final_path()), 2 * clip_frames);
    EXPECT_EQ(item.fault(), MediaFault::none);
}

TEST_F(WholeFilm, HasTheSoundThatAPlayerBeginsWithAndTheBestPicture)
{
    const auto spoken = [this](const QByteArray &language, const QByteArray &rest) {
        return track(sound + " lang=\"" + language + '"', rest);
    };
    // The small picture is marked as main and the larger one isn't, yet the larger one is
    // expected. For sound it is the other way round: the mark counts more than the rate.
    const QByteArray film = track(small_picture, role("main") + file("small.mp4")) +
                            track(picture, file("video.mp4")) +
                            spoken("en", role("main") + file("sound.m4a"));
    const QByteArray for_the_blind =
        R"(<Accessibility schemeIdUri="urn:tva:metadata:cs:AudioPurposeCS:2007" value="1"/>)";
    // Each of these sounds claims 256000 against 64000 and must lose all the same. The last has
    // the language and the role of the right one, so only its Accessibility element tells them
    // apart.
    const std::pair<QByteArray, QByteArray> others[] = {
        {"de", role("dub")}, {"en", role("description")}, {"en", role("main") + for_the_blind}};
    for (const auto &[language, marks] : others) {
        Tvideo_downloader &item =
            open_manifest("3", period("3", film + spoken(language, marks + file("dub.m4a", "256000"))));
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done)) << marks.toStdString() << story(item);
        // The checks below rely on the order in the file: the picture is stream 0, the sound
        // stream 1.
        const QJsonValue streams = probe(item.final_path())["streams"_L1];
        EXPECT_EQ(streams[0]["width"_L1].toInt(), 320) << marks.toStdString();
        EXPECT_EQ(streams[1]["channels"_L1].toInt(), 1) << marks.toStdString();
        item.delete_item(true, true);
    }
}

TEST_F(WholeFilm, HasNoPictureThatPlayersShowOnlyOnDemand)
{
    const std::pair<QByteArray, QByteArray> marks[] = {
        {"", role("sign")},
        {"", role("alternate")},
        {"", R"(<EssentialProperty schemeIdUri="http://dashif.org/guidelines/trickmode" value="1"/>)"},
        {" maxPlayoutRate=\"8\"", ""},
        {" codingDependency=\"false\"", ""},
    };
    QByteArray tracks = track(picture, role("main") + file("video.mp4")) + track(sound, file("sound.m4a"));
    for (const auto &[attribute, element] : marks) {
        // The text grows with every pass, so its size gives each file a name of its own. They need
        // one, since the name is also the id within the period.
        const QByteArray name = "small" + QByteArray::number(tracks.size()) + ".mp4";
        QFile::link(u"small.mp4"_s, media() + u'/' + QString::fromLatin1(name));
        // It claims the full 320 by 240 and 900000 against 64000, so nothing but the mark speaks
        // against it. The file behind it is the small one, which is how the width gives away a
        // wrong choice.
        tracks += track(picture + attribute, element + file(name, "900000"));
    }
    Tvideo_downloader &item = open_manifest("3", period("3", tracks));
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    EXPECT_EQ(probe(item.final_path())["streams"_L1][0]["width"_L1].toInt(), 320) << story(item);
}

TEST_F(WholeFilm, HasTheSoundThatAPlayerBeginsWithAlsoWhereThePictureHasOneItself)
{
    run_ffmpeg(media(), u"-i dub.m4a -c copy -hls_time 1 -hls_playlist_type vod dub.m3u8"_s);
    for (const bool is_own : {true, false}) {
        // Exactly one of the two sounds is the default. The strings also hold the line break that
        // ends the tag, so neither may be empty.
        const QByteArray own = is_own ? ",DEFAULT=YES\n" : "\n";
        const QByteArray dub = is_own ? "\n" : ",DEFAULT=YES\n";
        const QByteArray path = is_own ? "own.m3u8" : "other.m3u8";
        // The entry "Own" has no URI, which in HLS means that the sound lies in the pieces of the
        // picture itself. Group b, with the lower bandwidth, offers the dub alone.
        server.special['/' + path] = [=](const HttpRequest &) {
            return http_ok("#EXTM3U\n"
                           R"(#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="Dub",LANGUAGE="de",URI="dub.m3u8")" +
                           dub + R"(#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="Own",LANGUAGE="en")" + own +
                           R"(#EXT-X-STREAM-INF:BANDWIDTH=900000,CODECS="avc1.42c01e,mp4a.40.2",AUDIO="a")" +
                           "\nclip.m3u8\n"
                           R"(#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="b",NAME="Dub",LANGUAGE="de",URI="dub.m3u8")" +
                           dub +
                           R"(#EXT-X-STREAM-INF:BANDWIDTH=1000,CODECS="avc1.42c01e,mp4a.40.2",AUDIO="b")" +
                           "\nclip.m3u8\n");
        };
        Tvideo_downloader &item = add(QString::fromLatin1(path));
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done)) << story(item);
        // One channel is the clip's own sound, two are the dub.
        EXPECT_EQ(probe(item.final_path())["streams"_L1][1]["channels"_L1].toInt(), is_own ? 1 : 2);
    }
}

TEST_F(WholeFilm, ASubtitleThatHasAFileForEachPeriodIsMissedAloud)
{
    // The relative name becomes en.vtt in the first period and again/en.vtt in the second, which
    // makes two files. A full address isn't changed by the period's BaseURL, so both periods share
    // one file and nothing is missed.
    for (const auto &[name, fault] :
         {std::pair{u"en.vtt"_s, MediaFault::omits_subtitles}, {address(u"en.vtt"_s), MediaFault::none}}) {
        const QByteArray film = files + track(R"(mimeType="text/vtt" lang="en")", file(name.toLatin1()));
        Tvideo_downloader &item = open_manifest("6", period("3", film) + period("3", elsewhere + film));
        item.set_subtitle_languages(u"en"_s);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done)) << story(item);
        EXPECT_EQ(item.fault(), fault) << qPrintable(name);
        item.delete_item(true, true);
    }
}

TEST_F(WholeFilm, WhatBreaksOffWhereTheServerTellsNoLengthIsFetchedAgain)
{
    // Moves the index to the front, so that even the first third of the file tells what it
    // contains.
    run_ffmpeg(media(), u"-i video.mp4 -c copy -movflags faststart video.mov"_s);
    QSet<QByteArray> known;
    const auto answer = [&](const HttpRequest &request) {
        const QByteArray whole = content(media() + QString::fromUtf8(request.path));
        // Has to be asked before the path is added below; otherwise no answer would ever be cut.
        const bool is_cut = !known.contains(request.path);
        known += request.path;
        // Without a Content-Length the end of the connection is the end of the file, so the first
        // third looks like a complete answer.
        return http_answer("200 OK", {}, is_cut ? whole.first(whole.size() / 3) : whole);
    };
    for (const QByteArray path :
         {"/sound.mp3", "/sound.ogg", "/sound.m4a", "/video.mov", "/clip0.ts", "/clip1.ts", "/clip2.ts"})
        server.special[path] = answer;
    const std::pair<QString, QStringList> pages[] = {
        {u"Song"_s, {u"sound.mp3"_s}},
        {u"Waltz"_s, {u"sound.ogg"_s}},
        {u"Film"_s, {u"video.mov"_s, u"sound.m4a"_s}},
        {u"Stream"_s, {u"clip.m3u8"_s}},
    };
    for (const auto &[name, tracks] : pages) {
        // The 3 seconds from the page are what a shortened file can be compared with.
        serve(name, {{u"formats"_s, formats(tracks)}, {u"duration"_s, 3}});
        Tvideo_downloader &item = open(name);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done)) << qPrintable(name) << story(item);
        // A lone sound has to arrive unchanged. The others are put together from pieces or from
        // two tracks, so their frames are counted instead.
        if (tracks.first().startsWith("sound"_L1))
            EXPECT_TRUE(is_same(item.final_path(), tracks.first())) << qPrintable(name);
        else
            EXPECT_EQ(count_frames(item.final_path()), clip_frames) << qPrintable(name);
    }
}

TEST_F(WholeFilm, WhatAServerAlwaysCutsAtTheSamePlaceGoesOnFromThereOrIsMissedAloud)
{
    // Looping 9 times plays the clip ten times, which makes 30 seconds in pieces of about 3. A
    // list size of 0 keeps all pieces in the playlist.
    run_ffmpeg(media(), u"-stream_loop 9 -i clip.mp4 -c copy -hls_time 3 -hls_list_size 0 long.m3u8 "
                        "-vn -c copy sound.flv"_s);
    // The handler refers to this variable, so the loop below can change the server's behaviour
    // without registering it again.
    bool has_ranges = false;
    const auto cut = [&](const HttpRequest &request) {
        const QByteArray whole = content(media() + QString::fromUtf8(request.path));
        // Of 100000 bytes a third is 33333, rounded down to 177 packets of 188 bytes, or 33276. A
        // piece of the stream thus ends without a torn packet that would give the cut away.
        const qsizetype most = whole.size() / 3 / 188 * 188; // the end of a packet
        const QByteArray range = has_ranges ? request.headers.value("range") : QByteArray();
        if (range.isEmpty())
            return http_answer("200 OK", {}, whole.first(most));
        // Skips the six characters of "bytes=". Of "33276-" only the start is used.
        const QByteArrayList ends = range.mid(6).split('-');
        const qsizetype start = ends[0].toLongLong();
        // Promises everything up to the end, though at most a third follows. A file of 100000
        // bytes therefore takes four answers, from 0, 33276, 66552 and 99828.
        const QByteArray place = ends[0] + '-' + QByteArray::number(whole.size() - 1) + '/';
        return http_answer("206 Partial Content",
                           "Content-Range: bytes " + place + QByteArray::number(whole.size()) + "\r\n",
                           whole.mid(start, most));
    };
    server.special["/long3.ts"] = server.special["/sound.flv"] = cut;
    for (const QString &file : {u"long.m3u8"_s, u"sound.flv"_s}) {
        serve(u"Long"_s, {{u"formats"_s, formats({file})}, {u"duration"_s, 30}});
        for (const bool is_whole : {false, true}) {
            has_ranges = is_whole;
            Tvideo_downloader &item = open(u"Long"_s);
            item.set_autostart(true);
            ASSERT_TRUE(reaches(item, yst_done)) << qPrintable(file) << story(item);
            EXPECT_EQ(item.fault(), is_whole ? MediaFault::none : MediaFault::shortened) << qPrintable(file);
            item.delete_item(true, true);
            // Lets what the deletion has queued run before the same page is opened again.
            QCoreApplication::processEvents();
        }
    }
}

TEST_F(WholeFilm, WhereNeitherPageNorServerTellsALengthTheHeadOfTheFileDoes)
{
    run_ffmpeg(
        media(),
        u"-stream_loop 9 -i clip.mp4 -vn long.mp3 -vn long.wav -c copy -flvflags add_keyframe_index long.flv "
        "-c:v mpeg4 long.avi -c:v wmv2 long.wmv"_s);
    for (const QString &file : {u"long.mp3"_s, u"long.wav"_s, u"long.flv"_s, u"long.avi"_s, u"long.wmv"_s}) {
        const QByteArray whole = content(media() + u'/' + file);
        for (const bool is_told : {false, true}) { // then it is a piece with the head of something longer
            // A third of 30 seconds is 10, so about 20 are lost when the head of the file is
            // believed.
            const QByteArray part = whole.first(whole.size() / 3);
            const QByteArray length = "Content-Length: " + QByteArray::number(part.size()) + "\r\n";
            server.special['/' + file.toLatin1()] = [=](const HttpRequest &) {
                // With a length that fits the part, the answer is complete and the file counts as
                // whole, whatever its head says.
                return http_answer("200 OK", "Content-Type: video/any\r\n" + (is_told ? length : ""), part);
            };
            Tvideo_downloader &item = add(file);
            item.set_target_container(is_told ? tgc_mkv : tgc_remux);
            item.set_autostart(true);
            ASSERT_TRUE(reaches(item, yst_done)) << qPrintable(file) << story(item);
            EXPECT_EQ(item.fault(), is_told ? MediaFault::none : MediaFault::shortened) << qPrintable(file);
            EXPECT_NEAR(item.progress().work_files.lost(), is_told ? 0 : 20, 2) << qPrintable(file);
            item.delete_item(true, true);
            QCoreApplication::processEvents();
        }
    }
}

TEST_F(WholeFilm, AnEncryptedPieceMayBeginWithAnything)
{
    // Sixteen bytes are one AES block. In CBC each block is combined with the one before it, or
    // the first with the initial vector. As this text is also that vector, the real first block
    // finds the predecessor it was encrypted with and comes out right.
    const QByteArray start = "abcdefghijklmnop"; // decrypted it is a block of nonsense, and the next is right
    ASSERT_TRUE(TFile::WriteBytes(media() + "/key"_L1, QByteArray(16, 'k')));
    // ffmpeg reads three lines here: the address of the key for the playlist, the file to take it
    // from, and the initial vector in hexadecimal.
    ASSERT_TRUE(TFile::WriteBytes(media() + "/keys"_L1, "key\nkey\n" + start.toHex() + '\n'));
    run_ffmpeg(media(), u"-i clip.mp4 -c copy -hls_time 1 -hls_playlist_type vod -hls_key_info_file keys "
                        "secret.m3u8"_s);
    for (const QByteArray path : {"/secret0.ts", "/secret1.ts", "/secret2.ts"})
        server.special[path] = [start](const HttpRequest &request) {
            return http_answer("200 OK", {}, start + content(media() + QString::fromUtf8(request.path)));
        };
    Tvideo_downloader &item = add(u"secret.m3u8"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    // The nonsense in front of each of the three pieces mustn't cost a single frame.
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
}

} // namespace

/*
 * Downloads from made-up pages that offer a picture in several sizes and codecs and a sound in
 * several languages, and checks which of them end up in the finished file. The fixture makes the
 * media with ffmpeg and gives each language a sample rate of its own. A test then serves a page or
 * a playlist, may choose a format or a container, and lets the item run to its end. What ffprobe
 * reads from the result, such as 32000 for German, tells which stream was taken.
 */
#include "engine/model/format_selection.h"
#include "tests/end_to_end/engine/site_test.h"

namespace {

struct Sound {
    QString language;
    int samples; // by which the sound is known again, whatever becomes of it
    // Goes into language_preference, where the 10 of English against -1 marks the language of the
    // page.
    int preference;
};
const Sound sounds[] = {{u"ar"_s, 22050, -1}, {u"de"_s, 32000, -1}, {u"en"_s, 44100, 10}};

// A page with each size in two codecs, silent, and the sound in three languages and two codecs.
class Choices : public SiteTest {
protected:
    static void SetUpTestSuite()
    {
        SiteTest::SetUpTestSuite();
        // The media folder stays the same for the whole process, so this file shows that an
        // earlier set-up has already begun the work.
        if (QFile::exists(media() + "/avc720.mp4"_L1))
            return;
        // ffmpeg applies output options only to the file named after them, so size and codec are
        // given again for each of the four.
        run_ffmpeg(media(), u"-f lavfi -t 2 -i testsrc2=size=1280x720:rate=10 -pix_fmt yuv420p "
                            "-c:v libx264 -preset ultrafast avc720.mp4 "
                            "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 vp720.webm "
                            "-s 640x360 -c:v libx264 -preset ultrafast avc360.mp4 "
                            "-s 640x360 -c:v libvpx-vp9 -deadline realtime -cpu-used 8 vp360.webm"_s);
        for (const Sound &sound : sounds)
            run_ffmpeg(media(),
                       u"-f lavfi -t 2 -i sine=sample_rate=%1 -c:a aac %2.m4a -c:a libvorbis %2.webm"_s
                           .arg(sound.samples)
                           .arg(sound.language));
    }

    Tvideo_downloader &large_page()
    {
        QJsonArray formats;
        // Fills in what follows from the file name: "ar.m4a" gives the extension m4a and the
        // container m4a_dash.
        const auto add = [&](const QString &file, QJsonObject format) {
            format["format_id"_L1] = file;
            format["url"_L1] = address(file);
            format["ext"_L1] = file.section(u'.', 1);
            format["container"_L1] = format["ext"_L1].toString() + "_dash"_L1;
            formats += format;
        };
        for (const QString &type : {u"m4a"_s, u"webm"_s})
            for (const Sound &sound : sounds)
                add(sound.language + u'.' + type,
                    {{u"vcodec"_s, u"none"_s},
                     {u"acodec"_s, type == "m4a"_L1 ? u"mp4a.40.2"_s : u"vorbis"_s},
                     {u"language"_s, sound.language},
                     {u"language_preference"_s, sound.preference},
                     {u"abr"_s, 128},
                     {u"asr"_s, sound.samples}});
        // Multiplying first gives exact widths: 360 * 16 / 9 is 640, and 720 gives 1280. VP9 gets
        // the higher rate, 3600 against 2880 at 720 lines.
        for (const int height : {360, 720})
            for (const QString &codec : {u"avc"_s, u"vp"_s})
                add(codec + QString::number(height) + (codec == "vp"_L1 ? ".webm"_L1 : ".mp4"_L1),
                    {{u"acodec"_s, u"none"_s},
                     {u"vcodec"_s, codec == "vp"_L1 ? u"vp9"_s : u"avc1.42c01f"_s},
                     {u"width"_s, height * 16 / 9},
                     {u"height"_s, height},
                     {u"fps"_s, 10},
                     {u"tbr"_s, codec == "vp"_L1 ? height * 5 : height * 4}});
        serve(u"film"_s, {{u"formats"_s, formats}});
        return analysed(u"film"_s);
    }

    // Takes the first offer that fits. One without video fits whatever the height, and the offers
    // are those for the container that the item has at the time of the call.
    static void choose(Tvideo_downloader &item, int height, const QString &language)
    {
        for (const FormatOffer &offer : format_offers(item.metainfo(), item.target_container()))
            if (offer.language == language && (!offer.video || offer.video->height == height))
                return void(item.select_download_ids(offer.ids(), false));
        FAIL() << "not offered";
    }

    // "h264 720 aac 44100"
    static QString arrived(Tvideo_downloader &item)
    {
        item.set_autostart(true);
        if (!reaches(item, yst_done))
            return {};
        QStringList facts;
        // ffprobe writes a height as a number but a sample rate as text, so the two are read
        // differently.
        for (const QJsonValue stream : probe(item.final_path())["streams"_L1].toArray())
            facts << stream["codec_name"_L1].toString()
                  << (stream["codec_type"_L1] == "video"_L1 ? QString::number(stream["height"_L1].toInt())
                                                            : stream["sample_rate"_L1].toString());
        return facts.join(u' ');
    }
};

TEST_F(Choices, APresetGivesItsSizeInTheLanguageOfThePage)
{
    repo.surroundings().preset_format = u"video_hd"_s;
    Tvideo_downloader &item = large_page();
    EXPECT_EQ(arrived(item), u"vp9 720 vorbis 44100"_s);
}

TEST_F(Choices, AnotherContainerKeepsWhatWasChosenAndEncodesNothingThatThePageHas)
{
    Tvideo_downloader &item = large_page();
    choose(item, 360, u"de"_s);
    item.set_target_container(tgc_mp4);
    // The page has these as avc360.mp4 and de.m4a; 32000 shows that the choice of German outlived
    // the change of container.
    EXPECT_EQ(arrived(item), u"h264 360 aac 32000"_s);
}

TEST_F(Choices, ASubtitleMayStandInThePageItself)
{
    const QJsonObject text{{u"ext"_s, u"vtt"_s},
                           {u"data"_s, QString::fromUtf8(content(media() + "/en.vtt"_L1))}};
    serve(u"spoken"_s, {{u"formats"_s, formats({u"small.mp4"_s})},
                        {u"subtitles"_s, QJsonObject{{u"en"_s, QJsonArray{text}}}}});
    Tvideo_downloader &item = analysed(u"spoken"_s);
    item.set_subtitle_languages(u"en"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    // Index 2 counts on picture and sound coming first. MP4 holds the WebVTT text as mov_text.
    EXPECT_EQ(probe(item.final_path())["streams"_L1][2]["codec_name"_L1].toString(), u"mov_text"_s);
}

// Its playlist says which is its own; the sounds themselves tell none.
TEST_F(Choices, AFilmComesInItsOwnLanguageWhichItsFileNames)
{
    QByteArray film = "#EXTM3U\n";
    for (const QString &language : {u"ar"_s, u"de"_s, u"en"_s}) {
        run_ffmpeg(media(), u"-i %1.m4a -c copy -hls_time 1 -hls_playlist_type vod %1.m3u8"_s.arg(language));
        // German is the default here, though the table of sounds prefers English, so a result of
        // 32000 can only come from following the playlist.
        film +=
            u"#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID=\"a\",DEFAULT=%2,LANGUAGE=\"%1\",NAME=\"%1\",URI=\"%1.m3u8\"\n"_s
                .arg(language, language == "de"_L1 ? u"YES"_s : u"NO"_s)
                .toUtf8();
    }
    run_ffmpeg(media(), u"-i avc360.mp4 -c copy -hls_time 1 -hls_playlist_type vod avc360.m3u8"_s);
    // AUDIO="a" ties the silent picture to the group of the three sounds above.
    film +=
        "#EXT-X-STREAM-INF:BANDWIDTH=900000,RESOLUTION=640x360,CODECS=\"avc1.42c01e,mp4a.40.2\",AUDIO=\"a\"\n"
        "avc360.m3u8\n";
    server.special["/film.m3u8"] = [film](const HttpRequest &) { return http_ok(film); };
    // Eight downloads in all. The page has only 360 lines, so the preset for HD has to make do
    // with them.
    for (const auto &preset : {QString(), u"video_hd"_s})
        for (const etarget_container container : {tgc_remux, tgc_mkv, tgc_mov, tgc_mp3}) {
            repo.surroundings().preset_format = preset;
            Tvideo_downloader &item = add(u"film.m3u8"_s);
            item.set_target_container(container);
            const QString codecs = container == tgc_mp3 ? u"mp3 32000"_s : u"h264 360 aac 32000"_s;
            EXPECT_EQ(arrived(item), codecs);
            const QJsonObject facts = probe(item.final_path());
            // An MP3 carries the language in the tags of the whole file, the other containers in
            // those of the sound, which is stream 1.
            const QJsonValue holder = container == tgc_mp3 ? facts["format"_L1] : facts["streams"_L1][1];
            const QString language = holder["tags"_L1]["language"_L1].toString();
            // ISO 639-2 has two codes for German, and either may be written.
            EXPECT_TRUE(language == "deu"_L1 || language == "ger"_L1)
                << int(container) << qPrintable(language);
            // The next round adds the same address again, so this item has to go first, and queued
            // events get their turn.
            item.delete_item(true, true);
            QCoreApplication::processEvents();
        }
}

TEST_F(Choices, MusicComesInTheChosenLanguage)
{
    Tvideo_downloader &item = large_page();
    item.set_target_container(tgc_mp3);
    // No picture of the page has the height 0, so only an offer of sound alone can fit.
    choose(item, 0, u"ar"_s);
    EXPECT_EQ(arrived(item), u"mp3 22050"_s);
}

} // namespace

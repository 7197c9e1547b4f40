/*
 * Checks what parse_probe makes of the JSON that ffprobe prints, and how fitting_extension names a
 * file after such a reading. The parser picks one picture and one sound, and compares the end of
 * the last packets with the promised duration to tell whether the file breaks off. What ffprobe
 * notes besides its JSON can be passed as a second argument and weakens that promise.
 */
#include "engine/model/media_reading.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(MediaReading, TakesWhatAPlayerWouldTake)
{
    const QByteArray output = R"({"streams": [
        {"codec_name": "mjpeg", "codec_type": "video", "width": 600, "height": 600,
         "disposition": {"default": 0, "attached_pic": 1}},
        {"codec_name": "h264", "codec_type": "video", "width": 1281, "height": 721, "pix_fmt": "yuv420p",
         "disposition": {"default": 1, "attached_pic": 0}, "side_data_list": [{"rotation": -90}]},
        {"codec_name": "aac", "codec_type": "audio", "channels": 6, "disposition": {"default": 0},
         "tags": {"language": "deu"}},
        {"codec_name": "opus", "codec_type": "audio", "channels": 2, "sample_rate": "48000",
         "disposition": {"default": 1}, "tags": {"language": "eng"}}],
        "format": {"format_name": "matroska,webm", "duration": "12.480000"}})";
    const auto reading = parse_probe(output);
    ASSERT_TRUE(reading);
    EXPECT_EQ(reading->container, u"matroska,webm"_s);
    EXPECT_DOUBLE_EQ(reading->duration, 12.48);
    // The attached cover comes first but is passed over for the h264 stream. Of the sounds, the
    // default one wins over an earlier one with more channels.
    ASSERT_TRUE(reading->picture() && reading->sound());
    EXPECT_EQ(reading->picture()->width, 1281);
    // A rotation of -90 only sets this flag; the width stays 1281 as stored and is not exchanged
    // with the height.
    EXPECT_TRUE(reading->picture()->is_turned);
    EXPECT_EQ(reading->sound()->language, u"eng"_s);
    EXPECT_EQ(reading->sound()->sample_rate, 48000);

    for (const char *nothing : {"", "{}", R"({"format": {"format_name": "mp3"}, "streams": []})"})
        EXPECT_FALSE(parse_probe(nothing)) << nothing;
    // Of a text that is called a picture, and of a picture that moves, it tells no size.
    const QByteArray image = R"({"streams": [{"codec_type": "video"}], "format": {"format_name": ")";
    EXPECT_FALSE(parse_probe(image + R"(image2"}})"));
    EXPECT_TRUE(parse_probe(image + R"(webp_pipe"}})"));
}

// As ffprobe prints the last packets that it could read.
QByteArray output(const QByteArray &container, double end)
{
    // The last packet begins one second before the end and lasts one second: an end of 60 gives 59
    // + 1. For 0 the list stays empty.
    const QByteArray packets =
        end > 0 ? R"({"pts_time": ")" + QByteArray::number(end - 1) + R"(", "duration_time": "1"})" : "";
    return R"({"packets": [)" + packets + R"(], "streams": [{"codec_type": "video", "width": 8}],
        "format": {"format_name": ")" +
           container + R"(", "start_time": "0", "duration": "100"}})";
}

TEST(MediaReading, FindsOutThatAFileBreaksOff)
{
    struct Case {
        const char *container;
        double end; // 0 where nothing can be read there
        bool breaks_off;
    };
    // The promised duration is 100 throughout, so an end of 60 means that 40 seconds are missing.
    // Whether an empty packet list proves anything depends on the container.
    for (const auto &[container, end, breaks_off] : {
             Case{"mov,mp4", 100, false},
             {"mov,mp4", 99, false}, // some files promise a little more than they have
             {"mov,mp4", 60, true},
             {"mov,mp4", 0, true},
             {"matroska,webm", 60, true},
             {"matroska,webm", 0, false}, // it has no index to search in
             {"mp3", 60, true},
             {"tta", 0, true},
             {"wav", 0, false},
             {"mpegts", 60, false}, // which has no length
         })
        EXPECT_EQ(parse_probe(output(container, end))->breaks_off, breaks_off) << container << end;
    // For a file that breaks off, duration is what can be played, and told_duration keeps the
    // promise.
    EXPECT_EQ(parse_probe(output("mp3", 60))->duration, 60) << "whatever its head says";
    EXPECT_EQ(parse_probe(output("mp3", 60))->told_duration, 100);
    EXPECT_EQ(parse_probe(output("asf", 60).replace(R"("duration": "100")", R"("size": "9")"))->duration, 60);
    const QByteArray notes = "[mp3 @ 0x5] Estimating duration from bitrate, this may be inaccurate\n";
    // The note turns the 100 into a mere estimate, which cannot convict the file. The packets
    // still set the duration to 60, but where there are none, as for wav below, the estimate has
    // to do.
    EXPECT_FALSE(parse_probe(output("mp3", 60), notes)->breaks_off);
    EXPECT_EQ(parse_probe(output("mp3", 60), notes)->duration, 60) << "it may begin with silence";
    EXPECT_EQ(parse_probe(output("wav", 0), notes)->duration, 100);
    const auto uncompressed =
        parse_probe(R"({"packets": [{"size": "1000"}], "streams": [{"codec_type": "audio", "channels": 1,
        "codec_name": "pcm_s16be", "bit_rate": "800"}], "format": {"format_name": "aiff", "duration": "100",
        "size": "5000"}})");
    EXPECT_TRUE(uncompressed->breaks_off);
    // The packet has no time, so bytes must serve: (5000 - 1000) * 8 / 800 = 40 seconds, far from
    // the promised 100.
    EXPECT_EQ(uncompressed->duration, 40);
    // Packets end at 100 and the start is 90. Were the 100 a length, the end would be due at 190
    // and the file would seem broken.
    const QByteArray late =
        output("matroska,webm", 100).replace(R"("start_time": "0")", R"("start_time": "90")");
    EXPECT_FALSE(parse_probe(late)->breaks_off) << "its length is the time of its end";
}

TEST(MediaReading, AFileIsNamedAfterItsContent)
{
    const MediaStream picture{.kind = u"video"_s, .width = 8};
    const MediaStream sound{.kind = u"audio"_s, .channels = 2};
    const MediaReading film{.container = u"mov,mp4,m4a,3gp,3g2,mj2"_s, .streams = {picture, sound}};
    const MediaReading song{.container = film.container, .streams = {sound}};
    const MediaReading mkv{.container = u"matroska,webm"_s, .streams = {picture}};
    // One container name covers several extensions, so the streams decide between mp4 and m4a. A
    // given extension that fits is kept, as m4b and webm are, and so is one about which an empty
    // reading says nothing.
    EXPECT_EQ(fitting_extension(film, u"php"_s), u"mp4"_s);
    EXPECT_EQ(fitting_extension(song, u"php"_s), u"m4a"_s);
    EXPECT_EQ(fitting_extension(song, u"m4b"_s), u"m4b"_s);
    EXPECT_EQ(fitting_extension(mkv, u"mp4"_s), u"mkv"_s);
    EXPECT_EQ(fitting_extension(mkv, u"webm"_s), u"webm"_s);
    EXPECT_EQ(fitting_extension({}, u"mp4"_s), u"mp4"_s);
}

} // namespace

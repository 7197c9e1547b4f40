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
         "disposition": {"default": 1, "attached_pic": 0}},
        {"codec_name": "aac", "codec_type": "audio", "channels": 6, "disposition": {"default": 0},
         "tags": {"language": "deu"}},
        {"codec_name": "opus", "codec_type": "audio", "channels": 2, "sample_rate": "48000",
         "disposition": {"default": 1}, "tags": {"language": "eng"}}],
        "format": {"format_name": "matroska,webm", "duration": "12.480000"}})";
    const auto reading = parse_probe(output);
    ASSERT_TRUE(reading);
    EXPECT_EQ(reading->container, u"matroska,webm"_s);
    EXPECT_DOUBLE_EQ(reading->duration, 12.48);
    ASSERT_TRUE(reading->picture() && reading->sound());
    EXPECT_EQ(reading->picture()->width, 1281);
    EXPECT_EQ(reading->sound()->language, u"eng"_s);
    EXPECT_EQ(reading->sound()->sample_rate, 48000);

    for (const char *nothing : {"", "{}", R"({"format": {"format_name": "mp3"}, "streams": []})"})
        EXPECT_FALSE(parse_probe(nothing)) << nothing;
}

} // namespace

/*
 * Feeds status lines of ffmpeg to parse_ffmpeg_progress and checks the values read from them,
 * including lines that lack some and lines that are no progress at all. The second argument is the
 * whole length in seconds, from which the percentage follows. Values that a line doesn't give stay
 * unset.
 */
#include "engine/model/ffmpeg_progress.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// The lines are ffmpeg 5.1's.
TEST(FfmpegProgress, ReadsAStatusLine)
{
    const Tffmpeg_conversion_progress progress =
        parse_ffmpeg_progress(u"[info] frame=  150 fps= 30 q=-1.0 size=     427kB time=00:00:06.03 bitrate= "
                              u"578.8kbits/s dup=1 drop=2 "
                              "speed=24.4x    ",
                              12.06);
    EXPECT_TRUE(progress.is_progress());
    EXPECT_EQ(progress.frame, 150);
    EXPECT_EQ(progress.fps, 30);
    EXPECT_EQ(progress.q, -1);
    // The kB of ffmpeg is 1024 bytes here, while bit rates count in thousands.
    EXPECT_EQ(progress.size_byte(), 427 * 1024);
    EXPECT_EQ(progress.time_seconds(), 6.03);
    // 578.8 is rounded to a whole number, though the text for display keeps the decimal.
    EXPECT_EQ(progress.bitrate_kbps(), 579);
    EXPECT_EQ(progress.dup, 1);
    EXPECT_EQ(progress.drop, 2);
    EXPECT_EQ(progress.speed, 24.4);
    // 6.03 of 12.06 seconds are done, which makes 50 percent.
    EXPECT_DOUBLE_EQ(progress.percent.value_or(0), 50);
    EXPECT_EQ(progress.progress_text(), u"frame=150  time=00:00:06.03  bitrate=578.8kbits/s  speed=24.40"_s);
}

TEST(FfmpegProgress, SoundAloneCountsNoFrames)
{
    const Tffmpeg_conversion_progress progress = parse_ffmpeg_progress(
        u"[info] size=      48kB time=00:00:06.04 bitrate=  64.7kbits/s speed= 123x    ", 6.04);
    EXPECT_TRUE(progress.is_progress());
    // The frame count is unset rather than 0, so sound alone can be told from a video that hasn't
    // begun.
    EXPECT_FALSE(progress.frame);
    EXPECT_EQ(progress.percent, 100);
}

TEST(FfmpegProgress, TakesWhatTheLineKnows)
{
    const Tffmpeg_conversion_progress early = parse_ffmpeg_progress(
        u"frame=    1 fps=0.0 q=0.0 size=N/A time=-577014:32:22.77 bitrate=N/A speed=2.38e+03x", 10);
    // The negative time is read, but gives no percentage even though the length is known. N/A
    // leaves a value unset.
    EXPECT_TRUE(early.time);
    EXPECT_FALSE(early.percent || early.Lsize || early.bitrate);
    // ffmpeg may write a high speed with an exponent: 2.38e+03 is 2380.
    EXPECT_EQ(early.speed, 2380);

    // The last line of a run names its size otherwise.
    EXPECT_FALSE(parse_ffmpeg_progress(u"frame=  150 Lsize=     427kB time=00:00:06.03", 0).Lsize);
}

// The first line has frame= and time= inside a title, so finding these words somewhere isn't
// enough. A bare "time=" without a value doesn't count either.
TEST(FfmpegProgress, IsInNoOtherLine)
{
    for (QStringView line : {
             u"[info]     title           : frame=5 time=00:00:01.00",
             u"[info]   Stream #0:0: Video: h264, yuv420p, 320x180, q=2-31, 25 fps",
             u"[info] video:369kB audio:51kB subtitle:0kB other streams:0kB",
             u"time=",
             u"",
         })
        EXPECT_FALSE(parse_ffmpeg_progress(line, 10).is_progress()) << line.toString().toStdString();
}

TEST(FfmpegProgress, KnowsItsUnits)
{
    const auto with_size = [](double size, const QString &unit) {
        return Tffmpeg_conversion_progress{.Lsize = size, .Lsize_unit = unit}.size_byte();
    };
    // 1.5 * 1024 * 1024 = 1572864.
    EXPECT_EQ(with_size(1.5, u"MB"_s), 1572864);
    EXPECT_EQ(with_size(7, u"KiB"_s), 7 * 1024); // of ffmpeg 7
    EXPECT_EQ(with_size(7, u"B"_s), 7);
    const auto with_rate = [](double rate, const QString &unit) {
        return Tffmpeg_conversion_progress{.bitrate = rate, .bitrate_unit = unit}.bitrate_kbps();
    };
    EXPECT_EQ(with_rate(2.5, u"mbits/s"_s), 2500);
    // Bytes become bits: 1000 * 8 = 8000.
    EXPECT_EQ(with_rate(1000, u"kbytes/s"_s), 8000);
    EXPECT_EQ(with_rate(64000, u"bits/s"_s), 64);
}

} // namespace

#include "engine/model/conversion.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

const QStringList encoders{u"libx264"_s, u"libx265"_s, u"aac"_s};

QString audio_arguments(const QString &format, float quality, QStringView source,
                        const QString &loudness = {})
{
    TConvertBloc conversion;
    conversion.audio_format = format;
    conversion.audio_quality = quality;
    conversion.audio_loudness = loudness;
    return conversion.ffmpeg_audioparams(source).join(u' ');
}

TEST(AudioArguments, CopyOrEncode)
{
    const struct {
        QStringView format;
        float quality;
        QStringView source;
        QStringView arguments;
    } cases[] = {
        {u"copy", 5, u"opus", u"-c:a copy"},
        {u"", 5, u"?", u"-c:a copy"},
        {u"mp3", 5, u"MP3", u"-c:a copy"},
        {u"aac", 5, u"mp4a.40.2", u"-c:a aac -q:a 5"},
        {u"aac", 2.5, u"opus", u"-c:a aac -q:a 2.5"},
        {u"mp3", 192, u"opus", u"-c:a libmp3lame -b:a 192k"},
        {u"flac", 5, u"opus", u"-c:a flac"},
        {u"opus", 0, u"aac", u"-c:a libopus -b:a 320k"},
        {u"opus", 5, u"aac", u"-c:a libopus -b:a 160k"},
        {u"opus", 9.5, u"aac", u"-c:a libopus -b:a 32k"},
        {u"opus", 96, u"aac", u"-c:a libopus -b:a 96k"},
        {u"aac", -1, u"opus", u""},
        {u"something", 5, u"opus", u"-c:a aac -q:a 5"},
    };
    for (const auto &[format, quality, source, arguments] : cases)
        EXPECT_EQ(audio_arguments(format.toString(), quality, source), arguments.toString());
}

TEST(AudioArguments, LoudnessNeedsEncodingIntoWhatTheFileTakes)
{
    const QString loudness = u"-af  loudnorm"_s;
    EXPECT_EQ(audio_arguments(u"aac"_s, 5, u"aac", loudness), u"-c:a aac -q:a 5 -af loudnorm"_s);
    EXPECT_EQ(audio_arguments(u"copy"_s, 5, u"mp4a.40.2", loudness), u"-c:a aac -q:a 5 -af loudnorm"_s);
    EXPECT_EQ(audio_arguments(u"copy"_s, 5, u"opus", loudness), u"-c:a libopus -b:a 160k -af loudnorm"_s);
    EXPECT_EQ(audio_arguments(u"copy"_s, 5, u"vorbis", loudness), u"-c:a libopus -b:a 160k -af loudnorm"_s);
    EXPECT_EQ(audio_arguments(u"copy"_s, 5, u"mp3", loudness), u"-c:a libmp3lame -q:a 5 -af loudnorm"_s);
}

TEST(VideoArguments, CopyWhatTheContainerTakes)
{
    const struct {
        QStringView format;
        QStringView source;
        int width;
        QStringView arguments;
    } cases[] = {
        {u"copy", u"vp9", 1280, u"-c:v copy"},
        {u"h264", u"avc1.640028", 1280, u"-c:v copy"},
        {u"h264", u"vp09.00.40.08", 1920, u"-c:v libx264 -pix_fmt yuv420p -b:v 2764800"},
        {u"hevc", u"avc1.640028", 1280, u"-c:v copy"},
        {u"hevc", u"hvc1.1.6.L93", 1280, u"-c:v copy"},
        {u"hevc", u"vp9", 1280, u"-c:v libx265 -tag:v hvc1 -b:v 921600"},
        {u"hevc", u"?", 0, u"-c:v libx265 -tag:v hvc1"},
        {u"mov", u"av01.0.05M.08", 1280, u"-c:v libx264 -pix_fmt yuv420p"},
        {u"mov", u"avc1.640028", 1280, u"-c:v copy"},
    };
    for (const auto &[format, source, width, arguments] : cases) {
        TConvertBloc conversion;
        conversion.video_format = format.toString();
        EXPECT_EQ(conversion.ffmpeg_videoparams(source, {.width = width, .height = 720}, encoders).join(u' '),
                  arguments.toString());
    }
    TConvertBloc unknown;
    unknown.video_format = u"mp4"_s;
    EXPECT_THROW(unknown.ffmpeg_videoparams(u"vp9", {}, encoders), std::invalid_argument);
}

TEST(VideoArguments, TakeAnEncoderThatFfmpegHas)
{
    TConvertBloc conversion;
    conversion.set_target(tgc_mp4);
    EXPECT_EQ(conversion.ffmpeg_videoparams(u"vp9", {}, {u"libx264"_s})[1], u"libx264"_s);
    EXPECT_EQ(conversion.ffmpeg_videoparams(u"vp9", {}, {u"libopenh264"_s})[1], u"libopenh264"_s);

    const QString output = u"Encoders:\n"
                           " V..... = Video\n"
                           " .....D = Supports direct rendering method 1\n"
                           " ------\n"
                           " V....D libx264              libx264 H.264 / AVC / MPEG-4 AVC (codec h264)\n"
                           " VFS..D dnxhd                VC3/DNxHD\n"
                           " A..... libmp3lame           libmp3lame MP3 (MPEG audio layer 3) (codec mp3)\n"_s;
    EXPECT_THAT(parse_encoders(output), ElementsAre(u"libx264"_s, u"dnxhd"_s, u"libmp3lame"_s));
}

TEST(Conversion, AContainerBringsItsFormatsOnce)
{
    TConvertBloc conversion;
    EXPECT_TRUE(conversion.set_target(tgc_mp3));
    EXPECT_EQ(conversion.audio_format, u"mp3"_s);
    EXPECT_EQ(conversion.video_format, QString());
    conversion.audio_format = u"flac"_s;
    EXPECT_FALSE(conversion.set_target(tgc_mp3));
    EXPECT_EQ(conversion.audio_format, u"flac"_s);
}

TEST(Conversion, IsStoredByNames)
{
    TConvertBloc conversion;
    conversion.set_target(tgc_mov);
    conversion.audio_quality = 2.5;
    QJsonObject json;
    conversion.json_write(json);
    const QJsonObject stored = json["conversion"_L1].toObject();
    EXPECT_EQ(stored["target_container"_L1], u"tgc_mov"_s);
    EXPECT_EQ(stored["video_codec_flavor"_L1], u"videocodec_microsoft_mediafoundation"_s);

    TConvertBloc read;
    read.json_read(json);
    QJsonObject again;
    read.json_write(again);
    EXPECT_EQ(again, json);
    read.json_read({}); // changes nothing
    EXPECT_EQ(read.target_container, tgc_mov);
}

} // namespace

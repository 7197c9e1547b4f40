/*
 * Pins down the exact ffmpeg arguments that a TConvertBloc builds for a source stream, and when it
 * copies the stream instead of encoding it. The argument lists are joined with spaces before they
 * are compared, so their order counts as much as their content. The audio cases go through one
 * helper and an mkv file, while the video cases use mp4 and also pass the encoders that ffmpeg
 * has. The last tests cover the formats that set_target fills in and the round trip through JSON.
 */
#include "engine/model/conversion.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// Holds both libx264 and libx265, so a case in the video table that expects libx264 for hevc gets
// it because of the picture, not because an encoder is absent.
const QStringList encoders{u"libx264"_s, u"libx265"_s, u"aac"_s};

// The container is fixed to mkv here, so differences between cases come from format, quality,
// source and loudness. An empty loudness means no filter for it, which leaves copying possible.
QString audio_arguments(const QString &format, float quality, const MediaStream &sound,
                        const QString &loudness = {})
{
    TConvertBloc conversion;
    conversion.audio_format = format;
    conversion.audio_quality = quality;
    conversion.audio_loudness = loudness;
    return conversion.ffmpeg_audioparams(sound, file_format(u"mkv")).join(u' ');
}

MediaStream sound(const char *codec, int channels = 2)
{
    return {
        .kind = u"audio"_s, .codec = QString::fromUtf8(codec), .channels = channels, .sample_rate = 44100};
}

// A stream is copied if the format is "copy" or empty, or if the source already has the wanted
// codec. For encoding, small numbers are a quality where lower is better, and a large one such as
// 192 is taken as a bit rate in kbit/s. An unknown format ends up as aac.
TEST(AudioArguments, CopyOrEncode)
{
    const struct {
        QStringView format;
        float quality;
        const char *source;
        QStringView arguments;
    } cases[] = {
        {u"copy", 5, "opus", u"-c:a copy"},
        {u"", 5, "dts", u"-c:a copy"},
        {u"mp3", 5, "mp3", u"-c:a copy"},
        {u"aac", 5, "aac", u"-c:a copy"},
        {u"aac", 5, "opus", u"-c:a aac -b:a 160k"},
        {u"aac", 2.5, "opus", u"-c:a aac -b:a 224k"}, // a better one needs more
        {u"mp3", 2.5, "opus", u"-c:a libmp3lame -q:a 2.5"},
        {u"mp3", 192, "opus", u"-c:a libmp3lame -b:a 192k"},
        {u"flac", 5, "opus", u"-c:a flac"},
        {u"opus", 0, "aac", u"-c:a libopus -b:a 320k"},
        {u"opus", 9.5, "aac", u"-c:a libopus -b:a 32k"},
        {u"aac", -1, "opus", u""},
        {u"something", 5, "opus", u"-c:a aac -b:a 160k"},
    };
    for (const auto &[format, quality, source, arguments] : cases) {
        // ffmpeg can't filter a stream that it copies, so only the encoding cases expect the
        // stereo filter.
        const bool copies = arguments.endsWith(u"copy");
        // At quality -1 the expected codec part is empty and only the filter remains. Trimming
        // removes the space that would then stand in front of it.
        EXPECT_EQ(
            audio_arguments(format.toString(), quality, sound(source)),
            (arguments.toString() + (copies ? QString() : u" -filter:a aformat=channel_layouts=stereo"_s))
                .trimmed());
    }
}

// Evening the loudness needs decoded sound, so even "copy" has to encode here. An ac3 source stays
// ac3, while dts becomes aac.
TEST(AudioArguments, EvenLoudnessInWhatTheFileTakes)
{
    const QString loudness = u"-af loudnorm"_s;
    const QString six = u"aformat=channel_layouts=5.1"_s;
    const QString rate = u":sample_rates=44100"_s;
    // The 480k are 80k for each of six channels, just as two channels get 160k at the same
    // quality. The layout is set again after loudnorm, now with the source's 44100 Hz, because
    // loudnorm can put out a higher sample rate.
    EXPECT_EQ(audio_arguments(u"copy"_s, 5, sound("ac3", 6), loudness),
              u"-c:a ac3 -b:a 480k -filter:a "_s + six + u",loudnorm,"_s + six + rate);
    EXPECT_TRUE(audio_arguments(u"copy"_s, 5, sound("dts", 6), loudness).startsWith("-c:a aac -b:a 480k"_L1));
    const QString stereo = u"aformat=channel_layouts=stereo"_s;
    // Without the loudness filter, mp3 to mp3 would be a copy. MP3 holds two channels at most, so
    // the six are mixed down to stereo.
    EXPECT_EQ(audio_arguments(u"mp3"_s, 5, sound("mp3", 6), loudness),
              u"-c:a libmp3lame -q:a 5 -filter:a "_s + stereo + u",loudnorm,"_s + stereo + rate);
}

TEST(VideoArguments, CopyWhatPlayersShow)
{
    // Pictures in yuv420p need even sides, so the crop cuts off an odd row or column: a width of
    // 853 gives trunc(426.5)*2 = 852.
    const QString made = u" -fps_mode:v vfr -pix_fmt:v yuv420p -filter:v crop=trunc(iw/2)*2:trunc(ih/2)*2"_s;
    // Expected where the source doesn't tell its pixel format. The sources that name yuv420p or
    // yuv420p10le get no range argument.
    const QString narrowed = made + u" -color_range:v tv"_s;
    // The bit rate follows from the size: 1920*1080*2 = 4147200 for h264, and 1280*720*1 = 921600
    // for hevc. The 8x8 picture would get 128, so the lower limit of 100000 applies, and libx264
    // takes it although hevc is wanted. Without a size there is no -b:v.
    const struct {
        QStringView format;
        MediaStream picture;
        QString arguments;
    } cases[] = {
        {u"copy", {.codec = u"vp9"_s}, u"-c:v copy"_s},
        {u"h264", {.codec = u"h264"_s, .pixel_format = u"yuv420p"_s}, u"-c:v copy"_s},
        {u"h264", {.codec = u"hevc"_s, .pixel_format = u"yuv420p10le"_s}, u"-c:v copy -tag:v hvc1"_s},
        {u"hevc", {.codec = u"h264"_s}, u"-c:v copy"_s},
        {u"mov", {.codec = u"av1"_s, .pixel_format = u"yuv420p"_s}, u"-c:v libx264"_s + made},
        {u"h264",
         {.codec = u"vp9"_s, .width = 1920, .height = 1080},
         u"-c:v libx264"_s + narrowed + u" -b:v 4147200"_s},
        {u"hevc",
         {.codec = u"gif"_s, .width = 1280, .height = 720},
         u"-c:v libx265 -tag:v hvc1"_s + narrowed + u" -b:v 921600"_s},
        {u"hevc",
         {.codec = u"vp9"_s, .width = 1280, .height = 720, .pixel_format = u"yuv420p10le"_s},
         u"-c:v libx265 -tag:v hvc1"_s + QString(made).replace(u"yuv420p"_s, u"yuv420p10le"_s) +
             u" -b:v 921600"_s},
        {u"hevc",
         {.codec = u"gif"_s, .width = 8, .height = 8},
         u"-c:v libx264"_s + narrowed + u" -b:v 100000"_s},
    };
    // Bound by value, because the loop sets the kind of each picture and the table itself is
    // const.
    for (auto [format, picture, arguments] : cases) {
        TConvertBloc conversion;
        conversion.video_format = format.toString();
        picture.kind = u"video"_s;
        EXPECT_EQ(conversion.ffmpeg_videoparams(picture, file_format(u"mp4"), encoders).join(u' '),
                  arguments);
    }
    // Unlike the audio side, which falls back to aac, an unknown video format throws.
    TConvertBloc unknown;
    unknown.video_format = u"mp4"_s;
    EXPECT_THROW(unknown.ffmpeg_videoparams({}, file_format(u"mp4"), encoders), std::invalid_argument);
}

// The same h264 stream is kept in mp4 but not in mkv, so the answer depends on the container as
// well as the codec.
TEST(VideoArguments, APhonesPictureStandsUprightInMatroskaToo)
{
    const MediaStream picture{.kind = u"video"_s, .codec = u"h264"_s, .is_turned = true};
    EXPECT_FALSE(TConvertBloc().keeps(picture, file_format(u"mkv")));
    EXPECT_TRUE(TConvertBloc().keeps(picture, file_format(u"mp4")));
}

TEST(VideoArguments, TakeAnEncoderThatFfmpegHas)
{
    TConvertBloc conversion;
    conversion.set_target(tgc_mp4);
    const MediaStream picture{.kind = u"video"_s, .codec = u"vp9"_s, .width = 1280, .height = 720};
    // Each list has a single encoder, so the conversion has to take that one. Index 1 is the value
    // right after -c:v.
    for (const QString &encoder : {u"libx264"_s, u"libopenh264"_s})
        EXPECT_EQ(conversion.ffmpeg_videoparams(picture, file_format(u"mp4"), {encoder})[1], encoder);

    // The legend above the dashes looks much like the entries, so reading has to start below them.
    // The name is the second column; flags and description are dropped.
    const QString output = u"Encoders:\n"
                           " V..... = Video\n"
                           " .....D = Supports direct rendering method 1\n"
                           " ------\n"
                           " V....D libx264              libx264 H.264 / AVC / MPEG-4 AVC (codec h264)\n"
                           " VFS..D dnxhd                VC3/DNxHD\n"
                           " A..... libmp3lame           libmp3lame MP3 (MPEG audio layer 3) (codec mp3)\n"_s;
    EXPECT_THAT(parse_encoders(output), ElementsAre(u"libx264"_s, u"dnxhd"_s, u"libmp3lame"_s));
}

// set_target tells whether the container changed. Setting the same one again returns false and
// leaves a format that was picked since then, here flac, as it is.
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

    // Comparing the JSON of both objects covers whatever json_write stores, without naming the
    // fields one by one.
    TConvertBloc read;
    read.json_read(json);
    QJsonObject again;
    read.json_write(again);
    EXPECT_EQ(again, json);
    read.json_read({}); // changes nothing
    EXPECT_EQ(read.target_container, tgc_mov);
}

} // namespace

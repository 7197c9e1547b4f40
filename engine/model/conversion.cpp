#include "engine/model/conversion.h"

#include "core/types/plain_json.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

bool is_copy(const QString &format)
{
    return format.isEmpty() || format == "copy"_L1;
}

// ffmpeg writes these into Matroska without a name or their colours, or not at all, and forgets to turn a
// picture.
bool matroska_takes(const MediaStream &stream)
{
    static const QStringList others{u"gif"_s,       u"apng"_s,      u"webp"_s,     u"qtrle"_s,
                                    u"smc"_s,       u"dirac"_s,     u"flashsv2"_s, u"rawvideo"_s,
                                    u"adpcm_swf"_s, u"nellymoser"_s};
    return !stream.is_turned && !others.contains(stream.codec);
}

// The kinds of H.264, HEVC and MPEG-4 that usual players show.
bool is_widely_shown(const MediaStream &picture)
{
    const QString &format = picture.pixel_format;
    const bool has_usual_colours = format.isEmpty() || format == "yuv420p"_L1 || format == "yuvj420p"_L1;
    if (picture.codec == "hevc"_L1)
        return has_usual_colours || format == "yuv420p10le"_L1;
    return has_usual_colours && (picture.codec == "h264"_L1 || picture.codec == "mpeg4"_L1);
}

struct SoundEncoder {
    QStringView codec;
    QStringView name;
    bool is_lossless = false;
};
constexpr SoundEncoder sound_encoders[] = {
    {u"aac", u"aac"},
    {u"mp3", u"libmp3lame"},
    {u"opus", u"libopus"},
    {u"vorbis", u"libvorbis"},
    {u"ac3", u"ac3"},
    {u"eac3", u"eac3"},
    {u"mp2", u"mp2"},
    {u"wmav2", u"wmav2"},
    {u"flac", u"flac", true},
    {u"alac", u"alac", true},
    {u"pcm_s16le", u"pcm_s16le", true},
    {u"pcm_s16be", u"pcm_s16be", true},
    {u"pcm_s24le", u"pcm_s24le", true},
};

const SoundEncoder *find_encoder(QStringView codec)
{
    const auto *found = std::ranges::find(sound_encoders, codec, &SoundEncoder::codec);
    return found == std::end(sound_encoders) ? nullptr : found;
}

// Among ffmpeg's many names for them, those that every encoder knows.
QString channel_layout(int channels, QStringView codec)
{
    constexpr QStringView stereo_codecs[] = {u"mp3", u"mp2", u"wmav2"};
    if (channels == 1)
        return u"mono"_s;
    if (channels < 3 || std::ranges::count(stereo_codecs, codec))
        return u"stereo"_s;
    return channels < 8 ? u"5.1"_s : u"7.1"_s;
}

QStringList quality_arguments(const SoundEncoder &encoder, float quality, int channels)
{
    if (quality < 0)
        return {};
    QStringList arguments{u"-c:a"_s, encoder.name.toString()};
    if (encoder.is_lossless)
        return arguments;
    // Each scale is another: 0 is the best MP3, 10 the best Vorbis. The others have none, or a poor one.
    if (quality <= 9 && encoder.codec == u"mp3")
        return arguments << u"-q:a"_s << QString::number(quality);
    if (quality <= 10 && encoder.codec == u"vorbis")
        return arguments << u"-q:a"_s << QString::number(10 - quality);

    constexpr int kbps_by_quality[] = {320, 320, 256, 224, 192, 160, 128, 112, 80, 64, 32};
    const int kbps =
        quality <= 10 ? kbps_by_quality[int(std::ceil(quality))] * channels / 2 : qRound(quality);
    return arguments << u"-b:a"_s << u"%1k"_s.arg(kbps);
}

const QStringList h264_encoders{u"libx264"_s, u"libopenh264"_s};
const QStringList hevc_encoders = QStringList{u"libx265"_s} + h264_encoders; // mp4 takes both
constexpr int smallest_hevc_side = 16;
constexpr qint64 lowest_bit_rate = 100'000; // encoders refuse that of a tiny picture

} // namespace

bool TConvertBloc::set_target(etarget_container container)
{
    if (container == target_container)
        return false;
    target_container = container;
    const TargetFormat format = target_format(container);
    video_format = format.video.toString();
    audio_format = format.sound.toString();
    return true;
}

void TConvertBloc::json_write(QJsonObject &json) const
{
    json["conversion"_L1] = fields_as_json(*this);
}

void TConvertBloc::json_read(const QJsonObject &json)
{
    read_fields(json["conversion"_L1].toObject(), *this);
}

QString TConvertBloc::sound_format() const
{
    return drops_picture() ? target_format(target_container).sound.toString() : audio_format;
}

bool TConvertBloc::keeps(const MediaStream &stream, const FileFormat &file) const
{
    const bool needs_times = !file.is(u"avi") && !file.is(u"asf") && !file.is(u"mpeg");
    if ((file.is(u"matroska") && !matroska_takes(stream)) || (stream.lacks_times && needs_times))
        return false;
    if (stream.kind == "video"_L1)
        return is_copy(video_format) || is_widely_shown(stream);
    return audio_loudness.isEmpty() && (is_copy(sound_format()) || stream.codec == sound_format());
}

QStringList TConvertBloc::ffmpeg_audioparams(const MediaStream &sound, const FileFormat &file) const
{
    if (keeps(sound, file))
        return {u"-c:a"_s, u"copy"_s};
    const SoundEncoder *encoder = find_encoder(is_copy(sound_format()) ? sound.codec : sound_format());
    if (!encoder)
        encoder = find_encoder(file.sound);
    if (!encoder)
        encoder = find_encoder(u"aac");

    const QString layout = u"aformat=channel_layouts="_s + channel_layout(sound.channels, encoder->codec);
    QStringList filters{layout};
    if (!audio_loudness.isEmpty()) // it answers at 192 kHz
        filters << audio_loudness.section(u' ', -1) << layout + u":sample_rates=%1"_s.arg(sound.sample_rate);
    return quality_arguments(*encoder, audio_quality, sound.channels) << u"-filter:a"_s << filters.join(u',');
}

QStringList TConvertBloc::ffmpeg_videoparams(const MediaStream &picture, const FileFormat &file,
                                             const QStringList &encoders) const
{
    if (!is_copy(video_format) && !QStringList{u"h264"_s, u"hevc"_s, u"mov"_s}.contains(video_format))
        throw std::invalid_argument("unsupported video format for output");
    // Some players refuse HEVC under another name.
    const bool has_names = file.is(u"mp4") || file.is(u"mov");
    const QStringList name = has_names ? QStringList{u"-tag:v"_s, u"hvc1"_s} : QStringList();
    if (keeps(picture, file))
        return QStringList{u"-c:v"_s, u"copy"_s} + (picture.codec == "hevc"_L1 ? name : QStringList());

    const bool makes_hevc =
        video_format == "hevc"_L1 && std::min(picture.width, picture.height) >= smallest_hevc_side;
    const QStringList &candidates = makes_hevc ? hevc_encoders : h264_encoders;
    const auto found =
        std::ranges::find_if(candidates, [&](const QString &encoder) { return encoders.contains(encoder); });
    const QString encoder = found == candidates.end() ? candidates.first() : *found;
    QStringList arguments{u"-c:v"_s, encoder};
    if (encoder == "libx265"_L1)
        arguments += name;
    // Players know no other colours, but ten bits in HEVC, and those go with even sizes only. Pictures that
    // last stay single.
    const bool keeps_ten_bits = encoder == "libx265"_L1 && picture.pixel_format.endsWith("10le"_L1);
    const QString colours = keeps_ten_bits ? u"yuv420p10le"_s : u"yuv420p"_s;
    arguments << u"-fps_mode:v"_s << u"vfr"_s << u"-pix_fmt:v"_s << colours << u"-filter:v"_s
              << u"crop=trunc(iw/2)*2:trunc(ih/2)*2"_s;
    // ffmpeg 7 would keep a telephone's full range; ffmpeg 5 only misnames one that it needn't convert.
    if (picture.pixel_format != colours)
        arguments << u"-color_range:v"_s << u"tv"_s;
    const int bits_per_pixel = video_format == "h264"_L1 ? 2 : video_format == "hevc"_L1 ? 1 : 0;
    if (const qint64 rate = qint64(picture.width) * picture.height * bits_per_pixel; rate > 0)
        arguments << u"-b:v"_s << QString::number(std::max(rate, lowest_bit_rate));
    return arguments;
}

QStringList parse_encoders(const QString &output)
{
    static const QRegularExpression line(u"^ [VAS][A-Z.]{5} ([^\\s=]+)"_s,
                                         QRegularExpression::MultilineOption);
    QStringList encoders;
    for (const QRegularExpressionMatch &match : line.globalMatch(output))
        encoders += match.captured(1);
    return encoders;
}

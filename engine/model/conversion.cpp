#include "engine/model/conversion.h"

#include "core/types/plain_json.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

bool starts_with_any(QStringView codec, std::initializer_list<QLatin1StringView> prefixes)
{
    return std::ranges::any_of(
        prefixes, [&](QLatin1StringView prefix) { return codec.startsWith(prefix, Qt::CaseInsensitive); });
}

// What a container is filled with where the source does not suit it.
struct Formats {
    QString video;
    QString audio;
};
Formats formats_for(etarget_container container)
{
    switch (container) {
    case tgc_mp4:
        return {u"hevc"_s, u"aac"_s};
    case tgc_mov:
        return {u"h264"_s, u"aac"_s};
    case tgc_mp3:
        return {{}, u"mp3"_s};
    default:
        return {u"copy"_s, u"copy"_s};
    }
}

QStringList ffmpeg_audio_quality_params(const QString &encoder, float quality, bool variable_rate_allowed)
{
    if (quality < 0)
        return {};
    QStringList arguments{u"-c:a"_s, encoder};
    if (variable_rate_allowed && quality <= 9)
        return arguments << u"-q:a"_s << QString::number(quality);

    constexpr int kbps_by_quality[] = {320, 320, 256, 224, 192, 160, 128, 112, 80, 64, 32};
    const int kbps = quality <= 10 ? kbps_by_quality[int(std::ceil(quality))] : qRound(quality);
    return arguments << u"-b:a"_s << u"%1k"_s.arg(kbps);
}

// For a sound whose loudness changes while its container stays: webm takes no aac, and mp3 only itself.
QString similar_format(QStringView codec)
{
    for (const auto &format : {u"opus"_s, u"mp3"_s, u"flac"_s})
        if (codec.contains(format, Qt::CaseInsensitive))
            return format;
    const bool suits_webm = codec == "webm"_L1 || codec.contains("vorbis"_L1, Qt::CaseInsensitive);
    return suits_webm ? u"opus"_s : u"aac"_s;
}

QStringList video_arguments(const QStringList &candidates, const QStringList &encoders)
{
    const auto found =
        std::ranges::find_if(candidates, [&](const QString &encoder) { return encoders.contains(encoder); });
    const QString encoder = found == candidates.end() ? candidates.first() : *found;
    if (encoder == "libx265"_L1)
        return {u"-c:v"_s, encoder, u"-tag:v"_s, u"hvc1"_s};  // else some players refuse the file
    return {u"-c:v"_s, encoder, u"-pix_fmt"_s, u"yuv420p"_s}; // older players know no other
}

QStringList bit_rate(const Tydl_stream_spec &video, int bits_per_pixel)
{
    const qint64 rate = qint64(video.width) * video.height * bits_per_pixel;
    if (rate < 1)
        return {};
    return {u"-b:v"_s, QString::number(rate)};
}

const QStringList h264_encoders{u"libx264"_s, u"libopenh264"_s};
const QStringList hevc_encoders = QStringList{u"libx265"_s} + h264_encoders; // mp4 takes both

} // namespace

bool TConvertBloc::set_target(etarget_container container)
{
    if (container == target_container)
        return false;
    target_container = container;
    const Formats formats = formats_for(container);
    video_format = formats.video;
    audio_format = formats.audio;
    return true;
}

void TConvertBloc::json_write(QJsonObject &json) const
{
    QJsonObject conversion;
    write_fields(conversion, *this);
    json["conversion"_L1] = conversion;
}

void TConvertBloc::json_read(const QJsonObject &json)
{
    read_fields(json["conversion"_L1].toObject(), *this);
}

QStringList TConvertBloc::ffmpeg_audioparams(QStringView source_codec, const QString &format) const
{
    QString wanted = format.isEmpty() ? audio_format : format;
    const bool mov_refuses = video_format == "mov"_L1 && source_codec.startsWith("opus"_L1);
    const bool keeps_codec = (wanted.isEmpty() || wanted == "copy"_L1) && !mov_refuses;
    const bool has_codec = !wanted.isEmpty() && source_codec.contains(wanted, Qt::CaseInsensitive);
    if (audio_loudness.isEmpty() && (keeps_codec || has_codec))
        return {u"-c:a"_s, u"copy"_s};
    if (keeps_codec)
        wanted = similar_format(source_codec);

    QStringList arguments;
    if (wanted == "flac"_L1)
        arguments = {u"-c:a"_s, u"flac"_s};
    else if (wanted == "mp3"_L1)
        arguments = ffmpeg_audio_quality_params(u"libmp3lame"_s, audio_quality, true);
    else if (wanted == "opus"_L1)
        arguments = ffmpeg_audio_quality_params(u"libopus"_s, audio_quality, false);
    else
        arguments = ffmpeg_audio_quality_params(u"aac"_s, audio_quality, true);
    return arguments + audio_loudness.split(u' ', Qt::SkipEmptyParts);
}

QStringList TConvertBloc::ffmpeg_videoparams(QStringView source_codec, const Tydl_stream_spec &video,
                                             const QStringList &encoders) const
{
    QStringList copy{u"-c:v"_s, u"copy"_s};
    if (video_format.isEmpty() || video_format == "copy"_L1)
        return copy;
    if (video_format == "h264"_L1) {
        if (starts_with_any(source_codec, {"avc1"_L1, "h264"_L1, "x264"_L1}))
            return copy;
        return video_arguments(h264_encoders, encoders) + bit_rate(video, 2);
    }
    if (video_format == "hevc"_L1) {
        if (mp4_takes_video(source_codec))
            return copy;
        return video_arguments(hevc_encoders, encoders) + bit_rate(video, 1);
    }
    if (video_format == "mov"_L1)
        return starts_with_any(source_codec, {"vp"_L1, "av0"_L1, "av1"_L1})
                   ? video_arguments(h264_encoders, encoders)
                   : copy;
    throw std::invalid_argument("unsupported video format for output");
}

bool mp4_takes_video(QStringView codec)
{
    return starts_with_any(
        codec, {"avc"_L1, "mp4"_L1, "h264"_L1, "x264"_L1, "hevc"_L1, "hvc1"_L1, "hev1"_L1, "h265"_L1});
}

bool mp4_takes_audio(QStringView codec)
{
    return starts_with_any(codec, {"mp4"_L1, "m4a"_L1, "aac"_L1});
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

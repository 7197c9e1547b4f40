#include "engine/model/stream_spec.h"

#include "core/text/addresses.h"
#include "core/types/plain_json.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QUrl>

#include <limits>
#include <span>

using namespace Qt::StringLiterals;

namespace {

int whole_kbps(double bits_over_125, double duration)
{
    constexpr double most = std::numeric_limits<int>::max();
    return int(qBound(-most, bits_over_125 / (duration * 125), most));
}

struct CodecScore {
    QLatin1StringView prefix;
    float score;
};

constexpr CodecScore video_scores[] = {
    {"av01"_L1, 1},    {"av1"_L1, 1},       {"vp09"_L1, 0.67F},   {"vp9"_L1, 0.67F}, {"hevc"_L1, 0.6F},
    {"h265"_L1, 0.6F}, {"h.265"_L1, 0.6F},  {"h264"_L1, 0.5F},    {"avc"_L1, 0.5F},  {"h.266"_L1, 0.5F},
    {"mp4"_L1, 0.35F}, {"mpeg4"_L1, 0.35F}, {"mpeg.4"_L1, 0.35F},
};
constexpr CodecScore audio_scores[] = {
    {"opus"_L1, 1}, {"aac"_L1, 0.8F}, {"mp4"_L1, 0.7F}, {"ogg"_L1, 0.6F}, {"mp3"_L1, 0.5F},
};

float codec_score(QStringView codec, std::span<const CodecScore> scores)
{
    for (const CodecScore &known : scores)
        if (codec.startsWith(known.prefix, Qt::CaseInsensitive))
            return known.score;
    return 0.2F;
}

QString json_text(const QJsonValue &value)
{
    return value.isObject()
               ? QString::fromUtf8(QJsonDocument(value.toObject()).toJson(QJsonDocument::Compact))
               : QString();
}

} // namespace

bool Tydl_stream_spec::json_read(const QJsonObject &json)
{
    *this = {};
    read_fields(json, *this);
    source = address_mark(manifest_url.isEmpty() ? url : manifest_url);
    host = QUrl(url).host();
    _format = short_description = json["format"_L1].toString();
    downloader_options = json_text(json["downloader_options"_L1]);
    http_headers = json_text(json["http_headers"_L1]);
    for (const auto &element : json["subformats"_L1].toArray())
        subformats.emplace_back().json_read(element.toObject());
    return !format_id.isEmpty();
}

QJsonObject Tydl_stream_spec::json_write() const
{
    QJsonObject json;
    write_fields(json, *this);
    json["format"_L1] = short_description;
    if (!downloader_options.isEmpty())
        json["downloader_options"_L1] = QJsonDocument::fromJson(downloader_options.toUtf8()).object();
    if (!http_headers.isEmpty())
        json["http_headers"_L1] = QJsonDocument::fromJson(http_headers.toUtf8()).object();
    return json;
}

bool stream_has_video(const Tydl_stream_spec &stream)
{
    if (stream.vcodec.isEmpty())
        return stream.width > 0 || stream.height > 0 || stream.acodec == "none"_L1;
    return stream.vcodec != "none"_L1;
}

bool stream_has_audio(const Tydl_stream_spec &stream)
{
    if (stream.acodec.isEmpty()) // as that of the sounds in an HLS playlist
        return stream.abr > 0 || stream.asr > 0 || stream.vcodec == "none"_L1;
    // Next to a video, an unknown codec stands for none.
    return stream.acodec != "none"_L1 && !(stream.acodec == "?"_L1 && stream_has_video(stream));
}

bool stream_may_be_film(const Tydl_stream_spec &stream)
{
    return stream_has_video(stream) || (stream.vcodec.isEmpty() && !stream_has_audio(stream));
}

bool stream_has_audio_video(const Tydl_stream_spec &stream)
{
    return stream_has_video(stream) && stream_has_audio(stream);
}

bool stream_is_dash(const Tydl_stream_spec &stream)
{
    return stream.protocol.contains("dash"_L1) ||
           (stream.vcodec.isEmpty() && stream.acodec.isEmpty() && stream.format_id.contains("mpd-"_L1));
}

QString stream_language(const Tydl_stream_spec &stream)
{
    const QString language = stream.lang.trimmed();
    return language.isEmpty() ? stream.language.trimmed() : language;
}

QString build_name_suffix(const Tydl_stream_spec &stream, bool is_partial)
{
    return is_partial && !stream_has_audio_video(stream) ? u".f%1.part"_s.arg(stream.format_id) : QString();
}

void calc_missing_bitrate(Tydl_stream_spec &stream, double duration)
{
    if (duration <= 0)
        return;
    const auto size = double(stream.filesize);
    if (stream_has_audio_video(stream)) {
        if (stream.vbr <= 0 && stream.abr >= 1 && stream.filesize >= 1)
            stream.vbr = whole_kbps(size - duration * stream.abr * 125, duration);
    } else if (stream_has_video(stream) && stream.vbr < 1) {
        stream.vbr = whole_kbps(size, duration);
    } else if (stream_has_audio(stream) && stream.abr < 1) {
        stream.abr = whole_kbps(size, duration);
    }
}

float video_codec_efficiency_score(const Tydl_stream_spec &stream)
{
    return stream_has_video(stream) ? codec_score(stream.vcodec, video_scores) : 0;
}

float audio_codec_efficiency_score(const Tydl_stream_spec &stream)
{
    return stream_has_audio(stream) ? codec_score(stream.acodec, audio_scores) : 0;
}

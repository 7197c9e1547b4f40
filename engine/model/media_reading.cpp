#include "engine/model/media_reading.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

const MediaStream *first_of(const QList<MediaStream> &streams, QLatin1StringView kind)
{
    const MediaStream *first = nullptr;
    for (const MediaStream &stream : streams) {
        if (stream.kind != kind || stream.is_cover)
            continue;
        if (stream.is_default)
            return &stream;
        if (!first)
            first = &stream;
    }
    return first;
}

// AVI has the order of decoding alone. From that ffmpeg can tell the times of its own B-frames, but not of
// those that refer to each other, nor of XviD's and DivX's.
bool has_hard_order(const QJsonObject &stream)
{
    const int reordered = stream["has_b_frames"_L1].toInt();
    const bool is_foreign =
        stream["codec_name"_L1] == "mpeg4"_L1 && stream["codec_tag_string"_L1] != "FMP4"_L1;
    return reordered > 1 || (reordered == 1 && is_foreign);
}

MediaStream read_stream(const QJsonObject &stream, bool is_avi)
{
    const QJsonObject marks = stream["disposition"_L1].toObject();
    return {
        .index = stream["index"_L1].toInt(),
        .kind = stream["codec_type"_L1].toString(),
        .codec = stream["codec_name"_L1].toString(),
        .width = stream["width"_L1].toInt(),
        .height = stream["height"_L1].toInt(),
        .pixel_format = stream["pix_fmt"_L1].toString(),
        .lacks_times = is_avi && has_hard_order(stream),
        .channels = stream["channels"_L1].toInt(),
        .sample_rate = stream["sample_rate"_L1].toString().toInt(),
        .language = stream["tags"_L1]["language"_L1].toString(),
        .is_default = marks["default"_L1].toInt() == 1,
        .is_cover = marks["attached_pic"_L1].toInt() == 1,
    };
}

} // namespace

bool MediaStream::is_picture() const
{
    return kind == "video"_L1 && !is_cover && !codec.isEmpty();
}

bool MediaStream::is_sound() const
{
    return kind == "audio"_L1 && !codec.isEmpty();
}

bool MediaReading::is_in(QStringView muxer) const
{
    return container.split(u',').contains(muxer);
}

const MediaStream *MediaReading::picture() const
{
    return first_of(streams, "video"_L1);
}

const MediaStream *MediaReading::sound() const
{
    return first_of(streams, "audio"_L1);
}

QStringList probe_arguments(const QString &path)
{
    return {u"-v"_s,           u"error"_s,         u"-of"_s,         u"json"_s,
            u"-show_format"_s, u"-show_streams"_s, u"file:"_s + path};
}

std::optional<MediaReading> parse_probe(const QByteArray &output)
{
    const QJsonObject document = QJsonDocument::fromJson(output).object();
    const QJsonObject format = document["format"_L1].toObject();
    MediaReading reading{.container = format["format_name"_L1].toString(),
                         .duration = format["duration"_L1].toString().toDouble()};
    for (const auto &stream : document["streams"_L1].toArray())
        reading.streams += read_stream(stream.toObject(), reading.container == "avi"_L1);
    if (!reading.is_known() || reading.streams.isEmpty())
        return std::nullopt;
    return reading;
}

/*
 * Asks ffprobe about a media file and makes a MediaReading of its answer, from which fitting file
 * extensions are chosen. probe_arguments says what to ask, and its EndSearch decides whether the
 * answer has packets from the file's end. parse_probe reads the container and the tags, then
 * compares the length told with where those packets end, and then reads the streams and drops the
 * empty ones. ffprobe writes many numbers as strings, hence the conversions by way of text; a
 * missing value becomes 0 or empty.
 */
#include "engine/model/media_reading.h"

#include "engine/model/sent_file.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_tag = 1000;

// What files with that container are called.
struct Kind {
    // The beginning of the container's name. The comma belongs to names that are lists, such as
    // "mov,mp4,m4a".
    QStringView container;
    QStringView for_picture;
    QStringView for_sound;
    QStringView others = {};

    bool has(QStringView extension) const
    {
        return extension == for_picture || extension == for_sound ||
               others.split(u' ', Qt::SkipEmptyParts).contains(extension);
    }
};
// fitting_extension takes the first whose container begins the name, so "mpegts" has to stand
// before "mpeg", or a transport stream would be called "mpg".
constexpr Kind kinds[] = {
    {u"mov,", u"mp4", u"m4a", u"mov m4v m4b 3gp f4v"},
    {u"matroska,", u"mkv", u"mka", u"webm weba"},
    {u"mpegts", u"ts", u"ts", u"mts m2ts"},
    {u"mpeg", u"mpg", u"mpg", u"mpeg vob"},
    {u"ogg", u"ogv", u"ogg", u"oga opus"},
    {u"asf", u"wmv", u"wma", u"asf"},
    {u"flv", u"flv", u"flv", u"f4v"},
    {u"png_pipe", u"png", u"png"},
    {u"jpeg_pipe", u"jpg", u"jpg", u"jpeg"},
    {u"webp_pipe", u"webp", u"webp"},
};
// Others are called like the container itself.
constexpr QStringView plain_containers =
    u"avi mp3 aac ac3 flac wav aiff amr ape au caf mxf rm tta w64 wv gif";

// The default stream wins over an earlier one; without a default it is the first. Covers don't
// count. The result points into the list, so it holds only while the list is unchanged, and it is
// null where there is no such stream.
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

// Some containers may have the order of decoding alone. From that ffmpeg can tell the times of its own
// B-frames, but not of those that refer to each other, nor of XviD's and DivX's, nor of H.264 in MPEG.
bool has_hard_order(const QJsonObject &stream, const QString &container)
{
    const int reordered = stream["has_b_frames"_L1].toInt();
    const QString codec = stream["codec_name"_L1].toString();
    const bool is_foreign = (codec == "mpeg4"_L1 && stream["codec_tag_string"_L1] != "FMP4"_L1) ||
                            (codec == "h264"_L1 && container == "mpeg"_L1);
    // Two or more reordered frames are hard in any codec. With one it depends: "mpeg4" tagged
    // "XVID" is hard, tagged "FMP4" it isn't.
    return reordered > 1 || (reordered == 1 && is_foreign);
}

// Where the packets weren't asked for, they may be such.
bool may_have_order_alone(const QString &container, const QJsonValue &packets)
{
    // The container must have exactly this name. One packet without pts_time is enough, while an
    // empty list of packets counts as having the times.
    return QStringList{u"avi"_s, u"asf"_s, u"mpeg"_s}.contains(container) &&
           (packets.isUndefined() || std::ranges::any_of(packets.toArray(), [](const QJsonValue &packet) {
                return packet["pts_time"_L1].isUndefined();
            }));
}

// Such sound is as long as it is large. The only packet may be a cover.
double uncompressed_length(const QJsonObject &document)
{
    const QJsonValue sound = document["streams"_L1][0];
    const double rate = sound["bit_rate"_L1].toString().toDouble();
    const bool is_uncompressed = sound["codec_name"_L1].toString().startsWith("pcm_"_L1) && rate > 0;
    const double size = document["format"_L1]["size"_L1].toString().toDouble() -
                        document["packets"_L1][0]["size"_L1].toString().toDouble();
    // Bytes times 8 by bits per second: 1764000 bytes at 1411200 bits per second are 10 seconds.
    // Without a rate the length is unknown, and the check also keeps the division from a zero.
    return is_uncompressed ? size * 8 / rate : 0;
}

// The packets are the last ones that can be read. 0 where nothing tells.
double length_read(const MediaReading &reading, const QJsonObject &document)
{
    if (reading.is_in(u"aiff") || reading.is_in(u"au"))
        return uncompressed_length(document);
    const QJsonArray packets = document["packets"_L1].toArray();
    if (packets.isEmpty())
        return 0;
    double end = 0;
    for (const auto &packet : packets) { // some have the time of decoding alone
        const double time = std::max(packet["pts_time"_L1].toString().toDouble(),
                                     packet["dts_time"_L1].toString().toDouble());
        // The packet read last needn't end last, since streams are interleaved and frames
        // reordered, so the greatest end counts.
        end = std::max(end, time + packet["duration_time"_L1].toString().toDouble());
    }
    const bool is_matroska = reading.container.startsWith("matroska,"_L1);
    const double start = document["format"_L1]["start_time"_L1].toString().toDouble();
    // With a start at 1.4 and an end at 61.4 the length is 60, but in Matroska 61.4.
    return is_matroska ? end : end - start; // its length counts from 0, whenever it begins
}

// Sets breaks_off, and corrects the duration where the packets know better than the file. Needs
// the container and the duration to be filled in already.
void look_at_end(MediaReading &reading, const QJsonObject &document, bool is_length_guessed)
{
    // The first two have no length but the time of their end.
    if (reading.is_in(u"mpegts") || reading.is_in(u"mpeg") || reading.is_image())
        return;
    const double length = length_read(reading, document);
    if (length == 0) {
        // No packet could be read at the end. These containers told a length of their own, so that
        // their end is missing means that the file breaks off. A guessed length proves nothing.
        const bool has_index =
            reading.container.startsWith("mov,"_L1) || reading.is_in(u"flv") || reading.is_in(u"tta");
        reading.breaks_off = has_index && !is_length_guessed;
        return;
    }
    // A guess isn't what the file told, so it becomes 0, which nothing falls short of, and the
    // measured length replaces it. A told length of 100 with packets up to 60 breaks off, and the
    // duration becomes 60; with packets up to 99 it stays 100.
    reading.told_duration = is_length_guessed ? 0 : reading.duration;
    reading.breaks_off = falls_short(length, reading.told_duration);
    if (reading.breaks_off || reading.told_duration <= 0)
        reading.duration = length;
}

// One without these was guessed from the file's name.
bool has_content(const MediaStream &stream)
{
    // Streams that are neither video nor audio, such as subtitles, pass.
    return stream.kind == "video"_L1 ? stream.width > 0 : stream.kind != "audio"_L1 || stream.channels > 0;
}

// As phones do it, which film lying and have the player turn the picture.
bool is_turned(const QJsonObject &stream)
{
    return std::ranges::any_of(stream["side_data_list"_L1].toArray(),
                               [](const QJsonValue &data) { return data["rotation"_L1].toInt() != 0; });
}

// The initializers have to keep the order in which MediaStream declares its members, as C++
// demands.
MediaStream read_stream(const QJsonObject &stream, bool lacks_times)
{
    const QJsonObject marks = stream["disposition"_L1].toObject();
    const QString rate = stream["avg_frame_rate"_L1].toString();
    return {
        .index = stream["index"_L1].toInt(),
        .kind = stream["codec_type"_L1].toString(),
        .codec = stream["codec_name"_L1].toString(),
        .width = stream["width"_L1].toInt(),
        .height = stream["height"_L1].toInt(),
        .pixel_format = stream["pix_fmt"_L1].toString(),
        .is_turned = is_turned(stream),
        .lacks_times = lacks_times,
        .rate = rate.startsWith(u'0') ? QString() : rate, // "0/0"
        .channels = stream["channels"_L1].toInt(),
        .sample_rate = stream["sample_rate"_L1].toString().toInt(),
        .language = stream["tags"_L1]["language"_L1].toString(),
        .is_default = marks["default"_L1].toInt() == 1,
        .is_cover = marks["attached_pic"_L1].toInt() == 1,
    };
}

// Ogg has them at its sound, and Matroska writes most of them in capitals.
MediaTags read_tags(const QJsonObject &document)
{
    MediaTags tags;
    // Overwrites a tag only if it is there, so where it is called several times, the last that has
    // a tag wins.
    const auto take = [&](const QJsonObject &told) {
        for (auto tag = told.begin(); tag != told.end(); ++tag)
            for (const auto &[name, text] : {std::pair{"title"_L1, &tags.title},
                                             {"artist"_L1, &tags.artist},
                                             {"album"_L1, &tags.album},
                                             {"date"_L1, &tags.date}})
                if (tag.key().compare(name, Qt::CaseInsensitive) == 0)
                    *text = tag->toString().trimmed().left(longest_tag);
    };
    const QJsonObject format = document["format"_L1].toObject();
    if (format["format_name"_L1] == "ogg"_L1)
        take(document["streams"_L1][0]["tags"_L1].toObject());
    // Taken after those of the sound, so a tag of the whole file has precedence in Ogg.
    take(format["tags"_L1].toObject());
    return tags;
}

} // namespace

// Stricter than picture(), which doesn't ask whether the codec has a name.
bool MediaStream::is_picture() const
{
    return kind == "video"_L1 && !is_cover && !codec.isEmpty();
}

bool MediaStream::is_sound() const
{
    return kind == "audio"_L1 && !codec.isEmpty();
}

// Compares whole names: "mp4" is in "mov,mp4,m4a", but "mpeg" isn't in "mpegts".
bool MediaReading::is_in(QStringView muxer) const
{
    return container.split(u',').contains(muxer);
}

bool MediaReading::is_image() const
{
    return container.endsWith("_pipe"_L1) ||
           QStringList{u"image2"_s, u"gif"_s, u"apng"_s}.contains(container);
}

const MediaStream *MediaReading::picture() const
{
    return first_of(streams, "video"_L1);
}

const MediaStream *MediaReading::sound() const
{
    return first_of(streams, "audio"_L1);
}

// Allows for one percent and a second, since told lengths are rarely exact. Of 600 seconds the
// limit is about 593: 592 falls short, 594 doesn't. With 0 told the limit is -1, which no length
// is below.
bool falls_short(double length, double told)
{
    return length < told * 0.99 - 1;
}

QStringList probe_arguments(const QString &path, EndSearch search)
{
    // Not all tags: a file may have megabytes of them.
    QStringList arguments =
        u"-v quiet -of json -show_format -show_streams -show_entries "
        "format_tags=title,artist,album,date:stream_tags=language,title,artist,album,date"_s.split(u' ');
    // Without the index, ffmpeg has to read its way to the end instead of trusting what the file
    // says of itself.
    if (search == EndSearch::by_reading)
        arguments += {u"-fflags"_s, u"ignidx"_s};
    // The interval begins far behind the end of ordinary files, so the search stops at the last
    // place it can. The size is for uncompressed_length.
    if (search != EndSearch::none) // from the last place at which a player could begin
        arguments +=
            u"-read_intervals 9999999 -show_entries packet=pts_time,dts_time,duration_time,size"_s.split(
                u' ');
    // The path is added after the splitting, so spaces in it do no harm.
    return arguments + sent_file_input(path);
}

std::optional<MediaReading> parse_probe(const QByteArray &output, const QByteArray &notes)
{
    const QJsonObject document = QJsonDocument::fromJson(output).object();
    const QJsonObject format = document["format"_L1].toObject();
    MediaReading reading{.container = format["format_name"_L1].toString(),
                         .duration = format["duration"_L1].toString().toDouble(),
                         .size = format["size"_L1].toString().toLongLong(),
                         .tags = read_tags(document)};
    // Where the file tells no length, it is worked out from its size and the rate of its beginning.
    const bool is_length_guessed = notes.contains("Estimating duration from bitrate");
    // Without packets in the answer nobody asked for the end, and the told duration stands
    // unchecked.
    if (document.contains("packets"_L1))
        look_at_end(reading, document, is_length_guessed);
    // An answer without packets gives an undefined value here, which counts as a possible lack of
    // times. A stream is marked only if its own order is hard as well.
    const bool has_order_alone = may_have_order_alone(reading.container, document["packets"_L1]);
    for (const auto &stream : document["streams"_L1].toArray())
        reading.streams += read_stream(
            stream.toObject(), has_order_alone && has_hard_order(stream.toObject(), reading.container));
    if (reading.container != "webp_pipe"_L1) // of one that moves ffmpeg knows no more than the kind
        reading.streams.removeIf(std::not_fn(has_content));
    // Output that is no JSON ends here too, since it gives no streams.
    if (!reading.is_known() || reading.streams.isEmpty())
        return std::nullopt;
    return reading;
}

// Expects lower case and no dot, as the comparison is exact. An empty extension fits nothing.
bool is_media_extension(QStringView extension)
{
    return plain_containers.split(u' ').contains(extension) ||
           std::ranges::any_of(kinds, [&](const Kind &kind) { return kind.has(extension); });
}

// Keeps the extension where the container allows it or is unknown. A "mov,mp4" file called "m4v"
// stays so, but one called "mkv" becomes "mp4", or "m4a" where it has no picture. A cover isn't a
// picture, so a song with one is still "m4a". The plain containers come first and give their own
// name whatever the extension was.
QString fitting_extension(const MediaReading &reading, const QString &extension)
{
    for (const QStringView container : plain_containers.tokenize(u' '))
        if (reading.container.startsWith(container))
            return container.toString();
    const auto *kind = std::ranges::find_if(
        kinds, [&](const Kind &known) { return reading.container.startsWith(known.container); });
    if (kind == std::end(kinds) || kind->has(extension))
        return extension;
    return (reading.picture() ? kind->for_picture : kind->for_sound).toString();
}

// Only for a file with a single stream, so sound with a cover beside it gives nothing. Nor does a
// codec that isn't listed. The choice goes by the codec, not by the container: "aac" gives "m4a"
// wherever it was found.
QString music_extension(const MediaReading &reading)
{
    constexpr std::pair<QLatin1StringView, QLatin1StringView> known[] = {{"mp3"_L1, "mp3"_L1},
                                                                         {"aac"_L1, "m4a"_L1},
                                                                         {"opus"_L1, "opus"_L1},
                                                                         {"vorbis"_L1, "ogg"_L1},
                                                                         {"flac"_L1, "flac"_L1}};
    if (reading.streams.size() != 1)
        return {};
    const auto *found = std::ranges::find(known, reading.streams.first().codec,
                                          &std::pair<QLatin1StringView, QLatin1StringView>::first);
    return found == std::end(known) ? QString() : QString(found->second);
}

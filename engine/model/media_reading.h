#pragma once

#include <QStringList>

#include <boost/describe/class.hpp>

#include <optional>

// What a look into a file of media has found. From then on it decides what the page had only claimed.

struct MediaStream {
    int index = 0;      // in the file
    QString kind = {};  // "video", "audio", "subtitle", "data", "attachment"
    QString codec = {}; // by ffmpeg's names: "h264"; empty where it knows none
    int width = 0;
    int height = 0;
    QString pixel_format = {}; // "yuv420p"
    bool is_turned = false;    // by the player
    bool lacks_times = false;  // only decoding tells when its pictures are due
    QString rate = {};         // of pictures: "25/1"
    int channels = 0;
    int sample_rate = 0;
    QString language = {}; // as the file marks it: "eng"
    bool is_default = false;
    bool is_cover = false; // a picture that goes with the music; its kind is "video"

    // What is played. A stream without a codec can't be, nor can ffmpeg write it anywhere.
    bool is_picture() const;
    bool is_sound() const;

    bool operator==(const MediaStream &) const = default;
};
BOOST_DESCRIBE_STRUCT(MediaStream, (),
                      (index, kind, codec, width, height, pixel_format, is_turned, lacks_times, rate,
                       channels, sample_rate, language, is_default, is_cover))

// What a file itself says of the work in it.
struct MediaTags {
    QString title = {};
    QString artist = {};
    QString album = {};
    QString date = {};

    bool operator==(const MediaTags &) const = default;
};
BOOST_DESCRIBE_STRUCT(MediaTags, (), (title, artist, album, date))

struct MediaReading {
    QString container = {};   // by ffmpeg's names for it: "mov,mp4,m4a,3gp,3g2,mj2"; empty without a look
    double duration = 0;      // seconds, of what is there; 0 where the file doesn't tell
    double told_duration = 0; // as its head tells it
    qint64 size = 0;
    bool breaks_off = false; // it has less than it says
    QList<MediaStream> streams = {};
    MediaTags tags = {};

    bool is_known() const { return !container.isEmpty(); }
    bool is_in(QStringView muxer) const; // whether that one of ffmpeg's makes such a container
    bool is_image() const;               // and no film, though it may move
    // The one that a player would take; null where there is none. A cover is no picture.
    const MediaStream *picture() const;
    const MediaStream *sound() const;

    bool operator==(const MediaReading &) const = default;
};
BOOST_DESCRIBE_STRUCT(MediaReading, (), (container, duration, told_duration, size, breaks_off, streams, tags))

// Some files promise a little more than they have.
bool falls_short(double length, double told);

// How the end of a file is looked for. Behind a cut, the index of FLV leads nowhere; without it all is read.
enum class EndSearch : quint8 { none, by_index, by_reading };

// Arguments for ffprobe, what it then prints, and its log with the warnings. Nothing where the file is no
// media. A file that can't be searched, like some pictures, gives nothing either as long as its end is asked
// for.
QStringList probe_arguments(const QString &path, EndSearch search = EndSearch::none);
std::optional<MediaReading> parse_probe(const QByteArray &output, const QByteArray &notes = {});

// Only these end the name of a file.
bool is_media_extension(QStringView extension);
// That of the file's kind. One that the kind can have stays: "m4b" for a book.
QString fitting_extension(const MediaReading &reading, const QString &extension);
// Under which listeners know a file of this sound. Empty where there is more than one sound.
QString music_extension(const MediaReading &reading);

#pragma once

#include <QJsonObject>
#include <QList>
#include <QString>

#include <boost/describe/class.hpp>

struct Tydl_fragment {
    double duration = 0; // seconds
    QString path = {};
    QString url = {};
};
BOOST_DESCRIBE_STRUCT(Tydl_fragment, (), (duration, path, url))

// One format that a page offers, as yt-dlp describes it. The codec "none" means that there is no such stream;
// an empty or "?" one is unknown.
struct Tydl_stream_spec {
    QString _format = {}; // for people
    QString format_id = {};
    QString ext = {};
    QString acodec = {};
    QString vcodec = {};
    QString protocol = {};
    qint64 filesize = 0;
    qint64 filesize_approx = 0;
    int width = 0;
    int height = 0;
    float tbr = 0; // bit rates are in kbit/s
    int abr = 0;
    int vbr = 0;
    int asr = 0;
    float fps = 0;
    QString short_description = {};
    QString downloader_options = {}; // JSON
    QString player_url = {};
    QString url = {};
    quint64 source = 0; // the mark of what a player asks for: the manifest, or else the file
    QString host = {};  // that serves it
    QString manifest_url = {};
    QString http_headers = {}; // JSON
    QString format_note = {};
    bool has_drm = false;
    int language_preference = 0;
    float aspect_ratio = 0;
    float quality = 0;
    QString audio_ext = {};
    int source_preference = 0;
    QString resolution = {};
    QString dynamic_range = {};
    QString video_ext = {};
    QString container = {};
    QString preference = {};
    int audio_channels = 0;
    QString language = {};
    int columns = 0; // of a storyboard
    int rows = 0;
    QString lang = {};
    QString subtitle = {};
    QString fragment_base_url = {};
    QList<Tydl_fragment> fragments = {};
    QList<Tydl_stream_spec> subformats = {};
    QString file_path = {}; // where it was downloaded to

    // False for a format without an id, which can't be asked for.
    bool json_read(const QJsonObject &json);
    QJsonObject json_write() const; // without its subformats
};
// What json_read takes as it stands.
BOOST_DESCRIBE_STRUCT(Tydl_stream_spec, (),
                      (format_id, ext, acodec, vcodec, protocol, filesize, filesize_approx, width, height,
                       tbr, abr, vbr, asr, fps, player_url, url, manifest_url, format_note, has_drm,
                       language_preference, aspect_ratio, quality, audio_ext, source_preference, resolution,
                       dynamic_range, video_ext, container, preference, audio_channels, language, columns,
                       rows, lang, subtitle, fragment_base_url, fragments))

bool stream_has_video(const Tydl_stream_spec &stream);
bool stream_has_audio(const Tydl_stream_spec &stream);
bool stream_has_audio_video(const Tydl_stream_spec &stream);
// Or nothing is told of it, as of many a site's only whole file. Then it is chosen like a film.
bool stream_may_be_film(const Tydl_stream_spec &stream);
bool stream_is_dash(const Tydl_stream_spec &stream);
QString stream_language(const Tydl_stream_spec &stream);
// ".f137.part" while one half of a download comes in; nothing for a format that is whole by itself.
QString build_name_suffix(const Tydl_stream_spec &stream, bool is_partial);

// Works out the video's or the audio's bit rate from the size where the page does not tell it.
void calc_missing_bitrate(Tydl_stream_spec &stream, double duration);

// How much a codec makes of its bits: 1 is the best, 0 means no such stream.
float video_codec_efficiency_score(const Tydl_stream_spec &stream);
float audio_codec_efficiency_score(const Tydl_stream_spec &stream);

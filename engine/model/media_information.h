#pragma once

#include "engine/model/stream_spec.h"
#include "engine/model/subtitles.h"

#include <QStringList>

struct Tydl_chapter {
    double start_time = 0; // seconds
    double end_time = 0;
    QString title = {};
};
BOOST_DESCRIBE_STRUCT(Tydl_chapter, (), (start_time, end_time, title))

// Whether an entry is a list itself, which mostly only its page can tell.
enum class EntryKind : quint8 {
    unknown,
    film, // as far as anybody knows; if not, it opens once it is chosen
    list  // that has not been read yet
};

struct Tydl_playlist_entry {
    int index = 0;            // in the flattened list
    QString download_id = {}; // of the title that it was made into, once that is known
    QString url = {};
    QString id = {};
    QString ie_key = {};
    QString title = {};        // begins with the prefix; made of the id where it has none of its own
    QString title_prefix = {}; // the titles of the nested playlists around it: "outer - inner - "
    bool has_own_title = false;
    QString listed_at = {}; // the page of the nested playlist that it stood in
    EntryKind kind = EntryKind::unknown;
    bool is_new = false; // since the user has last seen the list
    QString _type = {};
    QString ext = {};
    bool is_live = false;
    QString uploader_id = {};
    QString channel_id = {};
    QString channel_url = {};
    QString live_status = {};
    QString description = {};
    qint64 release_timestamp = 0;
    QList<Tydl_thumbnail_download> thumbnails = {};
    QString availability = {};
    qint64 timestamp = 0;
    qint64 duration = 0; // seconds
    QString channel = {};
    qint64 view_count = 0;
    int channel_is_verified = 0;
    QString uploader_url = {};
    QString uploader = {};
    // What yt-dlp said of it. A download is made from this, so an entry is stored with all that it had.
    QJsonObject document = {};

    QJsonObject json_write() const;
};
BOOST_DESCRIBE_STRUCT(Tydl_playlist_entry, (),
                      (url, id, ie_key, title, _type, ext, is_live, uploader_id, channel_id, channel_url,
                       live_status, description, release_timestamp, thumbnails, availability, timestamp,
                       duration, channel, view_count, channel_is_verified, uploader_url, uploader))

// Who made a work, when, and what people make of it.
struct Tydl_work_details {
    QString license = {};
    QString channel_url = {};
    QString channel_id = {};
    QString series = {};
    QString track = {};
    qint64 view_count = 0;
    int age_limit = 0;
    QString uploader = {};
    QString uploader_url = {};
    QString uploader_id = {};
    int release_year = 0;
    QString upload_date = {};
    float average_rating = 0;
    qint64 like_count = 0;
    qint64 dislike_count = 0;
    int comment_count = 0;
    QString annotations = {};
    QString album = {};
    QString release_date = {};
    QString creator = {};
    QString artist = {};
    int episode_number = 0;
    int season_number = 0;
    QStringList tags = {};
    QStringList categories = {};
};
BOOST_DESCRIBE_STRUCT(Tydl_work_details, (),
                      (license, channel_url, channel_id, series, track, view_count, age_limit, uploader,
                       uploader_url, uploader_id, release_year, upload_date, average_rating, like_count,
                       dislike_count, comment_count, annotations, album, release_date, creator, artist,
                       episode_number, season_number, tags, categories))

// What a page offers: the information document that yt-dlp prints for --dump-single-json.
struct Tydl_meta_information : Tydl_work_details {
    QString _type = {}; // "video", "playlist"
    QString format_description = {};
    QString display_id = {};
    int playlist_index = 0;
    double duration = 0;           // seconds
    QString preset_format_id = {}; // what yt-dlp would take: "137+140"
    bool is_live = false;
    QString acodec = {};
    QString title = {};
    int width = 0;
    int height = 0;
    QString description = {};
    QString extractor_key = {};
    int start_time = 0;
    QString webpage_url = {};
    QString alt_title = {};
    QString playlist = {};
    int vbr = 0;
    QString extractor = {};
    QString fulltitle = {};
    QString ext = {};
    QString resolution = {};
    QString id = {};
    int fps = 0;
    QString thumbnail = {};
    QString vcodec = {};
    QString webpage_url_basename = {};
    int abr = 0;
    int end_time = 0;
    QStringList _format_sort_fields = {};
    int audio_channels = 0;
    QString language = {};
    bool playable_in_embed = false;
    QList<Tydl_subtitle> subtitles = {};
    QList<Tydl_subtitle> automatic_captions = {};
    QList<Tydl_thumbnail_download> thumbnails = {};
    QList<Tydl_chapter> chapters = {};
    QList<Tydl_playlist_entry> entries = {}; // those of nested playlists too
    QList<Tydl_stream_spec> streams = {};
    qint64 creation_timestamp = 0; // Unix time; the engine adds it when the document arrives
    bool is_incomplete = false;    // some of its entries could not be read
    qint64 expiration = 0;         // of the first address to end, where shorten() has dropped them
    bool is_short = false;

    // Fills an empty record.
    void json_read(const QJsonObject &document);
    // Drops the addresses of subtitles and formats, which are nearly all of a document and are never shown.
    void shorten();
    // Nothing where the text is no such document, or one without type or id.
    static std::optional<Tydl_meta_information> parse_json(const QByteArray &text);

    bool is_playlist() const { return !id.isEmpty() && _type == QLatin1StringView("playlist"); }
    qsizetype entry_count() const { return entries.size(); }
    // Keeps the first entry of each id and address, and every entry without an id. Says how many went.
    qsizetype delete_playlist_duplicates();

    // Whether its addresses may no longer work.
    bool maybe_obsolete(qint64 now) const;

    // Replaces the captions of a document that has any.
    void json_write_automatic_captions(QJsonObject &document) const;
};
BOOST_DESCRIBE_STRUCT(Tydl_meta_information, (Tydl_work_details),
                      (_type, display_id, playlist_index, duration, is_live, acodec, title, width, height,
                       description, extractor_key, start_time, webpage_url, alt_title, playlist, vbr,
                       extractor, fulltitle, ext, resolution, id, fps, thumbnail, vcodec,
                       webpage_url_basename, abr, end_time, _format_sort_fields, audio_channels, language,
                       playable_in_embed, thumbnails, chapters, creation_timestamp, is_incomplete))

QJsonObject write_subtitles(const QList<Tydl_subtitle> &subtitles); // as a page's document has them

// The languages with what a site has made itself of the speech, where a page has none by people: "fr
// auto-fr".
QString with_automatic_captions(const Tydl_meta_information &information, const QString &languages);

// The subtitles that a page has in the languages of a text like "fr auto-en", or "all". Their files will lie
// in the folder and begin with the item's id.
QList<TSubtitleFile> wanted_subtitles(const Tydl_meta_information &information, QStringView languages,
                                      const QString &folder, const QString &item_id);

// Every field of the page and of all that it offers, a line for each, for finding faults.
QStringList all_infos(const Tydl_meta_information &information, int indent = 0);

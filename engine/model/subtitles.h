#pragma once

#include <QJsonObject>
#include <QList>
#include <QString>

#include <boost/describe/class.hpp>
#include <boost/describe/enum.hpp>

#include <optional>

// The address of a subtitle whose text stands in the page's document, before that text.
inline constexpr auto data_address = QLatin1StringView("data:,");

// One file of a subtitle language.
struct Tydl_subtitle_download {
    QString ext = {}; // "vtt", "srt", "ttml"; "unknown_video" where its address doesn't tell
    QString name = {};
    QString url = {};
};
BOOST_DESCRIBE_STRUCT(Tydl_subtitle_download, (), (ext, name, url))

// One language that a page has subtitles in.
struct Tydl_subtitle {
    QString lang = {};
    QList<Tydl_subtitle_download> urls = {};

    const Tydl_subtitle_download *find_extension(QStringView ext) const; // null where there is none
};

struct Tydl_thumbnail_download {
    QString id = {};
    QString url = {};
    int width = 0;
    int height = 0;
    QString resolution = {};
    int preference = 0;
    QString local_filepath = {};
};
// A page has no say in local_filepath.
BOOST_DESCRIBE_STRUCT(Tydl_thumbnail_download, (), (id, url, width, height, resolution, preference))

enum class eydl_subtitle_state : quint8 {
    ysubs_online,
    ysubs_downloading,
    ysubs_available, // as a local file
    ysubs_unavailable
};
BOOST_DESCRIBE_ENUM(eydl_subtitle_state, ysubs_online, ysubs_downloading, ysubs_available, ysubs_unavailable)
using enum eydl_subtitle_state;

// A subtitle that was chosen for a download. Times are Unix times.
struct TSubtitleFile {
    bool is_automatic = false; // made by the site out of the speech
    bool is_selected = false;
    qint64 expiration_ts = 0; // of the address; 0 is never
    QString sub_url = {};
    QString fq_path = {};   // the local file
    QString bare_name = {}; // its name without extension
    QString lang_code = {};
    QString extension = {};
    QString extra_info = {};
    int download_res = 0;  // 0 not tried, 1 under way, else the failure
    bool is_empty = false; // its file has no line; not stored

    void json_write(QJsonObject &json) const;
    void json_read(const QJsonObject &json);

    bool is_expired(qint64 now) const { return expiration_ts > 0 && expiration_ts < now; }
    // Whether its address can be relied on.
    bool is_online(qint64 now) const { return expiration_ts <= 0 || (is_automatic && !is_expired(now)); }
    QString id() const; // "fr", "auto-fr"
    // Whether a language that the user chose means this subtitle: its id, and if `loose` "fra", "auto-French"
    // or "deaf" too.
    bool match_id(QStringView wanted, bool loose) const;

    bool is_readable() const; // some kinds can only be told of

    QStringList all_infos(qint64 now, int indent = 0) const; // a line for each field, for finding faults
};
BOOST_DESCRIBE_STRUCT(TSubtitleFile, (), (fq_path, bare_name, lang_code, extension, download_res, extra_info))

// The Unix time that an address names as its end.
std::optional<qint64> url_expiration(const QString &url);

// Its file will lie in the folder and begin with the item's id. Nothing for a language without a file.
std::optional<TSubtitleFile> subtitle_file(const Tydl_subtitle &subtitle, bool is_automatic,
                                           const QString &folder, const QString &item_id);

/*
 * Chooses one file out of those that a page offers for a language, and keeps the record of it.
 * subtitle_file tries the kinds in order of preference through find_extension, then settles the
 * extension, the expiry and the local path. Afterwards match_id compares a user's choice with that
 * record, and is_readable checks its extension against the same list of kinds. Language codes and
 * kinds come from the page, so they are compared without regard to case and cleaned before they
 * enter a path.
 */
#include "engine/model/subtitles.h"

#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/paths/path_join.h"
#include "core/types/plain_json.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const auto automatic_prefix = "auto-"_L1;

// The best first; TTML has four names, and SAMI two. What has none is mostly for a browser, so WebVTT.
constexpr auto unknown_kind = "unknown_video"_L1;
// subtitle_file takes the first of these that is offered, so the order decides. is_readable
// compares with case, so the names must stay in lower case, as subtitle_file makes the extension.
constexpr QLatin1StringView readable_kinds[] = {"vtt"_L1,  "srt"_L1, "ass"_L1,    "ssa"_L1,  "ttml"_L1,
                                                "dfxp"_L1, "tt"_L1,  "xml"_L1,    "sami"_L1, "smi"_L1,
                                                "scc"_L1,  "lrc"_L1, unknown_kind};

bool equal(QStringView a, QStringView b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

// Whether the text names the language of that code.
bool is_language_name(QStringView text, const QString &lang_code)
{
    // This code goes by the word "deaf", in English or translated, and skips the search for a
    // locale.
    if (lang_code == "qsm"_L1)
        return equal(text, u"deaf") || equal(text, translate(u"deaf"_s));

    using enum EIntlSearchCriteria;
    const TLocaleItem *locale = get_international().find(
        lang_code, {sc_lang_code, sc_iso639_1, sc_iso639_2, sc_lang_eng, sc_youtube});
    return locale && (equal(text, locale->iso639_1_lang_code()) ||
                      equal(text, locale->iso639_2_lang_code()) || equal(text, locale->lang_eng()) ||
                      equal(text, locale->lang_usr()) || equal(text, locale->lang_loc()));
}

// The language code comes from the page and becomes part of a path.
QString file_name_part(QString lang_code)
{
    // Slashes and dots are replaced too, so the code can't lead to another folder: "a/b.c" becomes
    // "a_b_c".
    static const QRegularExpression others(u"[^A-Za-z0-9_-]"_s);
    return lang_code.replace(others, u"_"_s);
}

} // namespace

const Tydl_subtitle_download *Tydl_subtitle::find_extension(QStringView ext) const
{
    const QStringView wanted = ext.trimmed();
    const auto found = std::ranges::find_if(urls, [&](const Tydl_subtitle_download &file) {
        return equal(QStringView(file.ext).trimmed(), wanted);
    });
    // An empty kind finds nothing, even where a file has an empty one. The pointer leads into urls
    // and holds as long as that list is unchanged.
    return wanted.isEmpty() || found == urls.end() ? nullptr : &*found;
}

// Adds to the caller's object. The four fields set by hand are not among the described ones; their
// keys must stay the same as in json_read.
void TSubtitleFile::json_write(QJsonObject &json) const
{
    write_fields(json, *this);
    json["url"_L1] = sub_url;
    json["automatic"_L1] = is_automatic;
    json["selected"_L1] = is_selected;
    json["expiration"_L1] = expiration_ts;
}

void TSubtitleFile::json_read(const QJsonObject &json)
{
    read_fields(json, *this);
    sub_url = json["url"_L1].toString();
    is_automatic = json["automatic"_L1].toBool();
    is_selected = json["selected"_L1].toBool();
    expiration_ts = json["expiration"_L1].toInteger();
}

QString TSubtitleFile::id() const
{
    return is_automatic ? automatic_prefix + lang_code : lang_code;
}

// An automatic subtitle needs the prefix: "auto-FR" is cut to "FR", which equals "fr", while a
// bare "fr" is refused.
bool TSubtitleFile::match_id(QStringView wanted, bool loose) const
{
    QStringView key = wanted;
    if (is_automatic) {
        if (!wanted.startsWith(automatic_prefix, Qt::CaseInsensitive))
            return false;
        key = wanted.sliced(automatic_prefix.size());
    }
    key = key.trimmed();
    // An empty key would equal an empty code or an empty name of a locale.
    if (key.isEmpty())
        return false;
    return equal(key, lang_code) || (loose && is_language_name(key, lang_code));
}

// The prefix covers both "m3u" and "m3u8", which subtitle_file sets for a playlist.
bool TSubtitleFile::is_readable() const
{
    return extension.startsWith("m3u"_L1) || std::ranges::count(readable_kinds, extension) > 0;
}

QStringList TSubtitleFile::all_infos(qint64 now, int indent) const
{
    QJsonObject json{{"expired"_L1, is_expired(now)}};
    json_write(json);
    QStringList lines;
    for (const QString &key : json.keys())
        lines += QString(indent, u' ') + key + ": "_L1 + json.value(key).toVariant().toString();
    return lines;
}

std::optional<qint64> url_expiration(const QString &url)
{
    // At most 12 digits are taken, which fit a qint64; "expire=1700000000&x=1" gives 1700000000.
    static const QRegularExpression expiration(u"expire=([0-9]{1,12})"_s);
    const QRegularExpressionMatch match = expiration.match(url);
    return match.hasMatch() ? std::optional(match.capturedView(1).toLongLong()) : std::nullopt;
}

std::optional<TSubtitleFile> subtitle_file(const Tydl_subtitle &subtitle, bool is_automatic,
                                           const QString &folder, const QString &item_id)
{
    if (subtitle.urls.isEmpty())
        return std::nullopt;
    const Tydl_subtitle_download *best = nullptr;
    for (const QLatin1StringView kind : readable_kinds)
        if (!best)
            best = subtitle.find_extension(QString(kind));
    // No known kind is offered, so the page's first file has to do; urls isn't empty here.
    if (!best)
        best = &subtitle.urls.first();
    TSubtitleFile file{.is_automatic = is_automatic,
                       .is_selected = true,
                       .sub_url = best->url,
                       .lang_code = subtitle.lang,
                       .extension = file_name_part(best->ext.trimmed().toLower())};
    if (file.extension == unknown_kind)
        file.extension = u"vtt"_s;
    // The address overrules the kind that the page told, so this comes after it and before the
    // path is built. ".m3u" has to end the address or stand before a "?", so it doesn't match
    // ".m3u8".
    for (const auto &playlist : {u"m3u8"_s, u"m3u"_s})
        if (file.sub_url.endsWith(u'.' + playlist) || file.sub_url.contains(u'.' + playlist + u'?'))
            file.extension = playlist;
    file.expiration_ts = url_expiration(file.sub_url).value_or(0);
    // Item "abc" with an automatic "pt-BR" in WebVTT gives "abc.auto.pt-BR.vtt". lang_code itself
    // stays as the page wrote it, since match_id compares with it.
    file.bare_name = item_id + (is_automatic ? ".auto."_L1 : "."_L1) + file_name_part(file.lang_code);
    file.fq_path = TPath::Combine(folder, file.bare_name + u'.' + file.extension);
    return file;
}

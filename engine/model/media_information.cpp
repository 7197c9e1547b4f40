/*
 * Turns the JSON that yt-dlp prints for a page into a Tydl_meta_information and answers questions
 * about the result. json_read fills the record in a fixed order: plain fields, subtitles, the
 * flattened entries, and last the formats, which may have to come from the only entry. parse_json
 * wraps it and refuses a document that ends up without type or id. shorten() later drops addresses
 * but keeps the earliest time at which one ends, and maybe_obsolete judges by that. The functions
 * for subtitles at the end share one way of splitting a list of languages and of matching them.
 */
#include "engine/model/media_information.h"

#include "core/types/plain_json.h"
#include "core/types/value.h"
#include "engine/model/page_limits.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QSet>
#include <QUrlQuery>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 fresh_seconds = 172800; // two days
// maybe_obsolete takes this limit instead of the longer one where is_live is set.
constexpr qint64 fresh_live_seconds = 3600;

// What others have written while they watched, which some sites have in place of subtitles.
constexpr QLatin1StringView chats[] = {"live_chat"_L1, "rechat"_L1, "danmaku"_L1, "chats"_L1, "comments"_L1};

QList<Tydl_subtitle> read_subtitles(const QJsonObject &languages)
{
    QList<Tydl_subtitle> subtitles;
    for (auto language = languages.begin(); language != languages.end(); ++language) {
        if (std::ranges::count(chats, language.key()) > 0)
            continue;
        // The reference stays valid because only the inner list grows while it is in use. A
        // language without files still gets its place, with no addresses.
        Tydl_subtitle &subtitle = subtitles.emplace_back();
        subtitle.lang = language.key();
        for (const auto &file : language->toArray()) {
            Tydl_subtitle_download &download = subtitle.urls.emplace_back();
            read_fields(file.toObject(), download);
            // Some subtitles come as text within the document. They become a data address, so
            // later code needs to know only addresses. Percent-encoding leaves plain ASCII, so
            // nothing is lost by reading it as Latin-1. A real address has precedence.
            if (const QString text = file["data"_L1].toString(); download.url.isEmpty() && !text.isEmpty())
                download.url = data_address + QString::fromLatin1(text.toUtf8().toPercentEncoding());
        }
    }
    return subtitles;
}

// A duration, or a type other than "url" and those that begin with it, makes an entry a film
// whatever is_list says. Only for the rest does the stored is_list decide: a "url" entry without
// duration and without that member is unknown, because a missing value equals neither true nor
// false.
EntryKind kind_of(const Tydl_playlist_entry &entry, const QJsonValue &is_list)
{
    const bool is_medium = entry.duration > 0 || !entry._type.startsWith("url"_L1);
    if (is_medium || is_list == false)
        return EntryKind::film;
    return is_list == true ? EntryKind::list : EntryKind::unknown;
}

// A nested playlist gives its entries, which take over its title: "outer - inner - title".
void read_entry(QJsonObject json, const QString &title_prefix, QList<Tydl_playlist_entry> &entries)
{
    if (const QString picture = json["thumbnail"_L1].toString();
        !picture.isEmpty() && json["thumbnails"_L1].toArray().isEmpty()) // as yt-dlp completes a page
        json["thumbnails"_L1] = QJsonArray{QJsonObject{{"url"_L1, picture}}};
    Tydl_playlist_entry entry;
    read_fields(json, entry);
    // json_write stores the title that was made up from the id, so on reading it again the title
    // alone would look like the entry's own. The stored false prevents that; a fresh document
    // lacks the member and counts as true.
    entry.has_own_title = !entry.title.trimmed().isEmpty() && json.value("has_own_title"_L1).toBool(true);
    if (entry.title.isEmpty())
        entry.title = entry.ie_key + u'_' + entry.id;
    // With "A" around "B" around "C", B is read with the prefix "A - " and gets the title "A - B",
    // so C is read with "A - B - " and ends as "A - B - C". A made-up title gets the prefix too,
    // so this must follow the check for an empty one.
    entry.title.prepend(title_prefix);
    // A stored list is flat, and its titles have their prefix.
    entry.title_prefix = title_prefix + json.value("title_prefix"_L1).toString();
    entry.listed_at = json.value("listed_at"_L1).toString();
    entry.kind = kind_of(entry, json.value("is_list"_L1));
    entry.is_new = json.value("is_new"_L1).toBool();
    entry.download_id = json.value("download_id"_L1).toString();

    if (entry.url.isEmpty()) // its picture and its sound have one each
        entry.url = json.value("formats"_L1).toArray().last()["url"_L1].toString();

    // The nested playlist itself is not listed, only what it holds, at any depth. An empty one
    // therefore leaves nothing behind.
    if (const QJsonValue nested = json.value("entries"_L1); nested.isArray()) {
        for (const auto &element : nested.toArray())
            if (element.isObject())
                read_entry(element.toObject(), entry.title + " - "_L1, entries);
        return;
    }
    // All levels of the recursion append to the same list, so its size before the append is the
    // position in the flattened list.
    entry.index = int(entries.size());
    // The move comes after the last look at json, which is unusable from here on.
    entry.document = std::move(json);
    entries += std::move(entry);
}

// Formats that json_read refuses are left out. The duration helps to work out bitrates that the
// document doesn't give, so it must have been read before.
QList<Tydl_stream_spec> read_formats(const QJsonArray &formats, double duration)
{
    QList<Tydl_stream_spec> streams;
    for (const auto &format : formats) {
        Tydl_stream_spec stream;
        if (!stream.json_read(format.toObject()))
            continue;
        calc_missing_bitrate(stream, duration);
        streams += std::move(stream);
    }

    // Where only videos are known of, a format that may be anything is their sound if they are silent, and
    // else another film.
    if (std::ranges::any_of(streams, stream_has_audio) || std::ranges::none_of(streams, stream_has_video))
        return streams;
    // Silent means that every video says outright that it has no sound. A video that leaves acodec
    // empty makes this false, since it may have sound of its own.
    const bool are_silent = std::ranges::all_of(streams, [](const Tydl_stream_spec &stream) {
        return stream.acodec == "none"_L1 || !stream_has_video(stream);
    });
    // A "?" stands for a codec that is there but unknown. Take a video with acodec "none" and a
    // format that tells nothing: the second gets the acodec "?" and can serve as sound. Had the
    // video left acodec empty, the video would get the "?" and the other format would stay as it
    // is.
    for (Tydl_stream_spec &stream : streams) {
        const bool is_video = stream_has_video(stream);
        if (is_video && stream.vcodec.isEmpty())
            stream.vcodec = u"?"_s;
        if ((is_video || are_silent) && stream.acodec.isEmpty())
            stream.acodec = u"?"_s;
    }
    return streams;
}

// "fr, en.de" gives "fr", "en" and "de"; empty text gives an empty list.
QStringList languages_of(QStringView text)
{
    static const QRegularExpression separators(u"[\\s,.]+"_s);
    return text.toString().split(separators, Qt::SkipEmptyParts);
}

} // namespace

// Writes what read_entry reads back. The title goes out with its prefix, and the prefix beside it,
// so that a flat list can be read again without adding the prefix twice.
QJsonObject Tydl_playlist_entry::json_write() const
{
    // yt-dlp may get the document back, and minds empty members.
    QJsonObject json = document.isEmpty() ? fields_as_json(*this) : document;
    json["title"_L1] = title;
    json["title_prefix"_L1] = title_prefix;
    json["has_own_title"_L1] = has_own_title;
    json["listed_at"_L1] = listed_at;
    // An unknown kind is left out rather than written as false, which kind_of would read as a
    // film.
    if (kind != EntryKind::unknown)
        json["is_list"_L1] = kind == EntryKind::list;
    json["is_new"_L1] = is_new;
    json["download_id"_L1] = download_id;
    return json;
}

void Tydl_meta_information::json_read(const QJsonObject &whole)
{
    const QJsonObject document = within_limits(whole);
    read_fields<Tydl_work_details>(document, *this);
    read_fields(document, *this);
    // These two members have other names than their keys, so read_fields can't fill them.
    format_description = document["format"_L1].toString();
    preset_format_id = document["format_id"_L1].toString();
    subtitles = read_subtitles(document["subtitles"_L1].toObject());
    automatic_captions = read_subtitles(document["automatic_captions"_L1].toObject());

    // From here on is_playlist() holds for it as well.
    if (_type == "multi_video"_L1) // one film in several parts
        _type = u"playlist"_s;
    // Of an unknown page it numbers the films, even the only one.
    if (extractor_key == "HTML5MediaEmbed"_L1 && playlist_index == 0)
        for (QString *name : {&title, &fulltitle})
            if (name->endsWith(" (1)"_L1))
                name->chop(4);

    // The check for an existing parameter keeps it from being added twice. An address with a query
    // gets "&playlist=1", one without gets "?playlist=1".
    if (_type == "playlisthack"_L1 && !QUrlQuery(QUrl(webpage_url)).hasQueryItem(u"playlist"_s))
        webpage_url += webpage_url.contains(u'?') ? "&playlist=1"_L1 : "?playlist=1"_L1;

    QJsonValue formats = document["formats"_L1];
    const QJsonArray elements = document["entries"_L1].toArray();
    for (const auto &element : elements)
        if (element.isObject())
            read_entry(element.toObject(), {}, entries);
        else
            is_incomplete = true;
    // A page with one film may give the formats at that entry alone. They are taken over as the
    // page's, but the page's own formats and format id have precedence. The entry must be the
    // first element itself, since one from a nested playlist has its formats deeper down.
    if (entries.size() == 1 && elements.first()["formats"_L1].isArray()) {
        if (!formats.isArray())
            formats = elements.first()["formats"_L1];
        if (preset_format_id.isEmpty())
            preset_format_id = elements.first()["format_id"_L1].toString();
    }
    // A list without id would be refused by parse_json, so it gets one from its first entry and
    // its size: "abc" and 12 entries give "abc#nb12".
    if (!entries.isEmpty() && id.isEmpty())
        id = u"%1#nb%2"_s.arg(entries.first().id).arg(entries.size());
    // Comes last because the formats may just have been taken from the entry.
    streams = read_formats(formats.toArray(), duration);
}

// Subtitles lose their addresses in any case, but a live page keeps those of its streams. The
// languages themselves stay, so it can still be told which there are.
void Tydl_meta_information::shorten()
{
    is_short = true;
    for (QList<Tydl_subtitle> *languages : {&subtitles, &automatic_captions})
        for (Tydl_subtitle &subtitle : *languages)
            subtitle.urls = {};
    if (is_live) // ffmpeg records from them
        return;
    for (Tydl_stream_spec &stream : streams) {
        // Must be read before the address is cleared below. 0 means that no end is known yet, so
        // the first one found replaces it and later ones only lower it: 500 and then 300 give 300.
        if (const std::optional<qint64> end = url_expiration(stream.url))
            expiration = expiration > 0 ? std::min(expiration, *end) : *end;
        for (QString *text : {&stream.url, &stream.manifest_url, &stream.player_url,
                              &stream.fragment_base_url, &stream.http_headers, &stream.downloader_options})
            text->clear();
        stream.fragments = {};
        stream.subformats = {};
    }
    streams.squeeze();
}

// Relies on removeIf asking for the entries in order, so that the first of several equal ones
// stays. The others keep their index, which may then have gaps.
qsizetype Tydl_meta_information::delete_playlist_duplicates()
{
    QSet<QString> known;
    return entries.removeIf([&](const Tydl_playlist_entry &entry) {
        if (entry.id.isEmpty())
            return false;
        // The set doesn't grow when it knows the key already, which marks the entry as a
        // duplicate.
        const qsizetype count = known.size();
        known.insert(entry.id + u'\n' + entry.url); // some ids are only the end of an address
        return known.size() == count;
    });
}

bool Tydl_meta_information::maybe_obsolete(qint64 now) const
{
    const auto is_expired = [&](const Tydl_stream_spec &stream) {
        const std::optional<qint64> end = url_expiration(stream.url);
        return end && *end <= now;
    };
    // A record without a creation time counts as obsolete. After shorten() the stored expiration
    // speaks for the dropped addresses; in a full record each address is asked itself. With a
    // creation at 1000, a page is obsolete from 173800 on and a live one from 4600 on, or sooner
    // if an address ends.
    return creation_timestamp < 1 || (expiration > 0 && expiration <= now) ||
           now - creation_timestamp >= (is_live ? fresh_live_seconds : fresh_seconds) ||
           std::ranges::any_of(streams, is_expired);
}

// Gives the shape that read_subtitles takes. Text that stood within the document comes out as a
// data address, and a language without files as an empty array.
QJsonObject write_subtitles(const QList<Tydl_subtitle> &subtitles)
{
    QJsonObject languages;
    for (const Tydl_subtitle &subtitle : subtitles) {
        QJsonArray files;
        for (const Tydl_subtitle_download &download : subtitle.urls)
            files += fields_as_json(download);
        languages[subtitle.lang] = files;
    }
    return languages;
}

void Tydl_meta_information::json_write_automatic_captions(QJsonObject &document) const
{
    if (document.contains("automatic_captions"_L1))
        document["automatic_captions"_L1] = write_subtitles(automatic_captions);
}

std::optional<Tydl_meta_information> Tydl_meta_information::parse_json(const QByteArray &text)
{
    Tydl_meta_information information;
    // Text that is no JSON gives an empty object, hence an empty type, and is refused below. The
    // id is checked only after json_read, which may make one up.
    information.json_read(QJsonDocument::fromJson(text).object());
    if (information._type.isEmpty() || information.id.isEmpty())
        return std::nullopt;
    return information;
}

QString with_automatic_captions(const Tydl_meta_information &information, const QString &languages)
{
    QStringList wanted = languages_of(languages);
    // Goes through a copy because wanted grows in the loop; what is added isn't looked at again.
    for (const QString &language : QStringList(wanted)) {
        const bool is_any = language == "all"_L1;
        const auto is_wanted = [&](const Tydl_subtitle &subtitle) {
            return is_any || TSubtitleFile{.lang_code = subtitle.lang}.match_id(language, true);
        };
        // For "all", one subtitle by people is enough to add no captions.
        if (std::ranges::any_of(information.subtitles, is_wanted))
            continue;
        QStringList captions;
        for (const Tydl_subtitle &caption : information.automatic_captions)
            if (is_wanted(caption))
                captions += "auto-"_L1 + caption.lang;
        // Some sites translate what they have heard into every language, and mark what was said.
        if (const QStringList heard = captions.filter(u"-orig"_s); !heard.isEmpty())
            captions = heard;
        // A named language gets only the first caption that fits, "all" gets each that is left.
        // With "en-orig", "en" and "de" and nothing by people, "all" adds just "auto-en-orig".
        wanted += is_any ? captions : captions.mid(0, 1);
    }
    // Two of the wanted languages may have found the same caption.
    wanted.removeDuplicates();
    return wanted.join(u' ');
}

QList<TSubtitleFile> wanted_subtitles(const Tydl_meta_information &information, QStringView languages,
                                      const QString &folder, const QString &item_id)
{
    const QStringList wanted = languages_of(languages);

    QList<TSubtitleFile> files;
    const auto add = [&](const QList<Tydl_subtitle> &subtitles, bool is_automatic) {
        for (const Tydl_subtitle &subtitle : subtitles) {
            // May give nothing. means_it uses the file without asking, so the check below has to
            // stand before any_of.
            const std::optional<TSubtitleFile> file = subtitle_file(subtitle, is_automatic, folder, item_id);
            const auto means_it = [&](QStringView id) {
                // "all" covers only what people wrote. Automatic captions must be named, as
                // with_automatic_captions does it.
                return file->match_id(id, true) || (id == "all"_L1 && !is_automatic);
            };
            if (file && std::ranges::any_of(wanted, means_it))
                files += *file;
        }
    };
    add(information.subtitles, false);
    add(information.automatic_captions, true);
    return files;
}

QStringList all_infos(const Tydl_meta_information &information, int indent)
{
    QStringList lines;
    const auto add = [&](const QString &heading, const auto &record) {
        lines += QString(indent, u' ') + heading;
        // The fields are those of the static type of the record, which is why the page is added a
        // second time as its base, under "work".
        const TypeInfo &type = type_info<std::remove_cvref_t<decltype(record)>>();
        for (const FieldInfo &field : type.fields)
            lines += QString(indent + 2, u' ') + field.name + ": "_L1 +
                     tvalue_to_text(TValue(*field.type, field.in(&record)));
    };
    add(u"page"_s, information);
    add(u"work"_s, static_cast<const Tydl_work_details &>(information));
    for (const Tydl_stream_spec &stream : information.streams)
        add(u"format"_s, stream);
    for (const Tydl_playlist_entry &entry : information.entries)
        add(u"entry %1"_s.arg(entry.index), entry);
    // A language without files gives no line here.
    for (const Tydl_subtitle &subtitle : information.subtitles + information.automatic_captions)
        for (const Tydl_subtitle_download &file : subtitle.urls)
            add("subtitle "_L1 + subtitle.lang, file);
    return lines;
}

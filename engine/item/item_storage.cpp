#include "engine/item/item_storage.h"

#include "core/crypto/sha1.h"
#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/files/replacement.h"
#include "core/log/log.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/text/ascii_json.h"
#include "engine/item/item_names.h"
#include "engine/item/next_step.h"
#include "engine/item/page_summary.h"
#include "engine/item/work_state.h"
#include "engine/model/item_files.h"
#include "engine/model/plain_json.h"
#include "engine/model/secret_address.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QFileInfo>
#include <QHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QUrl>

#include <algorithm>
#include <filesystem>

using namespace Qt::StringLiterals;

namespace {

constexpr auto info_file = ".info"_L1;
constexpr auto progress_file = ".progress"_L1;
constexpr auto summary_file = ".summary"_L1;
constexpr auto sealed_member = "sealed"_L1;
constexpr mode_t private_file = 0600;
constexpr qint64 largest_document = 512 << 20;
constexpr qint64 smallest_summarised = 32 << 10;

// Members of a page's document that carry the user's cookies and passwords. A download gets them anew.
void remove_secrets(QJsonObject &json)
{
    json.remove("cookies"_L1);
    QJsonObject headers = json.value("http_headers"_L1).toObject();
    if (!headers.isEmpty()) {
        for (const QString &name : headers.keys())
            if (name.compare("cookie"_L1, Qt::CaseInsensitive) == 0 ||
                name.compare("authorization"_L1, Qt::CaseInsensitive) == 0)
                headers.remove(name);
        json["http_headers"_L1] = headers;
    }
    for (const auto &member :
         {"formats"_L1, "entries"_L1, "requested_formats"_L1, "requested_downloads"_L1}) {
        QJsonArray elements = json.value(member).toArray();
        for (qsizetype index = 0; index < elements.size(); ++index) {
            if (!elements.at(index).isObject())
                continue;
            QJsonObject element = elements.at(index).toObject();
            remove_secrets(element);
            elements[index] = element;
        }
        if (!elements.isEmpty())
            json[member] = elements;
    }
}

// A title becomes the name of a file. Without one, a value of the query would.
void name_without_query(QJsonObject &json, const TFullRequest &request)
{
    static const QRegularExpression number_on_page(uR"(-\d+$)"_s);
    const QString id = json["id"_L1].toString().remove(number_on_page);
    const QString title = json["title"_L1].toString().trimmed();
    const bool is_generic =
        json["extractor_key"_L1] == "Generic"_L1 || json["extractor_key"_L1] == "HTML5MediaEmbed"_L1;
    const bool tells_query = is_generic && title.contains(id) && is_made_of_query(id, request);
    if (tells_query || (title.isEmpty() && request.origin == request_origin_radar))
        json["title"_L1] = json["fulltitle"_L1] = QUrl(request.url).host();
}

// Who logs in is as secret as the password, which comes enciphered.
void encipher_names(QJsonObject &json, const TextCipher &cipher, bool keep_others)
{
    for (const auto &member : {"username"_L1, "ap_username"_L1})
        if (const QString name = json.value(member).toString(); !name.isEmpty())
            json[member] = cipher(name).value_or(keep_others ? name : QString());
}

QString path(const ItemStorage &storage, const QString &id, QLatin1StringView extension)
{
    return TPath::Combine(storage.working_folder, id + extension);
}

using FileTime = std::filesystem::file_time_type;

// Finer than Qt's, since the addresses of one paste are added within a millisecond.
FileTime time_or_now(const std::filesystem::path &file)
{
    std::error_code missing;
    const FileTime time = std::filesystem::last_write_time(file, missing);
    return missing ? FileTime::clock::now() : time;
}

// Without waiting for the disk: a crash of ours leaves the old file or the new one.
bool write_json(const ItemStorage &storage, const ItemRecord &record, QLatin1StringView extension,
                const QJsonObject &json)
{
    QByteArray text = ascii_json(json);
    // A secret in the address comes back in many members, so the file is enciphered as a whole.
    if (has_secret_address(record.progress.request)) {
        const std::optional<QString> sealed =
            storage.encrypt ? storage.encrypt(QString::fromLatin1(text)) : std::nullopt;
        if (!sealed)
            return false;
        text = ascii_json({{sealed_member, *sealed}});
    }
    Replacement file(path(storage, record.id, extension), private_file);
    file.write(text);
    return file.commit(Replacement::Until::Renamed) == 0;
}

// A damaged file stays beside its place, for whoever wants to look into it.
QJsonObject read_json(const ItemStorage &storage, const QString &path)
{
    const std::optional<QByteArray> text = TFile::ReadBytes(path, largest_document);
    if (!text)
        return {};
    const QJsonDocument document = QJsonDocument::fromJson(*text);
    if (!document.isObject()) {
        const QString kept_as = path + ".damaged"_L1;
        log_event(LK_WARNING, u"Can't read \"%s\". Kept as \"%s\"."_s, path, kept_as);
        TFile::Rename(path, kept_as);
    }
    if (const QString sealed = document[sealed_member].toString(); !sealed.isEmpty()) {
        const QString opened = storage.decrypt ? storage.decrypt(sealed).value_or(QString()) : QString();
        return QJsonDocument::fromJson(opened.toUtf8()).object();
    }
    return document.object();
}

// An older version wrote nothing down, and took the file that it found for its own.
void guess_work_files(TProgressBloc &progress)
{
    progress.work_files.streams = progress.stream_ids();
    if (QFileInfo(progress.final_fqpath).isFile())
        note_final_file(progress);
    else
        progress.work_files.is_recording = progress.live_stream;
}

// A large document is read once; later starts read its summary. False where there is none.
bool load_metainfos(const ItemStorage &storage, ItemRecord &record)
{
    const QFileInfo file(path(storage, record.id, info_file));
    const QString &languages = record.progress.subtitles_wanted;
    // Only the request tells whether the summary has to be enciphered.
    const bool takes_summary = file.size() >= smallest_summarised && !record.progress.request.url.isEmpty();
    QJsonArray made_of;
    if (takes_summary) {
        made_of = {file.size(), file.lastModified().toMSecsSinceEpoch(), languages};
        const QJsonObject summary = read_json(storage, path(storage, record.id, summary_file));
        if (summary["made_of"_L1] == made_of) {
            record.information = read_summary(summary);
            return true;
        }
    }

    const QJsonObject document = read_json(storage, file.filePath());
    if (document.isEmpty())
        return false;
    Tydl_meta_information &page = record.information;
    page = {};
    page.json_read(document);
    if (takes_summary && record.has_information() && page.entries.isEmpty() && !page.is_live) {
        QJsonObject summary = summarise(page, languages);
        summary["made_of"_L1] = made_of;
        write_json(storage, record, summary_file, summary);
    }
    return true;
}

bool load_progress(const ItemStorage &storage, ItemRecord &record)
{
    QJsonObject choices = read_json(storage, path(storage, record.id, progress_file));
    if (choices.isEmpty())
        return false;
    encipher_names(choices, storage.decrypt, true);
    TProgressBloc &progress = record.progress;
    progress = {};
    progress.json_read(choices, storage.decrypt, false);
    record.playlist_id = choices["playlist_id"_L1].toString();
    // The folder may have moved, and a path from a file could lead anywhere.
    const QString base_path = path(storage, record.id, {});
    for (TStreamState &stream : progress.streams)
        stream.local_basepath = base_path;
    if (TPath::ChangeExtension(progress.workfile_path, {}, TPath::Dot::Last) != base_path)
        progress.workfile_path.clear();
    if (!choices.contains("work_files"_L1))
        guess_work_files(progress);
    return true;
}

// What the folder has under the id of the record. False where it has nothing.
bool read_files(const ItemStorage &storage, ItemRecord &record)
{
    const bool has_choices = load_progress(storage, record);
    return load_metainfos(storage, record) || has_choices;
}

// yt-dlp tells how far it is only when it goes on.
void measure_progress(TProgressBloc &progress)
{
    progress.global_progress = progress.global_total = 0;
    if (const QString whole = obtain_temp(progress); !whole.isEmpty()) {
        progress.global_progress = progress.global_total = double(QFileInfo(whole).size());
        return;
    }
    const bool are_of_streams = progress.work_files.streams == progress.stream_ids();
    for (TStreamState &stream : progress.streams) {
        stream.downloaded_size = are_of_streams ? QFileInfo(download_file(stream)).size() : 0;
        progress.global_progress += double(stream.downloaded_size);
        progress.global_total += double(stream.expected_size); // 0, and no progress, where nobody knows it
    }
}

// A playlist has no file of its own, but those of the titles that the user chose.
bool is_done(const ItemRecord &record)
{
    if (!record.information.is_playlist())
        return have_final_file(record.progress) && !holds_recording(record.progress);
    QList<ItemRecordPtr> chosen = record.titles;
    chosen.removeIf([](const ItemRecordPtr &title) { return !title->progress.user_wanted; });
    return !chosen.isEmpty() &&
           std::ranges::all_of(chosen, [](const ItemRecordPtr &title) { return title->state == yst_done; });
}

// Picks up where the last run of the program has left it, however that ended.
void settle(const ItemStorage &storage, ItemRecord &record, const QString &playlist_title)
{
    if (!record.has_information())
        return;
    TProgressBloc &progress = record.progress;
    storage.shorten(record);
    if (progress.workfile_path.isEmpty())
        storage.prepare(record, playlist_title);
    settle_move(progress, record.id);
    if (progress.work_files.is_recording && !holds_recording(progress))
        note_cut_recording(progress);
    measure_progress(progress);
    const ItemFacts facts{.has_information = true, .has_final_file = is_done(record)};
    record.state = next_step(yst_ready, ItemEvent::opened, facts).state;
    if (record.state == yst_done) {
        progress.global_progress = progress.global_total = double(final_file_size(progress));
        progress.ydl_progress.status = u"finished"_s;
    }
}

// An entry is either the address of a page or a medium on the playlist's own page.
bool is_address(const Tydl_playlist_entry &entry)
{
    return entry._type.startsWith("url"_L1);
}

// With the names of the nested playlists around it.
QString title_name(const ItemRecord &title)
{
    constexpr qsizetype longest_prefix = 100;
    const QString name = name_from_page(title.information);
    const QString prefix =
        title.entry ? suggest_reasonable_name(title.entry->title_prefix, longest_prefix, false) : QString();
    return prefix.isEmpty() || name.startsWith(prefix) ? name : prefix + u' ' + name;
}

ItemRecordPtr read_title(const ItemStorage &storage, const Tydl_playlist_entry &entry,
                         const ItemRecord &playlist, const Tydl_meta_information &page,
                         const QSet<QString> &in_use, QHash<QString, int> &names)
{
    const auto record = std::make_shared<ItemRecord>(ItemRecord{.playlist_id = playlist.id, .entry = entry});
    ItemRecord &title = *record;
    // Not made of its number, which is another title's after the playlist has changed.
    title.id = sha1_text_hex(playlist.id + (entry.id.isEmpty() ? entry.url : entry.id));
    TProgressBloc &progress = title.progress;
    progress.request = playlist.progress.request;
    hand_choices(playlist.progress, progress);
    if (is_address(entry)) {
        progress.request.headers = playlist.progress.request.headers_for(entry.url);
        progress.request.credential = playlist.progress.request.credential_for(entry.url);
        preset_from_playlist_item(title, entry, true);
    } else {
        progress.request.playlist_index = entry.document["playlist_index"_L1].toInt(entry.index + 1);
        title.information.json_read(entry.document);
        title.information.creation_timestamp = page.creation_timestamp;
        if (entry._type.isEmpty())
            title.information._type = u"playlist_item"_s;
    }
    if (entry.has_own_title || !is_address(entry)) { // else its page will tell one
        progress.final_name = title_name(title);
        if (const int count = ++names[progress.final_name]; count > 1)
            progress.final_name += u" (%1)"_s.arg(count);
    }
    if (!in_use.contains(title.id))
        read_files(storage, title);
    const QString &chosen_name = playlist.progress.final_name;
    settle(storage, title, chosen_name.isEmpty() ? name_from_page(page) : chosen_name);
    return record;
}

// Leaves out the entries that can't be downloaded.
QList<ItemRecordPtr> read_titles(const ItemStorage &storage, const ItemRecord &playlist,
                                 Tydl_meta_information &page, const QSet<QString> &in_use = {})
{
    page.delete_playlist_duplicates();
    QSet<QString> ids;
    QHash<QString, int> names;
    QList<ItemRecordPtr> titles;
    for (const Tydl_playlist_entry &entry : std::exchange(page.entries, {})) {
        if (is_address(entry) && entry.url.isEmpty()) {
            log_event(LK_WARNING, u"Unsupported playlist url entry"_s);
            continue;
        }
        if (!is_address(entry) && !entry.document.contains("formats"_L1)) {
            log_event(LK_WARNING, u"Unsupported playlist entry of type \"%s\""_s, entry._type.left(100));
            continue;
        }
        const ItemRecordPtr title = read_title(storage, entry, playlist, page, in_use, names);
        if (!ids.contains(title->id))
            titles += title;
        ids.insert(title->id);
    }
    return titles;
}

} // namespace

bool preset_from_playlist_item(ItemRecord &title, const Tydl_playlist_entry &entry, bool force_update)
{
    if (!title.information.id.isEmpty() && !force_update)
        return false;
    read_fields(entry.document, title.information);
    title.progress.request.url = title.information.webpage_url = entry.url;
    return true;
}

void hand_choices(const TProgressBloc &playlist, TProgressBloc &title)
{
    title.final_folder = playlist.final_folder;
    title.user_format = playlist.user_format;
    title.subtitles_wanted = playlist.subtitles_wanted;
    title.conversion = playlist.conversion;
}

bool ItemStorage::is_saved(const QString &id) const
{
    return QFileInfo(path(*this, id, progress_file)).isFile();
}

QString ItemStorage::info_path(const QString &id) const
{
    return path(*this, id, info_file);
}

QStringList ItemStorage::rawlog_files(const QString &id) const
{
    const QDir folder(working_folder);
    QStringList files = folder.entryList({id + ".*.rawlog"_L1}, QDir::Files);
    for (QString &file : files)
        file = folder.filePath(file);
    return files;
}

ItemPlace ItemStorage::place(const ItemRecord &record, const QString &playlist_title) const
{
    const QString &chosen = record.progress.final_folder;
    return {working_folder, record.id, chosen.isEmpty() ? target_folder : chosen, playlist_title};
}

ItemRecordPtr ItemStorage::open(const TFullRequest &request, const InUse &is_in_use) const
{
    const auto record = std::make_shared<ItemRecord>();
    record->progress.request = request;
    record->progress.final_folder = target_folder;
    record->progress.creatorPID = int(QCoreApplication::applicationPid());
    if (!QUrl(request.url).isValid()) {
        record->state = yst_info_none;
        return record;
    }
    record->id = request.build_url_hash();
    for (const auto &prefix : {u""_s, u"video"_s, u"playlist"_s}) { // older versions wrote some
        if (is_in_use && is_in_use(prefix + record->id)) {
            record->id.prepend(prefix);
            break;
        }
        if (const ItemRecordPtr stored = load(prefix + record->id))
            return stored;
    }
    return record;
}

ItemRecordPtr ItemStorage::load(const QString &id) const
{
    const auto record = std::make_shared<ItemRecord>(ItemRecord{.id = id});
    if (!read_files(*this, *record))
        return nullptr;
    if (!record->playlist_id.isEmpty() && QFileInfo(info_path(record->playlist_id)).isFile())
        return nullptr;
    if (record->information.id.isEmpty()) {
        // The user's own addresses come back. Others were found by the program, which has better ones by now.
        if (record->progress.request.origin != request_origin_user) {
            TFile::Delete(path(*this, id, progress_file), 0);
            return nullptr;
        }
        if (record->progress.request.url.isEmpty()) // else it is analysed anew
            record->state = yst_info_none;
    }
    if (record->information.is_playlist())
        record->titles = read_titles(*this, *record, record->information);
    settle(*this, *record, {});
    return record;
}

void ItemStorage::prepare(ItemRecord &record, const QString &playlist_title) const
{
    TProgressBloc &progress = record.progress;
    if (progress.request.url.isEmpty())
        progress.request.url = record.information.webpage_url;
    if (progress.final_name.isEmpty())
        progress.final_name = title_name(record);
    progress = plan(record.information, std::move(progress), place(record, playlist_title));
    measure_progress(progress);
}

QList<TSubtitleFile> ItemStorage::subtitles(const ItemRecord &record, const QString &languages) const
{
    const Tydl_meta_information &known = record.information;
    if (!known.is_short || languages.isEmpty() ||
        (known.subtitles.isEmpty() && known.automatic_captions.isEmpty()))
        return wanted_subtitles(known, languages, working_folder, record.id);
    Tydl_meta_information whole;
    whole.json_read(read_json(*this, info_path(record.id)));
    return wanted_subtitles(whole, languages, working_folder, record.id);
}

void ItemStorage::shorten(ItemRecord &record) const
{
    record.progress.subtitles = subtitles(record, record.progress.subtitles_wanted);
    if (QFileInfo(info_path(record.id)).isFile())
        record.information.shorten();
}

QStringList ItemStorage::stored_ids() const
{
    QHash<QString, FileTime> times;
    QDirIterator files(working_folder, {u"*.info"_s, u"*.progress"_s}, QDir::Files);
    while (files.hasNext()) {
        const QFileInfo file = files.nextFileInfo();
        const QString id = file.completeBaseName();
        if (file.fileName().endsWith(progress_file) || !times.contains(id))
            times[id] = time_or_now(file.filesystemFilePath());
    }
    times.remove(QString());
    QStringList ids = times.keys();
    std::ranges::sort(ids, {}, [&](const QString &id) { return times.value(id); });
    return ids;
}

std::shared_ptr<PageDocument> ItemStorage::take_document(const ItemRecord &record, const QByteArray &text,
                                                         const QSet<QString> &titles_in_use) const
{
    QJsonObject json = QJsonDocument::fromJson(text).object();
    remove_secrets(json);
    name_without_query(json, record.progress.request);
    json["creation_timestamp"_L1] = QDateTime::currentSecsSinceEpoch();
    const auto page = std::make_shared<PageDocument>();
    page->information.json_read(json);
    if (page->information.id.isEmpty())
        return nullptr;
    page->titles = read_titles(*this, record, page->information, titles_in_use);
    if (!write_json(*this, record, info_file, json))
        TFile::Delete(info_path(record.id), 0); // an older one would pass for this
    return page;
}

std::optional<QList<Tydl_subtitle>> ItemStorage::take_captions(const ItemRecord &record,
                                                               const QByteArray &text) const
{
    Tydl_meta_information page;
    page.json_read(QJsonDocument::fromJson(text).object());
    if (page.automatic_captions.isEmpty())
        return std::nullopt;
    if (QJsonObject json = read_json(*this, path(*this, record.id, info_file)); !json.isEmpty()) {
        page.json_write_automatic_captions(json);
        write_json(*this, record, info_file, json);
    }
    return page.automatic_captions;
}

bool ItemStorage::save_progress(const ItemRecord &record) const
{
    if (record.id.isEmpty())
        return false;
    QJsonObject json = record.progress.json_write(encrypt);
    encipher_names(json, encrypt, false);
    json["playlist_id"_L1] = record.playlist_id;
    // The file keeps the time at which the item was added, which gives the list its order at the next start.
    const std::filesystem::path file = QFile(path(*this, record.id, progress_file)).filesystemFileName();
    const FileTime added = time_or_now(file);
    if (!write_json(*this, record, progress_file, json))
        return false;
    std::error_code only_order_suffers;
    std::filesystem::last_write_time(file, added, only_order_suffers);
    return true;
}

bool ItemStorage::save_document(const ItemRecord &record, QJsonObject document) const
{
    document["creation_timestamp"_L1] = record.information.creation_timestamp;
    return write_json(*this, record, info_file, document);
}

bool ItemStorage::save_metainfo_playlist(const ItemRecord &record,
                                         const QList<Tydl_playlist_entry> &entries) const
{
    QJsonObject json = read_json(*this, path(*this, record.id, info_file));
    if (json.isEmpty())
        return false;
    QJsonArray list;
    for (const Tydl_playlist_entry &entry : entries)
        list += entry.json_write();
    json["entries"_L1] = list;
    return write_json(*this, record, info_file, json);
}

bool ItemStorage::rename_files(const QString &old_id, const QString &new_id) const
{
    const QDir folder(working_folder);
    if (!folder.entryList({new_id + ".*"_L1}).isEmpty())
        return false;
    for (const QString &name : folder.entryList({old_id + ".*"_L1, old_id + "_*"_L1}, QDir::Files))
        if (!TFile::Rename(folder.filePath(name), folder.filePath(new_id + name.sliced(old_id.size()))))
            log_event(LK_WARNING, u"Can't rename \"%s\"."_s, folder.filePath(name));
    return true;
}

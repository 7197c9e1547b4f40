/*
 * Keeps downloads in a working folder and brings them back at the next start. A download is read
 * in a fixed order: its choices and progress, then the page's document or a summary of that, and
 * last a comparison with the files that lie there, from which its state follows. The request in
 * the record decides whether a file is enciphered as a whole, so it has to be known before
 * something is written. Reading also rewrites files that hold secrets in the clear, and can delete
 * a record that isn't worth keeping. Nothing is cached between calls: what they share is the two
 * folders, the two ciphers and the files themselves.
 */
#include "engine/item/item_storage.h"

#include "core/crypto/cipher.h"
#include "core/files/file_operations.h"
#include "core/log/log.h"
#include "core/net/origin.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/text/addresses.h"
#include "core/types/enum_names.h"
#include "engine/item/item_names.h"
#include "engine/item/next_step.h"
#include "engine/item/page_summary.h"
#include "engine/item/private_json.h"
#include "engine/item/title_records.h"
#include "engine/item/work_state.h"
#include "engine/model/item_files.h"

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
// This is 32768 bytes. A smaller document is simply parsed at every start.
constexpr qint64 smallest_summarised = 32 << 10;

QString path(const ItemStorage &storage, const QString &id, QLatin1StringView extension)
{
    return TPath::Combine(storage.working_folder, id + extension);
}

// Where the address itself is secret, the file is enciphered as a whole.
bool write_json(const ItemStorage &storage, const ItemRecord &record, QLatin1StringView extension,
                const QJsonObject &json)
{
    // The choice depends on the request in the record, so a record whose progress hasn't been
    // loaded would be written in the clear.
    return write_private_json(path(storage, record.id, extension), json,
                              has_secret_address(record.progress.request) ? &storage.encrypt : nullptr);
}

QJsonObject read_json(const ItemStorage &storage, const QString &id, QLatin1StringView extension)
{
    // The reader can't know beforehand whether the file is enciphered, since the request that
    // would tell may stand in that very file. So the cipher is passed in any case.
    return read_private_json(path(storage, id, extension), storage.decrypt);
}

// The user may have chosen a folder that has files of others too. An id is a hash, before which older
// versions have put a word.
bool is_id(const QString &name)
{
    // The anchors make the whole name count: forty lower-case hex digits pass, and so do these
    // after "video" or "playlist", but a name with a dot or a capital doesn't.
    static const QRegularExpression id(u"^[a-z_]*[0-9a-f]{40}$"_s);
    return name.contains(id);
}

// What we write tells the address, or when its page was read.
bool is_ours(const ItemRecord &stored)
{
    // The address comes from the progress file and the time from the document, so either file is
    // enough.
    return !stored.progress.request.url.isEmpty() || stored.information.creation_timestamp > 0;
}

using FileTime = std::filesystem::file_time_type;

// Finer than Qt's, since the addresses of one paste are added within a millisecond.
FileTime time_or_now(const std::filesystem::path &file)
{
    // A file that can't be asked for its time counts as new, which puts it at the end of the list.
    std::error_code missing;
    const FileTime time = std::filesystem::last_write_time(file, missing);
    return missing ? FileTime::clock::now() : time;
}

// An older version wrote nothing down, and took the file that it found for its own.
void guess_work_files(TProgressBloc &progress)
{
    const bool is_done = QFileInfo(progress.final_fqpath).isFile();
    // A live stream counts as still recording unless its finished file exists.
    progress.work_files.begin(progress.stream_ids(), progress.live_stream && !is_done);
    if (is_done)
        note_final_file(progress);
}

// What older versions have stored may hold a secret in the clear, or lie open although its address is one.
bool lies_open(const ItemStorage &storage, const ItemRecord &record, QLatin1StringView extension)
{
    // Meant for a file that was just read and had content, as both callers make sure.
    return has_secret_address(record.progress.request) && !is_sealed(path(storage, record.id, extension));
}

// The file keeps the time at which the item was added, which gives the list its order at the next start.
bool write_choices(const ItemStorage &storage, const ItemRecord &record, const QJsonObject &json)
{
    const std::filesystem::path file = QFile(path(storage, record.id, progress_file)).filesystemFileName();
    // The time has to be taken before the file is written, as writing changes it. For a new item
    // there is no file yet, and the present time puts it last.
    const FileTime added = time_or_now(file);
    if (!write_json(storage, record, progress_file, json))
        return false;
    // Failing to set the time back is no failure to save, so the result stays true.
    std::error_code only_order_suffers;
    std::filesystem::last_write_time(file, added, only_order_suffers);
    return true;
}

void clean_choices(const ItemStorage &storage, const ItemRecord &record, const QJsonObject &stored)
{
    // Works on what the file holds, not on the deciphered copy, which would put the names back in
    // the clear. A text that can be deciphered already is left as it is, so nothing is enciphered
    // twice.
    QJsonObject clean = stored;
    for (const auto &member : {"username"_L1, "ap_username"_L1, "request_headers"_L1})
        if (const QString text = stored[member].toString();
            harmless_headers(text) != text && !TTwoFishCryptoEngine::can_decrypt(text) && storage.encrypt)
            clean[member] = storage.encrypt(text).value_or(text);
    // Usually nothing differs and the file isn't touched at a start.
    if (clean != stored || lies_open(storage, record, progress_file))
        write_choices(storage, record, clean);
}

void clean_document(const ItemStorage &storage, const ItemRecord &record, QJsonObject &document)
{
    QStringList tokens = secret_headers(record.progress.request.headers);
    // Keeps what stands before the first colon: "Cookie: a=b" becomes "Cookie".
    for (QString &line : tokens)
        line = line.section(u':', 0, 0);
    const QJsonObject stored = document;
    remove_secrets(document, tokens);
    // Writing gives the document a new size or time, so a stamp for the summary must be taken
    // after this.
    if (document != stored || lies_open(storage, record, info_file))
        write_json(storage, record, info_file, document);
}

// A large document is read once; later starts read its summary. False where there is none.
bool load_metainfos(const ItemStorage &storage, ItemRecord &record)
{
    // Needs the request and the wanted subtitle languages in the record, so load_progress() has to
    // run first.
    const QString file = path(storage, record.id, info_file);
    const QString &languages = record.progress.subtitles_wanted;
    // Only the request tells whether the summary has to be enciphered.
    const bool has_request = !record.progress.request.url.isEmpty();
    // A missing file has size 0 and takes no summary.
    const bool takes_summary = has_request && QFileInfo(file).size() >= smallest_summarised;
    // A stamp of what the summary was made from: a document of 40000 bytes with "en" wanted gives
    // [2, 40000, its time, "en"]. If one of the four differs, the summary is ignored and the
    // document is read. It is a function because clean_document() may rewrite the file between its
    // two uses.
    const auto source = [&] {
        const QFileInfo now(file);
        constexpr int clean_version = 2; // of older ones the document may still hold secrets
        return QJsonArray{clean_version, now.size(), now.lastModified().toMSecsSinceEpoch(), languages};
    };
    if (takes_summary) {
        const QJsonObject summary = read_json(storage, record.id, summary_file);
        // Without a summary file this member is undefined, which equals no array, so the document
        // is read.
        if (summary["made_of"_L1] == source()) {
            record.information = read_summary(summary);
            return true;
        }
    }

    QJsonObject document = read_json(storage, record.id, info_file);
    if (document.isEmpty())
        return false;
    if (has_request)
        clean_document(storage, record, document);
    Tydl_meta_information &page = record.information;
    page = {};
    page.json_read(document);
    // Playlists with entries and live pages get no summary, and are read in full every time.
    if (takes_summary && record.has_information() && page.entries.isEmpty() && !page.is_live) {
        QJsonObject summary = summarise(page, languages);
        summary["made_of"_L1] = source();
        // The result may be ignored: without a summary, the next start reads the document again.
        write_json(storage, record, summary_file, summary);
    }
    return true;
}

bool load_progress(const ItemStorage &storage, ItemRecord &record)
{
    const QJsonObject stored = read_json(storage, record.id, progress_file);
    if (stored.isEmpty())
        return false;
    // Two copies are needed: this one gets its names deciphered for reading, while the stored one
    // stays as it is on disk for clean_choices().
    QJsonObject choices = stored;
    encipher_names(choices, storage.decrypt, true);
    TProgressBloc &progress = record.progress;
    progress = {};
    progress.json_read(choices, storage.decrypt, false);
    // Without an address nobody can tell whether the file has to be enciphered, so it isn't
    // rewritten.
    if (!progress.request.url.isEmpty())
        clean_choices(storage, record, stored);
    record.playlist_id = choices["playlist_id"_L1].toString();
    // The folder may have moved, and a path from a file could lead anywhere.
    const QString base_path = path(storage, record.id, {});
    for (TStreamState &stream : progress.streams)
        stream.local_basepath = base_path;
    // With its last extension removed, the path must be exactly the folder and the id. "<id>.mp4"
    // in this folder stays; the same name in another folder is cleared, and pick_up_files() then
    // plans the download anew.
    if (TPath::ChangeExtension(progress.workfile_path, {}, TPath::Dot::Last) != base_path)
        progress.workfile_path.clear();
    if (progress.refusal == ydsr_not_started) // else it goes on as soon as the user has typed one
        progress.wish = held(progress.wish);
    // A record without this member comes from before work files were noted.
    if (!choices.contains("work_files"_L1)) {
        guess_work_files(progress);
        // Once it is empty, place() falls back on the target folder, so the download follows when
        // the user changes that.
        if (QDir::cleanPath(progress.final_folder) == QDir::cleanPath(storage.target_folder))
            progress.final_folder.clear(); // which every download had a copy of
    }
    return true;
}

// What the folder has under the id of the record. False where it has nothing.
bool read_files(const ItemStorage &storage, ItemRecord &record)
{
    // The result is kept in a variable so that both files are read, in this order:
    // load_metainfos() relies on the request that this call fills in.
    const bool has_choices = load_progress(storage, record);
    return load_metainfos(storage, record) || has_choices;
}

// One that stands in the address is for this download alone, as if it were typed in the window for that.
void take_login(TProgressBloc &progress, const TextCipher &encrypt)
{
    TFullRequest &request = progress.request;
    const QUrl address(request.url);
    // The prefix covers https too. Other schemes keep their login in the address.
    if (!request.has_login() || !address.scheme().startsWith("http"_L1))
        return;
    // open() calls this before it hashes the request, so the id is made from the address without
    // the login.
    request.url = without_login(request.url);
    request.credential = {};
    request.credential.credential_type = ECredentialType::ct_username_password;
    request.credential.username = address.userName();
    // If the password can't be enciphered it is left empty rather than kept in the clear.
    request.credential.password = encrypt ? encrypt(address.password()).value_or(QString()) : QString();
    progress.tried.asks_for_basic = true;
}

// yt-dlp tells how far it is only when it goes on.
void measure_progress(TProgressBloc &progress)
{
    progress.global_progress = progress.global_total = 0;
    // With the whole file there, done and total are both its size, which shows as complete.
    if (const QString whole = obtain_temp(progress); !whole.isEmpty()) {
        progress.global_progress = progress.global_total = double(QFileInfo(whole).size());
        return;
    }
    // Parts on disk count only if they belong to the streams that are chosen now; those of another
    // choice would show a progress that can't be continued.
    const bool has_begun = progress.work_files.has_part_of(progress.stream_ids());
    for (TStreamState &stream : progress.streams) {
        stream.downloaded_size = has_begun ? kept_size(stream) : 0;
        // Two streams of 100 and 20 expected bytes, with 50 and 0 kept, give 50 of 120.
        progress.global_progress += double(stream.downloaded_size);
        progress.global_total += double(stream.expected_size); // 0, and no progress, where nobody knows it
    }
}

// What a stream lacks itself, its page may name.
void add_subtitles(QJsonObject &json, const TFullRequest &request)
{
    QJsonObject subtitles = json["subtitles"_L1].toObject();
    for (const QString &named : request.named_subtitles) {
        // The last space separates the two, so a language may have spaces itself: "Swiss German
        // <address>" gives "Swiss German" and the address.
        const QString language = named.section(u' ', 0, -2);
        const QString address = named.section(u' ', -1);
        // What the document says of a language wins over the name from the page, and of two equal
        // names the first one stays.
        if (!subtitles.contains(language))
            subtitles[language] = QJsonArray{QJsonObject{{u"url"_s, address}, {u"ext"_s, u"vtt"_s}}};
    }
    if (!subtitles.isEmpty())
        json["subtitles"_L1] = subtitles;
}

// Which formats a word like "video_hd" means has changed since older versions. What has come stays wanted.
void keep_formats(TProgressBloc &progress)
{
    // The word is replaced by the ids of the streams that it stood for when the files came, so a
    // changed meaning can't make them useless. A format that isn't such a word is left alone.
    const bool has_come =
        !progress.deliveries.delivered.isEmpty() || progress.work_files.is_of(progress.stream_ids());
    if (has_come && !progress.streams.isEmpty() && !progress.conversion.drops_picture() &&
        enum_name_to_value<eTargetResolution>(progress.user_format))
        progress.user_format = progress.stream_ids();
}

// What the last run of the program has left of it, however that ended.
void pick_up_files(const ItemStorage &storage, ItemRecord &record, const QString &playlist_title)
{
    TProgressBloc &progress = record.progress;
    // The order matters from here on: subtitles and formats have to be settled before the paths
    // are planned, and an interrupted move before anything is measured or judged.
    storage.shorten(record);
    keep_formats(progress);
    // A known work path is kept, since the files that are there bear that name, and only the final
    // path is planned again.
    if (progress.workfile_path.isEmpty())
        storage.prepare(record, playlist_title);
    else
        plan_final_path(progress, storage.place(record, playlist_title));
    // Asked before settle_move(), which deals with the unfinished move. A file that was being
    // moved isn't taken for one that had gone missing.
    const bool was_under_way = !progress.deliveries.moving_to.isEmpty();
    settle_move(progress, record.id);
    if (progress.work_files.is_recording() && !holds_recording(progress))
        note_cut_recording(progress);
    measure_progress(progress);
    // What is still wanted though it has arrived had been missed.
    if (progress.wish != Wish::rest && !was_under_way && what_is_left(record) == Left::nothing)
        progress.deliveries.miss(progress.final_fqpath);
    // What is left is asked again, as miss() may just have changed the answer.
    const ItemFacts facts{.has_information = true, .left = what_is_left(record)};
    // The state isn't stored: it is worked out as if the item had just become ready and were
    // opened with these files.
    record.state = next_step(yst_ready, ItemEvent::opened, facts).state;
    if (record.state == yst_done)
        progress.ydl_progress.status = u"finished"_s;
    else if (progress.global_progress > 0 && progress.wish == Wish::rest &&
             progress.deliveries.delivered.isEmpty()) // as older versions left it
        progress.wish = Wish::held;
}

void settle(const ItemStorage &storage, ItemRecord &record, const QString &playlist_title)
{
    // An item whose page was never read has nothing to compare with the folder.
    if (record.has_information())
        pick_up_files(storage, record, playlist_title);
    // A site may count the logins that it refuses, so none is sent again by itself.
    if (record.progress.refusal != ydsr_not_started && record.state != yst_done)
        record.state = yst_info_failed;
}

// Older versions gave them to titles on other servers too.
void remove_secrets_of(const TFullRequest &playlist, TFullRequest &title)
{
    // On the same server the title may keep every header of the playlist.
    if (is_same_server(origin_of(title.url), origin_of(playlist.url)))
        return;
    // If the playlist has a Cookie and a Referer line and headers_for() gives just the Referer for
    // this title, the Cookie line is taken out. Lines that the title has of its own stay.
    const QStringList meant_there = header_lines(playlist.headers_for(title.url));
    for (const QString &line : header_lines(playlist.headers))
        if (!meant_there.contains(line))
            title.headers.remove(line + "\r\n"_L1);
}

QList<ItemRecordPtr> read_titles(const ItemStorage &storage, const ItemRecord &playlist,
                                 Tydl_meta_information &page,
                                 const QList<Tydl_playlist_entry> &titles_in_use = {})
{
    QSet<QString> in_use;
    for (const Tydl_playlist_entry &entry : titles_in_use)
        in_use += entry.download_id;
    const QString &chosen_name = playlist.progress.final_name;
    const QString playlist_title = chosen_name.isEmpty() ? name_from_page(page) : chosen_name;
    const QList<ItemRecordPtr> titles = make_titles(playlist, page, titles_in_use);
    for (const ItemRecordPtr &title : titles) {
        // The record of a title in use is ahead of its files, which are being written, so they
        // aren't read here.
        if (!in_use.contains(title->id))
            read_files(storage, *title);
        // Comes after reading, because the stored request may bring such headers back.
        remove_secrets_of(playlist.progress.request, title->progress.request);
        settle(storage, *title, playlist_title);
    }
    return titles;
}

} // namespace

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
    // The folder lists bare names; callers get full paths.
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
    record->progress.creatorPID = int(QCoreApplication::applicationPid());
    // Such a record has no id, so save_progress() refuses it and it leaves no file.
    if (!QUrl(request.url).isValid()) {
        record->state = yst_info_none;
        return record;
    }
    take_login(record->progress, encrypt);
    record->id = record->progress.request.build_url_hash();
    for (const auto &prefix : {u""_s, u"video"_s, u"playlist"_s}) { // older versions wrote some
        // One in use gets its id but not its files: reading them would clear up under a running
        // download. The caller recognises it by the id.
        if (is_in_use && is_in_use(prefix + record->id)) {
            record->id.prepend(prefix);
            break;
        }
        // The plain hash is tried first, then the two prefixes. If nothing is found, the new
        // record keeps the plain hash.
        if (const ItemRecordPtr stored = load(prefix + record->id))
            return stored;
    }
    return record;
}

ItemRecordPtr ItemStorage::load(const QString &id) const
try {
    const auto record = std::make_shared<ItemRecord>(ItemRecord{.id = id, .working_folder = working_folder});
    if (!read_files(*this, *record) || !is_ours(*record))
        return nullptr;
    const QString &playlist = record->playlist_id;
    // Either file of the playlist is enough. If both are gone, the title comes back as a download
    // of its own.
    if (!playlist.isEmpty() && (is_saved(playlist) || QFileInfo(info_path(playlist)).isFile()))
        return nullptr;
    // Without an id the page was never read, or had nothing to download.
    if (record->information.id.isEmpty()) {
        // The user's own addresses come back, and what they have stopped. Others were found by the program,
        // which has better ones by now.
        if (record->progress.request.origin == request_origin_radar && !record->progress.is_stopped) {
            TFile::Delete(path(*this, id, progress_file), 0);
            return nullptr;
        }
        // There is neither a page nor an address to ask for one.
        if (record->progress.request.url.isEmpty())
            record->state = yst_info_none;
    }
    if (record->information.is_playlist())
        record->titles = read_titles(*this, *record, record->information);
    settle(*this, *record, {});
    return record;
} catch (const std::exception &error) { // whatever is wrong with one, the others come back
    log_exception(error, u"The stored download \"%1\" can't be read."_s.arg(id));
    return nullptr;
}

void ItemStorage::prepare(ItemRecord &record, const QString &playlist_title) const
{
    TProgressBloc &progress = record.progress;
    // A record that has just its document can still be asked for again at the page's own address.
    if (progress.request.url.isEmpty())
        progress.request.url = record.information.webpage_url;
    // A name that is there already stays, so planning again doesn't undo the user's choice.
    if (progress.final_name.isEmpty())
        progress.final_name = title_name(record);
    progress = plan(record.information, std::move(progress), place(record, playlist_title));
    measure_progress(progress);
}

QList<TSubtitleFile> ItemStorage::subtitles(const ItemRecord &record, const QString &languages) const
{
    const Tydl_meta_information &known = record.information;
    // Memory has the answer if the lists are still whole, if no language is wanted, or if the page
    // has no subtitles at all. Otherwise a shortened list may lack a language that was chosen
    // later.
    if (!known.is_short || languages.isEmpty() ||
        (known.subtitles.isEmpty() && known.automatic_captions.isEmpty()))
        return wanted_subtitles(known, languages, working_folder, record.id);
    // A separate object, so the record stays short.
    Tydl_meta_information whole;
    whole.json_read(read_json(*this, record.id, info_file));
    return wanted_subtitles(whole, languages, working_folder, record.id);
}

void ItemStorage::shorten(ItemRecord &record) const
{
    // Chosen before the lists are cut; afterwards the document would have to be read for this.
    record.progress.subtitles = subtitles(record, record.progress.subtitles_wanted);
    // Without the file, memory holds the only copy, so it is kept whole.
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
        // The time of the progress file wins in whichever order the two turn up: it overwrites
        // that of the document, while a document only fills a gap. write_choices() preserves that
        // time, whereas a document gets a new one whenever it is rewritten.
        if (is_id(id) && (file.fileName().endsWith(progress_file) || !times.contains(id)))
            times[id] = time_or_now(file.filesystemFilePath());
    }
    QStringList ids = times.keys();
    // Oldest first, which is the order in which the items were added.
    std::ranges::sort(ids, {}, [&](const QString &id) { return times.value(id); });
    return ids;
}

std::shared_ptr<PageDocument> ItemStorage::take_document(const ItemRecord &record, const QByteArray &text,
                                                         const QList<Tydl_playlist_entry> &titles_in_use,
                                                         bool is_incomplete) const
{
    const TFullRequest &request = record.progress.request;
    // Text that isn't JSON gives an empty object, and ends as a page without an id below.
    QJsonObject json = QJsonDocument::fromJson(text).object();
    remove_secrets(json);
    if (!titles_in_use.isEmpty() && !json.contains("entries"_L1)) { // one of them is left
        // The new answer becomes the single entry of a list, and a summary of the page known so
        // far takes its place as the playlist. So the titles in use still have a list to stand in.
        const QJsonArray rest{std::exchange(json, summarise(record.information, {}))};
        json["entries"_L1] = rest;
    }
    choose_title(json, request);
    add_subtitles(json, request);
    // This also lets is_ours() recognise the document when there is no progress file beside it.
    json["creation_timestamp"_L1] = QDateTime::currentSecsSinceEpoch();
    json["is_incomplete"_L1] = is_incomplete;
    // A feed tells these, and its files mostly don't.
    if (record.entry && record.entry->duration > 0 && json["duration"_L1].toDouble() <= 0)
        json["duration"_L1] = record.entry->duration;
    if (record.entry && json["thumbnails"_L1].toArray().isEmpty())
        json["thumbnails"_L1] = record.entry->document["thumbnails"_L1];
    const auto page = std::make_shared<PageDocument>();
    page->information.json_read(json);
    // Nothing has been written yet, so an earlier document survives an answer that is of no use.
    if (page->information.id.isEmpty())
        return nullptr;
    page->is_of_other_film = keeps_film(record, page->information);
    // A title that turns out to be a playlist, or a page of another film, is handed back without
    // titles and isn't stored, as it would replace the document of this record.
    if ((record.entry && page->information.is_playlist()) || page->is_of_other_film)
        return page;
    page->titles = read_titles(*this, record, page->information, titles_in_use);
    if (!titles_in_use.isEmpty()) { // the page itself doesn't tell which of them is which
        QJsonArray entries;
        // Writes the entries as the records have them now, including the ids under which their
        // files lie, so that the next start matches them again.
        for (const ItemRecordPtr &title : page->titles)
            entries += title->entry->json_write();
        json["entries"_L1] = entries;
    }
    if (!write_json(*this, record, info_file, json))
        TFile::Delete(info_path(record.id), 0); // an older one would pass for this
    return page;
}

QList<ItemRecordPtr> ItemStorage::nested_titles(const ItemRecord &playlist, const Tydl_playlist_entry &list,
                                                Tydl_meta_information page,
                                                const QList<Tydl_playlist_entry> &in_use) const
{
    // A list with its own title "Season 1" gives "Season 1 - ". Otherwise a prefix "Show - " and a
    // page "Part 2" give "Show - Part 2 - ". The prefix is passed on to the entries too, so deeper
    // lists add to it.
    const QString prefix = (list.has_own_title ? list.title : list.title_prefix + page.title) + " - "_L1;
    for (Tydl_playlist_entry &entry : page.entries) {
        entry.title.prepend(prefix);
        entry.title_prefix.prepend(prefix);
        entry.listed_at = list.url;
    }
    return read_titles(*this, playlist, page, in_use);
}

std::optional<QList<Tydl_subtitle>> ItemStorage::take_captions(const ItemRecord &record,
                                                               const QByteArray &text) const
{
    Tydl_meta_information page;
    page.json_read(QJsonDocument::fromJson(text).object());
    // The stored document stays as it is when the answer has no captions.
    if (page.automatic_captions.isEmpty())
        return std::nullopt;
    // Only the captions are replaced in it. They are returned even where no document is stored.
    if (QJsonObject json = read_json(*this, record.id, info_file); !json.isEmpty()) {
        page.json_write_automatic_captions(json);
        write_json(*this, record, info_file, json);
    }
    return page.automatic_captions;
}

bool ItemStorage::save_progress(const ItemRecord &record) const
{
    // Without an id the file would be named just ".progress", the same for every such record.
    if (record.id.isEmpty())
        return false;
    QJsonObject json = record.progress.json_write(encrypt);
    encipher_names(json, encrypt, false);
    // By this load() knows that a title belongs to a playlist and leaves it to that.
    json["playlist_id"_L1] = record.playlist_id;
    return write_choices(*this, record, json);
}

bool ItemStorage::save_document(const ItemRecord &record, QJsonObject document) const
{
    // The time is that of the record, not the present one, as no page was read just now.
    document["creation_timestamp"_L1] = record.information.creation_timestamp;
    return write_json(*this, record, info_file, document);
}

bool ItemStorage::save_metainfo_playlist(const ItemRecord &record,
                                         const QList<Tydl_playlist_entry> &entries) const
{
    // Starts from the file, because the record in memory may have been shortened and would lose
    // the rest of the page.
    QJsonObject json = read_json(*this, record.id, info_file);
    if (json.isEmpty())
        return false;
    QJsonArray list;
    for (const Tydl_playlist_entry &entry : entries)
        list += entry.json_write();
    json["entries"_L1] = list;
    json["is_incomplete"_L1] = record.information.is_incomplete;
    return write_json(*this, record, info_file, json);
}

bool ItemStorage::rename_files(const QString &old_id, const QString &new_id) const
{
    const QDir folder(working_folder);
    // Checked before the first rename, so a refusal leaves both sets of files untouched.
    if (!folder.entryList({new_id + ".*"_L1}).isEmpty())
        return false;
    // What follows the id is kept: "<old>.info" becomes "<new>.info", and "<old>_1.txt" becomes
    // "<new>_1.txt". A file that can't be renamed is logged and the others go on, so true doesn't
    // mean that each one was renamed.
    for (const QString &name : folder.entryList({old_id + ".*"_L1, old_id + "_*"_L1}, QDir::Files))
        if (!TFile::Rename(folder.filePath(name), folder.filePath(new_id + name.sliced(old_id.size()))))
            log_event(LK_WARNING, u"Can't rename \"%s\"."_s, folder.filePath(name));
    return true;
}

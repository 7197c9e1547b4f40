#include "engine/repository/download_repo.h"

#include "core/files/file_content.h"
#include "core/paths/path_join.h"
#include "core/paths/path_search.h"
#include "core/tasks/slices.h"
#include "core/tasks/worker.h"
#include "core/text/addresses.h"
#include "engine/commands/ydl_command.h"
#include "engine/item/placement.h"
#include "engine/model/credential.h"
#include "engine/model/item_files.h"
#include "engine/sameness/medium.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QPointer>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

struct StoredDownload {
    QString folder;
    QString id;
};

ItemStorage at_folder(ItemStorage storage, const QString &folder)
{
    storage.working_folder = folder;
    return storage;
}

// Those of former folders are older, unless one has moved since.
QList<StoredDownload> find_stored(const ItemStorage &storage, const QStringList &former_folders)
{
    const QStringList present = storage.stored_ids();
    const QSet<QString> known(present.begin(), present.end());
    QList<StoredDownload> stored;
    for (const QString &folder : former_folders)
        for (const QString &id : at_folder(storage, folder).stored_ids())
            if (!known.contains(id))
                stored += {folder, id};
    for (const QString &id : present)
        stored += {storage.working_folder, id};
    return stored;
}

// Tells for which list a folder was made, also once that is in the list of downloads no more.
QString owner_note(const ItemStorage &storage, const QString &folder)
{
    const QByteArray path = folder.toCaseFolded().toUtf8();
    const QByteArray name = "folder-" + QCryptographicHash::hash(path, QCryptographicHash::Sha1).toHex();
    return TPath::Combine(storage.working_folder, QString::fromLatin1(name));
}

} // namespace

TDownloadRepo::TDownloadRepo(Engines &engines, const TextCipher &encrypt, const TextCipher &decrypt)
    : surroundings_(engines)
{
    surroundings_.storage.working_folder = TPath::Combine(Tknown_folder::KF_USER_APPDATA, u"FETCHORA");
    surroundings_.storage.encrypt = encrypt;
    surroundings_.storage.decrypt = decrypt;
    surroundings_.find_credential = [this](const QString &address, const QString &typed) {
        return credentials_.match_credential(address, typed).credential;
    };
    surroundings_.is_listed = [this](const QString &id) { return by_id_.contains(id); };
    surroundings_.is_in_use = [this](const QString &id) {
        return by_id_.contains(id) || surroundings_.trash.holds(id);
    };
    surroundings_.is_taken = [this](const QString &path, const Tvideo_downloader &item) {
        if (item.is_playlist()) {
            const auto owner = TFile::ReadRawByteStringFile(owner_note(surroundings_.storage, path));
            if (owner && *owner != item.download_id().toLatin1())
                return true;
        }
        return std::ranges::any_of(getlist(true), [&](const Tvideo_downloader *other) {
            return other != &item && other->is_playlist() == item.is_playlist() &&
                   other->final_path().compare(path, Qt::CaseInsensitive) == 0; // as some disks do
        });
    };
    surroundings_.is_own = std::bind_front(&TDownloadRepo::is_own, this);
    surroundings_.file_placed = [this](const QString &download_id, const QString &path) {
        for (Tvideo_downloader *item : getlist(true))
            if (item->download_id() != download_id &&
                item->delivered_paths().contains(path, Qt::CaseInsensitive))
                item->look_for_file();
    };
    surroundings_.trash.deleted = [this](const QString &id) {
        if (Tvideo_downloader *again = find_id(id))
            again->save();
    };
    surroundings_.ask_browser = std::bind_front(&TDownloadRepo::ask_browser, this);
    loading_watch_.callOnTimeout(this, &TDownloadRepo::go_on_with_files); // a target folder may never answer
    loading_watch_.setSingleShot(true);
    loading_watch_.setInterval(30s);
    connect(&drives_, &Drives::changed, this, &TDownloadRepo::look_for_files);
    connect(&drives_, &Drives::changed, this, &TDownloadRepo::clear_copies);
    connect(&loader_, &QFutureWatcherBase::resultReadyAt, this, &TDownloadRepo::take_loaded);
    connect(&loader_, &QFutureWatcherBase::finished, this, &TDownloadRepo::take_loaded);
}

// Files that have arrived may have gone with a drive, or may be back.
void TDownloadRepo::look_for_files(const QSet<QString> &drives)
{
    QSet<QString> folders;
    for (const Tvideo_downloader *item : getlist(true))
        for (const DeliveredFile &file : item->delivered_files())
            folders += QFileInfo(file.path).path();
    const auto find = [drives, folders]() mutable {
        folders.removeIf([&](const QString &folder) { return !lies_on(drives, folder); });
        return folders;
    };
    run_on_worker(this, find, [this](const QSet<QString> &found) {
        for_each_in_slices(this, getlist(true), [found](Tvideo_downloader &item) {
            const auto lies_there = [&](const DeliveredFile &file) {
                return found.contains(QFileInfo(file.path).path());
            };
            if (std::ranges::any_of(item.delivered_files(), lies_there))
                item.look_for_file();
        });
    });
}

// A download has the file in its place, also where that was edited, unless it is the film of another.
bool TDownloadRepo::is_own(const QString &download_id, const DeliveredFile &found) const
{
    bool is_known = false;
    bool is_others = false;
    for (const Tvideo_downloader *item : getlist(true))
        for (const DeliveredFile &file : item->delivered_files())
            if (item->download_id() == download_id)
                is_known |= is_same_file(file, found);
            else if (file.path == found.path && file.marks == found.marks) // of two downloads of one film
                return false;
            else
                is_others |= is_same_file(file, found);
    return is_known || !is_others;
}

TDownloadRepo::~TDownloadRepo()
{
    // They use what is gone when QObject deletes them.
    for (Tvideo_downloader *item : std::exchange(items_, {}))
        delete item;
    loader_.cancel();
    QThreadPool::globalInstance()->waitForDone(); // workers use the cipher, which may go after us
}

void TDownloadRepo::set_credentials(const CredentialList &credentials)
{
    QList<std::pair<QPointer<Tvideo_downloader>, QList<TCredential>>> refused;
    for (Tvideo_downloader *item : getlist(true))
        if (item->lacks_login())
            refused += {item, item->credentials()};
    credentials_ = credentials;
    for (const auto &[item, before] : refused) {
        const auto is_new = [](const TCredential &now, const TCredential &known) {
            return have_auth(now) && (now.credential_type != known.credential_type ||
                                      !same_for(now, known, now.credential_type));
        };
        // A site may count how often it has refused one.
        if (item && !std::ranges::equal(item->credentials(), before, std::not_fn(is_new)))
            item->try_again();
    }
}

Tvideo_downloader *TDownloadRepo::add(Tvideo_downloader *item)
{
    item->setParent(this);
    items_ += item;
    by_id_.insert(item->download_id(), item);
    connect(item, &Tvideo_downloader::OnYdlOperation, this, [this, item](eydl_state state) {
        if (in_info(state) && in_stable_state(state))
            emit OnMediaMetaInformation();
        if (state == yst_done && item->is_playlist())
            TFile::WriteBytes(owner_note(surroundings_.storage, item->final_path()),
                              item->download_id().toLatin1());
    });
    connect(item, &Tvideo_downloader::identified, this, [this, item] { drop_duplicate(*item); });
    connect(item, &Tvideo_downloader::removed, this, [this, item] {
        items_.removeOne(item);
        by_id_.remove(item->download_id());
        emit OnMediaMetaInformation();
    });
    connect(item, &Tvideo_downloader::id_changed, this, [this, item](const QString &old_id) {
        by_id_.remove(old_id);
        by_id_.insert(item->download_id(), item);
    });
    return item;
}

TDownloadRepo::Added TDownloadRepo::create_downloader(const TFullRequest &request)
{
    const ItemRecordPtr record = surroundings_.storage.open(request, surroundings_.is_in_use);
    if (Tvideo_downloader *known = find_id(record->id)) {
        known->take_origin(request.origin);
        return {known, false};
    }
    return unreferenced_add(std::make_unique<Tvideo_downloader>(surroundings_, record, nullptr));
}

std::unique_ptr<Tvideo_downloader> TDownloadRepo::create_unreferenced_downloader(const QString &address)
{
    const ItemRecordPtr record = surroundings_.storage.open({.url = address}, surroundings_.is_in_use);
    return std::make_unique<Tvideo_downloader>(surroundings_, record, nullptr);
}

TDownloadRepo::Added TDownloadRepo::unreferenced_add(std::unique_ptr<Tvideo_downloader> item)
{
    if (Tvideo_downloader *known = find_id(item->download_id()))
        return {known, false};
    Tvideo_downloader *added = add(item.release());
    added->save();
    emit OnMediaMetaInformation();
    return {added, true};
}

Tvideo_downloader *TDownloadRepo::have_duplicate_id(const Tvideo_downloader &item) const
{
    const QString medium = medium_id(item.metainfo());
    const auto same = std::ranges::find_if(items_, [&](const Tvideo_downloader *other) {
        return other != &item && medium_id(other->metainfo()) == medium;
    });
    return item.owner() || medium.isEmpty() || same == items_.end() ? nullptr : *same;
}

// Radar, which finds much that it has found before, judges for itself.
void TDownloadRepo::drop_duplicate(Tvideo_downloader &item)
{
    Tvideo_downloader *known = have_duplicate_id(item);
    if (!known || item.request().origin == request_origin_radar)
        return;
    if (known->url() == item.url())
        known->take_origin(item.request().origin);
    item.log().AddLog(LK_INFO, u"Already added as %s"_s, known->download_id());
    item.delete_item(true, false);
    emit duplicate_found(known);
}

void TDownloadRepo::ask_browser(const QString &browser, const QUrl &page, const CookieRule &rule,
                                const std::function<void(const QByteArray &cookies)> &answer)
{
    TCookieExtractor *extractor = cookie_imports_.find_extractor(browser, page);
    if (!extractor)
        return answer({});
    extractor->start_fetch([this, rule, answer](TCookieExtractor &ended) {
        const bool is_success = ended.fetch_state() == ECookieFetchState::cookiefetch_success;
        answer(is_success ? cookies_.build_netscape_cookies({}, rule).value_or(QByteArray()) : QByteArray());
    });
}

QList<Tvideo_downloader *> TDownloadRepo::getlist(bool flat) const
{
    if (!flat)
        return items_;
    QList<Tvideo_downloader *> all;
    for (Tvideo_downloader *item : items_)
        all += QList{item} + item->list_children();
    return all;
}

QList<Tvideo_downloader *> TDownloadRepo::list_with_states(eydl_states states) const
{
    QList<Tvideo_downloader *> found = getlist(true);
    found.removeIf([states](const Tvideo_downloader *item) { return !states.contains(item->state()); });
    return found;
}

Tvideo_downloader *TDownloadRepo::find_id(const QString &download_id) const
{
    return by_id_.value(download_id);
}

bool TDownloadRepo::load_cache()
{
    const ItemStorage storage = surroundings_.storage;
    if (!QFileInfo(storage.working_folder).isDir())
        return false;
    surroundings_.is_loading = true;
    loading_watch_.start();
    const auto load_all = [this, storage](QList<StoredDownload> stored) {
        // Some may have been added already.
        stored.removeIf([this](const StoredDownload &one) { return surroundings_.is_in_use(one.id); });
        emit OnCachedBegin(int(stored.size()));
        loaded_count_ = 0;
        loader_.setFuture(QtConcurrent::mapped(stored, [storage](const StoredDownload &one) {
            return at_folder(storage, one.folder).load(one.id);
        }));
    };
    run_on_worker(
        this, [storage, former = former_folders_] { return find_stored(storage, former); }, load_all);
    clear_copies();
    return true;
}

// What was cut off lies on a disk that may have been away. One that doesn't answer is waited for only once.
void TDownloadRepo::clear_copies()
{
    if (!clearing_.isFinished())
        return;
    const auto clear = [folders = former_folders_ + QStringList{surroundings_.storage.working_folder}] {
        std::ranges::for_each(folders, clear_cut_copies);
    };
    clearing_ = QtConcurrent::run(&surroundings_.target_worker, clear);
}

// What was wanted of delivered files has waited until all downloads were in the list.
void TDownloadRepo::go_on_with_files()
{
    loading_watch_.stop();
    surroundings_.is_loading = false;
    if (is_active_)
        for_each_in_slices(this, getlist(true), [](Tvideo_downloader &item) { item.look_for_file(); });
}

// In their order, as far as they are ready.
void TDownloadRepo::take_loaded()
{
    if (loaded_count_ < 0 || std::exchange(is_taking_, true))
        return;
    run_in_slices(this, [this] {
        const auto future = loader_.future();
        const int count = int(future.progressMaximum());
        if (loaded_count_ < count && future.isResultReadyAt(loaded_count_)) {
            loading_watch_.start();
            list_loaded(future.resultAt(loaded_count_++), count);
            return true;
        }
        is_taking_ = false;
        if (loaded_count_ == count && future.isFinished()) {
            go_on_with_files();
            emit OnCachedEnd(int(items_.size()));
            emit OnMediaMetaInformation();
            loaded_count_ = -1;
            loader_.setFuture({}); // frees the results
        }
        return false;
    });
}

// One that can't be shown must not keep the others away, at this start and each later one.
void TDownloadRepo::list_loaded(const ItemRecordPtr &record, int count)
try {
    if (!record || find_id(record->id))
        return;
    Tvideo_downloader *item = add(new Tvideo_downloader(surroundings_, record, nullptr));
    emit OnCachedMedia(loaded_count_, count, item);
    if (is_active_)
        item->resume();
} catch (const std::exception &error) {
    log_exception(error, u"The stored download \"%1\" can't be listed."_s.arg(record->id));
}

int TDownloadRepo::cleanup_download_list(bool all)
{
    QList<Tvideo_downloader *> to_remove = items_;
    to_remove.removeIf([all](const Tvideo_downloader *item) { return !all && !item->is_over(); });
    for_each_in_slices(this, to_remove, [](Tvideo_downloader &item) { item.delete_item(true, false); });
    return int(to_remove.size());
}

void TDownloadRepo::StopAllDownload()
{
    is_active_ = false;
    surroundings_.ask_target = {}; // the next start asks
    surroundings_.info_queue.set_blocked(true);
    surroundings_.download_queue.set_blocked(true);
    for (Tvideo_downloader *item : getlist(true))
        item->close();
}

bool TDownloadRepo::busy() const
{
    return std::ranges::any_of(getlist(true), in_temporary_state, &Tvideo_downloader::state);
}

bool TDownloadRepo::is_saving_recording() const
{
    return std::ranges::any_of(getlist(true), [](const Tvideo_downloader *item) {
        return in_temporary_state(item->state()) && item->has_recording();
    });
}

int TDownloadRepo::radar_pending_count() const
{
    return int(std::ranges::count_if(items_, [](const Tvideo_downloader *item) {
        return item->request().origin == request_origin_radar &&
               (item->state() == yst_ready || item->in_info_queue());
    }));
}

int TDownloadRepo::blacklist_urls(const QStringList &addresses, bool with_credentials)
{
    constexpr qsizetype entry_overhead = 64;
    int count = 0;
    for (const QString &address : addresses) {
        if (url_is_blacklisted(address, with_credentials))
            continue;
        const QString key = address_key(address);
        blacklist_.insert(key, new bool(with_credentials), key.size() + entry_overhead);
        ++count;
    }
    return count;
}

bool TDownloadRepo::url_is_blacklisted(const QString &address, bool with_credentials) const
{
    const bool *const known = blacklist_[address_key(address)];
    return known && (*known || !with_credentials);
}

void TDownloadRepo::list_mso(EMSOSortStyle sort_by,
                             const std::function<void(const QList<TMSO> &providers)> &done)
{
    const QString engine = surroundings_.engines.download_engine().fq_path();
    const auto run = new_runapp_from_args(QStringList{engine} + mso_list_arguments());
    run->set_stderr_to_stdout(false);
    connect(run.get(), &TRunApp::on_job_stopped, this, [keep = run, sort_by, done](TRunApp *ended) mutable {
        keep.reset(); // it stays until it has told everyone
        done(parse_mso_list(QString::fromUtf8(ended->stdout_rec()), sort_by));
    });
    run->run();
}

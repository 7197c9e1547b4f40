// What a download is, and what the user chooses of it.

#include "engine/item/video_downloader.h"

#include "core/files/file_operations.h"
#include "core/paths/environment.h"
#include "core/paths/new_names.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "core/tasks/slices.h"
#include "engine/item/side_files.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr auto save_interval = std::chrono::milliseconds(500);

} // namespace

Tvideo_downloader::Tvideo_downloader(ItemSurroundings &surroundings, const ItemRecordPtr &record,
                                     QObject *parent)
    : QObject(parent),
      surroundings_(surroundings),
      storage_(surroundings.storage),
      owned_record_(record),
      log_(program_log()),
      is_from_cache_(record->has_information())
{
    take_titles(std::exchange(record_.titles, {}));
}

Tvideo_downloader::~Tvideo_downloader()
{
    if (move_)
        *move_ = false;
}

QString Tvideo_downloader::title() const
{
    return record_.progress.final_name.isEmpty() ? metainfo().title : record_.progress.final_name;
}

QString Tvideo_downloader::format() const
{
    return record_.progress.user_format.isEmpty() ? metainfo().preset_format_id
                                                  : record_.progress.user_format;
}

QString Tvideo_downloader::final_path() const
{
    return record_.progress.final_fqpath;
}

QString Tvideo_downloader::target_folder() const
{
    return place().target_folder;
}

ItemPlace Tvideo_downloader::place() const
{
    return storage_.place(record_, playlist_title());
}

QString Tvideo_downloader::playlist_title() const
{
    return owner() ? owner()->title() : QString();
}

std::optional<Tydl_stream_spec> Tvideo_downloader::selected_stream(bool TStreamState::*has_it) const
{
    const auto &streams = record_.progress.streams;
    const auto chosen = std::ranges::find(streams, true, has_it);
    const Tydl_stream_spec *stream =
        chosen == streams.end() ? nullptr : stream_spec(metainfo(), chosen->stream_id);
    return stream ? std::optional(*stream) : std::nullopt;
}

QString Tvideo_downloader::thumbnail_path() const
{
    const QString &path = record_.progress.thumbnail_fqpath;
    return QFileInfo(path).isFile() && QFileInfo(path).size() > 0 ? path : QString();
}

TProgressBloc Tvideo_downloader::progress() const
{
    TProgressBloc progress = record_.progress;
    if (!is_playlist())
        return progress;
    const QList<Tvideo_downloader *> titles = list_wanted(true);
    bool is_at_work = false;
    progress.global_total = double(titles.size());
    progress.global_progress = 0;
    for (const Tvideo_downloader *title : titles) {
        is_at_work |= in_temporary_state(title->state());
        progress.global_progress +=
            title->state() == yst_done ? 1 : global_progress_percent(title->record_.progress) / 100;
    }
    const bool is_finished = !titles.isEmpty() && progress.global_progress >= progress.global_total;
    progress.ydl_progress.status = is_at_work ? u"downloading"_s : is_finished ? u"finished"_s : u"idle"_s;
    return progress;
}

bool Tvideo_downloader::busy() const
{
    return (in_temporary_state(state()) && state() != yst_finishing) || !subtitles_to_fetch_.isEmpty() ||
           is_fetching_picture_;
}

bool Tvideo_downloader::finished() const
{
    if (!titles_.isEmpty())
        return finished_count() == titles_.size();
    TProgressBloc progress = record_.progress;
    return have_final_file(progress);
}

bool Tvideo_downloader::needs_postprocess() const
{
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    return record_.progress.postprocess_required(
        !subtitle_list_available(record_.progress, false, now).isEmpty());
}

// It is to be downloaded as soon as that is possible.
bool Tvideo_downloader::wants_download() const
{
    const bool is_wanted_title =
        owner() && user_wanted() && (owner()->autostart() || owner()->state() == yst_downloading);
    return autostart_ || resumes_ || is_wanted_title;
}

QStringList Tvideo_downloader::rawlog_files() const
{
    const QDir folder(storage_.working_folder);
    QStringList files = folder.entryList({record_.id + ".*.rawlog"_L1}, QDir::Files);
    for (QString &file : files)
        file = folder.filePath(file);
    return files;
}

void Tvideo_downloader::save()
{
    is_save_due_ = false;
    if (parent() && !is_removed_ && !storage_.save(record_))
        log_.AddLog(LK_ERROR, u"Can't save the state of \"%s\"."_s, title());
}

void Tvideo_downloader::save_soon()
{
    if (std::exchange(is_save_due_, true))
        return;
    QTimer::singleShot(save_interval, this, [this] {
        if (is_save_due_)
            save();
    });
}

void Tvideo_downloader::set_autostart(bool value)
{
    if (value == autostart_)
        return;
    autostart_ = value;
    if (!value)
        stop_async();
    else if (is_playlist() && in_stable_state(state()))
        autostart_ = start_titles();
    else
        autostart_ = happen(ItemEvent::autostart_wanted, facts());
    emit OnYdlAutostartChange(value);
}

void Tvideo_downloader::set_user_wanted(bool value)
{
    if (value == user_wanted())
        return;
    record_.progress.user_wanted = value;
    save();
    bool is_started = true;
    if (value)
        is_started = happen(ItemEvent::title_wanted, facts());
    else if (in_temporary_state(state()))
        stop_async();
    emit OnYdlUserWantedChange(value && is_started);
}

void Tvideo_downloader::set_prefer_playlist(bool value)
{
    if (value == prefer_playlist_)
        return;
    if (in_stable_state(state()) || queued())
        prefer_playlist_ = value;
    else
        log_.AddLog(LK_WARNING, u"Change prefer_playlist to %d while in state %s has been ignored"_s,
                    value ? -1 : 0, ydl_state_name(state()));
}

// While a download runs, the choice is for the next one.
void Tvideo_downloader::prepare()
{
    if (record_.has_information() && in_stable_state(state()))
        storage_.prepare(record_, playlist_title());
    save();
}

bool Tvideo_downloader::select_download_ids(const QString &format_text, bool auto_start_download)
{
    if (!titles_.isEmpty()) {
        const bool is_new = std::exchange(record_.progress.user_format, format_text) != format_text;
        save();
        for_each_in_slices(this, titles_, [=](Tvideo_downloader &title) {
            title.select_download_ids(format_text, auto_start_download);
        });
        return is_new;
    }

    QStringList ids;
    for (const Tydl_stream_spec &stream : GetSelectedStreams(metainfo(), format_text))
        ids += stream.format_id;
    if (ids.isEmpty() || ids.size() > 2)
        return false;
    const QString chosen = ids.join(u'+');
    const bool is_changed = chosen != record_.progress.user_format;
    const auto choose = [this, chosen] {
        record_.progress.user_format = chosen;
        prepare();
    };
    if (is_changed && auto_start_download && in_temporary_state(state()))
        return stop_async(std::chrono::seconds(30), [item = QPointer(this), choose](eydl_stop_result) {
            if (!item)
                return;
            choose();
            item->start_download();
        });
    if (is_changed)
        choose();
    if (auto_start_download && !in_download_queue())
        start_download();
    return is_changed;
}

void Tvideo_downloader::set_target_container(etarget_container value)
{
    if (in_temporary_state(state()) || !record_.progress.conversion.set_target(value))
        return;
    is_converted_ = false;
    for_each_in_slices(this, titles_, [=](Tvideo_downloader &title) { title.set_target_container(value); });
    prepare();
    ItemFacts now = facts();
    now.has_final_file = finished();
    happen(ItemEvent::container_changed, now);
}

void Tvideo_downloader::set_audio_normalize(bool value)
{
    record_.progress.conversion.audio_loudness = value ? u"-af loudnorm=I=-16:TP=-1.5:LRA=11"_s : QString();
    save();
    for_each_in_slices(this, titles_, [=](Tvideo_downloader &title) { title.set_audio_normalize(value); });
}

void Tvideo_downloader::set_conversion(TConvertBloc value)
{
    value.target_container = target_container();
    value.audio_quality = std::clamp(value.audio_quality, -1.0F, 640.0F);
    record_.progress.conversion = value;
    save();
}

void Tvideo_downloader::set_subtitle_languages(const QString &value)
{
    if (value == subtitle_languages())
        return;
    record_.progress.subtitles_wanted = value;
    record_.progress.subtitles = wanted_subtitles(metainfo(), value, storage_.working_folder, record_.id);
    save();
    start_download_subs(value);
    for_each_in_slices(this, titles_, [=](Tvideo_downloader &title) { title.set_subtitle_languages(value); });
}

void Tvideo_downloader::set_final_name(const QString &value)
{
    TProgressBloc &progress = record_.progress;
    const bool is_name = std::ranges::any_of(value, [](QChar sign) { return sign != u' ' && sign != u'.'; });
    if (value == progress.final_name || !is_name)
        return;
    progress.final_name = value;
    const QString folder = TPath::ExtractDirectory(progress.final_fqpath);
    const QString extension = TPath::ExtractExtension(progress.final_fqpath, TPath::Dot::Last);
    if (!folder.isEmpty())
        progress.final_fqpath = TPath::media_file_path(folder, value, extension.mid(1));
    save();
    happen(ItemEvent::final_name_changed, facts());
}

void Tvideo_downloader::set_target_folder(const QString &value)
{
    const QString folder = TPath::IncludeTrailingPathDelimiter(TPath::ResolveEnvVarReferences(value, true));
    if (folder == record_.progress.final_folder)
        return;
    record_.progress.final_folder = folder;
    if (record_.has_information())
        record_.progress.final_fqpath = compute_final_path(record_.progress, place());
    save();
}

bool Tvideo_downloader::update_url(const QString &value)
{
    if (state() != yst_ready && !in_error_state(state()))
        return false;
    TFullRequest request = this->request();
    request.url = value;
    ItemRecord record = *storage_.open(request);
    if (record.id == record_.id)
        return true;
    if (parent())
        surroundings_.trash.add(storage_.working_folder, {record_.id});
    if (!record.has_information()) {
        const TProgressBloc &chosen = record_.progress;
        record.progress.final_folder = chosen.final_folder;
        record.progress.subtitles_wanted = chosen.subtitles_wanted;
        record.progress.conversion = chosen.conversion;
        record.progress.user_format = chosen.user_format;
    }
    for (Tvideo_downloader *title : std::exchange(titles_, {}))
        title->delete_item(parent() != nullptr, false);
    const eydl_state new_state = std::exchange(record.state, record_.state);
    const QString old_id = record_.id;
    record_ = std::move(record);
    take_titles(std::exchange(record_.titles, {}));
    emit id_changed(old_id);
    error_.clear();
    save();
    enter(new_state);
    return new_state != yst_info_none;
}

bool Tvideo_downloader::update_headers(const QString &value)
{
    if (in_temporary_state(state()) || !titles_.isEmpty())
        return false;
    TFullRequest request = this->request();
    request.headers = value;
    // By its id the playlist finds the title again.
    const QString id = owner() ? record_.id : request.build_url_hash();
    if (id != record_.id) {
        if (parent() && !storage_.rename_files(record_.id, id))
            return false;
        record_.progress.thumbnail_fqpath.replace(record_.id, id);
        const QString old_id = std::exchange(record_.id, id);
        emit id_changed(old_id);
    }
    record_.progress.request = request;
    prepare();
    if (in_error_state(state()))
        enter(yst_ready);
    return true;
}

bool Tvideo_downloader::update_credentials(const TCredential &value)
{
    if (state() != yst_ready && state() != yst_done && !in_error_state(state()))
        return false;
    record_.progress.request.credential = value;
    save();
    return true;
}

bool Tvideo_downloader::write_final_path(const QString &path)
{
    if (!QFileInfo(path).isFile())
        return false;
    record_.progress.final_fqpath = path;
    record_.progress.final_name = TPath::ExtractFileNameNoExtension(path, TPath::Dot::Last);
    save();
    happen(ItemEvent::final_file_named, facts());
    return true;
}

QString Tvideo_downloader::suggest_new_name(bool update)
{
    const QString path = TPath::SuggestNewFileName(final_path());
    const QString name = TPath::ExtractFileNameNoExtension(path, TPath::Dot::Last);
    if (update) {
        record_.progress.final_fqpath = path;
        record_.progress.final_name = name;
        save();
    }
    return name;
}

bool Tvideo_downloader::start_get_thumbnail(int index)
{
    if (is_fetching_picture_)
        return true;
    const auto &pictures = metainfo().thumbnails;
    const qsizetype chosen = index < 0 ? pictures.size() - 1 : index;
    const bool is_there = chosen >= 0 && chosen < pictures.size();
    const QString path = TPath::Combine(storage_.working_folder, record_.id + "_thumbnail.png"_L1);
    const auto take = [this, path](bool success) {
        is_fetching_picture_ = false;
        const QString result = success ? path : u"nothumb"_s;
        if (result != record_.progress.thumbnail_fqpath) {
            record_.progress.thumbnail_fqpath = result;
            save();
        }
        emit OnYdlThumbnailReceived(thumbnail_path());
    };
    is_fetching_picture_ = true;
    const QString address = is_there ? pictures[chosen].url : QString();
    fetch_picture(surroundings_.network, surroundings_.engines.conversion_engine().fq_path(),
                  {address, side_headers(request(), address), path}, this, take);
    return is_there;
}

int Tvideo_downloader::start_download_subs(const QString &languages)
{
    const qsizetype before = subtitles_to_fetch_.size();
    for (const TSubtitleFile &subtitle :
         wanted_subtitles(metainfo(), languages, storage_.working_folder, record_.id)) {
        const bool is_waiting =
            std::ranges::count(subtitles_to_fetch_, subtitle.sub_url, &TSubtitleFile::sub_url);
        if (!is_waiting && !QFileInfo(subtitle.fq_path).isFile())
            subtitles_to_fetch_ += subtitle;
    }
    const int count = int(subtitles_to_fetch_.size() - before);
    if (count > 0)
        emit OnYdlSubtitlesStart(count);
    if (before == 0 && count > 0)
        fetch_next_subtitle(0);
    return count;
}

// One after the other, as sites refuse many requests at once.
void Tvideo_downloader::fetch_next_subtitle(int fetched_count)
{
    if (subtitles_to_fetch_.isEmpty())
        return emit OnYdlSubtitlesDone(fetched_count);
    const TSubtitleFile subtitle = subtitles_to_fetch_.first();
    const auto take = [this, subtitle, fetched_count](bool success) {
        constexpr int failure = 2;
        TSubtitleFile fetched = subtitle;
        fetched.download_res = success ? 0 : failure;
        subtitles_to_fetch_.removeFirst();
        if (record_.progress.subtitle_find(fetched.sub_url)) // else the user has changed their mind
            record_.progress.subtitle_add(fetched);
        emit OnYdlSubtitleReceived(fetched);
        fetch_next_subtitle(fetched_count + 1);
    };
    fetch_subtitle(surroundings_.network, surroundings_.engines.conversion_engine().fq_path(),
                   {subtitle.sub_url, side_headers(request(), subtitle.sub_url), subtitle.fq_path}, this,
                   take);
}

void Tvideo_downloader::delete_item(bool delete_workfiles, bool delete_final)
{
    if (std::exchange(is_removed_, true))
        return;
    run_.reset();
    for (Tvideo_downloader *title : std::exchange(titles_, {}))
        title->delete_item(delete_workfiles, delete_final);
    if (delete_workfiles && parent())
        surroundings_.trash.add(storage_.working_folder, {record_.id});
    // Before the download is done, a file of that name is someone else's.
    if (delete_final && state() == yst_done && !TFile::Delete(final_path(), 0))
        log_.AddLog(LK_WARNING, u"Can't delete \"%s\"."_s, final_path());
    emit removed();
    if (owner())
        owner()->forget_title(this);
    deleteLater();
}

void Tvideo_downloader::glow(quint32 argb)
{
    emit Glow(argb);
    if (owner())
        owner()->glow(argb);
}

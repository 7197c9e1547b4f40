// How a download is carried out, step by step.

#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/locale/translation.h"
#include "core/paths/file_system.h"
#include "core/paths/path_join.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/item/stream_pieces.h"
#include "engine/item/video_downloader.h"
#include "engine/model/item_files.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto retry_delay = 3s;

QString error_lines(const QList<TrawLogEntry> &raw_log)
{
    QStringList lines;
    for (const TrawLogEntry &entry : raw_log)
        if (entry.level > log_level_warning)
            lines += entry.txt;
    return lines.isEmpty() ? translate(u"Generic error"_s) : lines.join(u'\n');
}

} // namespace

ItemFacts Tvideo_downloader::facts()
{
    const bool has_information = record_.has_information();
    const Tvideo_downloader *mover = surroundings_.movers.value(final_path());
    const bool has_workfile = !finished_workfile().isEmpty();
    const bool is_target_awaited = mover && mover != this && mover->state() == yst_finishing;
    return {
        .has_information = has_information,
        .is_fresh = has_information && !metainfo().maybe_obsolete(QDateTime::currentSecsSinceEpoch()),
        .is_live = record_.progress.live_stream,
        .has_final_file = has_information && have_final_file(record_.progress),
        .has_workfile = has_workfile,
        .is_target_taken = is_target_awaited || TPath::PathExists(final_path()),
        .needs_conversion = is_converted_ || needs_postprocess(),
        .is_converted = is_converted_ && has_workfile,
        .wants_download = wants_download(),
    };
}

bool Tvideo_downloader::happen(ItemEvent event, const ItemFacts &facts)
{
    const ItemStep step = next_step(state(), event, facts);
    if (step.reason)
        stop_reason_ = *step.reason;
    enter(step.state);
    if (!is_removed_)
        carry_out(step.action);
    return step.accepted && !in_error_state(state());
}

void Tvideo_downloader::enter(eydl_state state, bool tell_anyway)
{
    if (state == record_.state && !tell_anyway)
        return;
    record_.state = state;
    if (state == yst_done)
        autostart_ = false;
    const bool has_just_begun = in_download_queue() || in_postprocess_queue();
    if (!has_just_begun)
        emit OnYdlProgress();
    emit OnYdlOperation(state);
    if (has_just_begun && !is_removed_)
        emit OnYdlProgress();
    if (owner() && state == yst_download_queue)
        owner()->happen(ItemEvent::title_started, {});
    else if (owner() && in_stable_state(state))
        owner()->look_at_titles();
}

void Tvideo_downloader::carry_out(ItemAction action)
{
    const bool needs_engine = action == ItemAction::fetch_information || action == ItemAction::download ||
                              action == ItemAction::convert;
    if (needs_engine && surroundings_.engines.is_searching() &&
        !surroundings_.engines.engines_available(true))
        return wait_for_engines(action);
    switch (action) {
    case ItemAction::none:
        return;
    case ItemAction::fetch_information:
        return fetch_information(prefer_playlist_ ? metainfo_playlist : metainfo_download);
    case ItemAction::ask_redownload:
        return ask_redownload();
    case ItemAction::download:
        return download();
    case ItemAction::convert:
        return convert();
    case ItemAction::finish:
        return finish();
    case ItemAction::ask_target:
        return ask_target();
    }
}

// For whoever is quicker than the start of the program.
void Tvideo_downloader::wait_for_engines(ItemAction action)
{
    is_stopping_ = false;
    surroundings_.engines.find_engines(false, [item = QPointer(this), action](bool) {
        if (!item || item->is_removed_)
            return;
        if (item->is_stopping_)
            item->end_phase(ydsr_user_stopped);
        else
            item->carry_out(action);
    });
}

// The state has changed, and who heard of it has had their say.
void Tvideo_downloader::go_on()
{
    save();
    if (is_removed_ || duplicate_of_)
        return;
    if (!is_playlist())
        happen(ItemEvent::everyone_told, facts());
    else if (autostart_ && state() == yst_info_avail)
        start_titles();
}

void Tvideo_downloader::fail(ItemEvent event, const QString &error)
{
    error_ = error;
    log_.AddLog(LK_ERROR, error);
    happen(event, {.failure = ydsr_generic_error});
}

bool Tvideo_downloader::start_download()
{
    if (is_playlist() && in_stable_state(state()))
        return start_titles();
    return happen(ItemEvent::download_wanted, facts()) || in_download_queue();
}

bool Tvideo_downloader::start_postprocess()
{
    if (in_stable_state(state()))
        is_converted_ = false; // it starts from the working file again
    return happen(ItemEvent::conversion_wanted, facts());
}

bool Tvideo_downloader::start_finish(bool overwrite_existing)
{
    ItemFacts now = facts();
    now.forced = overwrite_existing;
    return happen(ItemEvent::finish_wanted, now);
}

// Nothing where yt-dlp can't be started; the state tells why.
std::optional<PrivateRequest> Tvideo_downloader::make_request()
{
    const Engines &engines = surroundings_.engines;
    if (!engines.engines_available(false)) {
        fail(ItemEvent::engine_missing, u"engine error"_s);
        return std::nullopt;
    }
    if (!TPath::ForceDirectories(storage_.working_folder)) {
        fail(ItemEvent::folder_refused,
             u"working folder \"%1\" can't be created"_s.arg(storage_.working_folder));
        return std::nullopt;
    }
    const YdlRequest plain{.request = request(), .extra_params = record_.progress.extra_params};
    auto request = private_request(plain, browser_cookies_.value_or(QByteArray()), storage_.decrypt,
                                   engines.abilities());
    if (!request)
        fail(ItemEvent::folder_refused, u"There is no place for a private file."_s);
    return request;
}

void Tvideo_downloader::start_run(TRunQueue &queue, EngineRun::Job job)
{
    error_.clear();
    document_.clear();
    is_stopping_ = false;
    told_percent_ = 0;
    job.folder = storage_.working_folder;
    run_ = std::make_unique<EngineRun>(queue, job);
    connect(run_.get(), &EngineRun::started, this, [this] {
        raw_log_.clear();
        happen(ItemEvent::run_started, {});
    });
    connect(run_.get(), &EngineRun::reported, this, &Tvideo_downloader::notify_progress);
    connect(run_.get(), &EngineRun::ended, this, &Tvideo_downloader::end_run);
    save();
}

void Tvideo_downloader::end_run(EngineRunEnd end)
{
    raw_log_ = run_->raw_log();
    if (in_download_queue() && end == EngineRunEnd::succeeded)
        remove_pieces(storage_.working_folder, record_.id);
    else if (in_download_queue() && !record_.progress.live_stream)
        forget_joined_pieces(storage_.working_folder, record_.id);
    if (end == EngineRunEnd::failed && document_.isEmpty() && try_again())
        return;
    const EngineRun::Job job = run_->job();
    run_.release()->deleteLater(); // it is telling us this

    const bool was_stopped = end == EngineRunEnd::stopped || end == EngineRunEnd::killed;
    if (end == EngineRunEnd::left_queue) {
        happen(ItemEvent::left_queue, facts());
        return save();
    }
    if (in_info_queue() && !was_stopped && (!document_.isEmpty() || fetched_ == metainfo_autosub_infos))
        return read_document();

    // A recording goes on until someone or something ends it.
    const bool is_recording = in_download_queue() && record_.progress.live_stream;
    const bool is_success = end == EngineRunEnd::succeeded && !in_info_queue();
    eydl_download_stop_reason failure = ydsr_ended_without_error;
    if (is_recording && end != EngineRunEnd::killed && end != EngineRunEnd::fell_silent)
        keep_recording();
    else if (was_stopped)
        failure = ydsr_user_stopped;
    else if (end == EngineRunEnd::fell_silent)
        failure = ydsr_zombie_error;
    else if (!is_success || job.source == source_ffmpeg)
        failure = diagnose(job, is_success);
    end_phase(failure);
}

void Tvideo_downloader::end_phase(eydl_download_stop_reason failure)
{
    if (failure == ydsr_auth_error && in_info_queue() && ask_browser())
        return;
    const bool is_success = failure == ydsr_ended_without_error;
    if (is_success && !resumes_) // new addresses may work no better than the old
        retry_count_ = 0;
    if (failure == ydsr_user_stopped)
        error_ = translate(u"Operation stopped per user request"_s);
    else if (failure == ydsr_zombie_error)
        error_ = translate(u"Operation stopped due to unresponsive engine"_s);
    else if (!is_success)
        error_ = error_lines(raw_log_);
    if (failure == ydsr_retry_after_fix)
        record_.progress.extra_params += antibot_parameter;
    if (!in_info_queue())
        record_.progress.SetCompleted(is_success, QDateTime::currentDateTime());
    if (is_success && state() == yst_postprocessing)
        is_converted_ = true;
    if (is_success && state() == yst_downloading)
        take_extension();

    ItemFacts now = facts();
    now.failure = failure;
    happen(is_success ? ItemEvent::run_succeeded : ItemEvent::run_failed, now);
    go_on();
}

// Why a run ended, and for an unknown reason the whole story in a file.
eydl_download_stop_reason Tvideo_downloader::diagnose(const EngineRun::Job &job, bool is_success)
{
    eydl_download_stop_reason reason =
        diagnose_error(raw_log_, job.source, record_.progress.live_stream, record_.progress.extra_params);
    if (reason == ydsr_ended_without_error && !is_success)
        reason = ydsr_generic_error;
    if (reason == ydsr_ended_without_error)
        return reason;

    TLogEvent event(LK_ERROR, u"%s: %s"_s, ydl_state_name(state()), error_lines(raw_log_));
    if (reason == ydsr_generic_error && !raw_log_.isEmpty()) {
        const QString name = u"%1.%2.rawlog"_s.arg(record_.id).arg(raw_log_.first().timestamp);
        event.file_uri = TPath::Combine(storage_.working_folder, name);
        TFile::WriteBytes(event.file_uri, rawlog_file(job.command, raw_log_), 0600);
    }
    log_.AddLog(event);
    return reason;
}

bool Tvideo_downloader::try_again()
{
    const bool is_recording = in_download_queue() && record_.progress.live_stream;
    if (run_->job().source != source_ydl || is_recording) // which would begin anew, over what it has
        return false;
    const bool is_obsolete =
        record_.has_information() && metainfo().maybe_obsolete(QDateTime::currentSecsSinceEpoch());
    const Retry retry = choose_retry(raw_log_, run_->run_count(), is_obsolete, retry_count_);
    if (retry.action == RetryAction::give_up)
        return false;
    if (retry.delete_workfiles) {
        log_.AddLog(LK_WARNING, u"RETRY: Deleting temporary files downloaded that might be invalid now"_s);
        for (const QString &file : list_temp_file(record_.progress, true))
            TFile::Delete(file, 0);
    }
    if (retry.action == RetryAction::run_again) {
        log_.AddLog(LK_WARNING, u"RETRY: try #%d after failure."_s, run_->run_count() + 1);
        run_->run_again(retry_delay);
        return true;
    }
    log_.AddLog(LK_WARNING, u"RETRY: Refreshing meta information as current one seems obsolete"_s);
    ++retry_count_;
    resumes_ = in_download_queue();
    run_.release()->deleteLater();
    happen(ItemEvent::information_expired, {});
    return true;
}

bool Tvideo_downloader::stop_async(std::chrono::milliseconds kill_timeout,
                                   const std::function<void(eydl_stop_result)> &done)
{
    const auto tell = [done](eydl_stop_result result) {
        if (done)
            done(result);
    };
    if (is_playlist() && in_download_queue())
        return stop_titles(kill_timeout, tell);
    if (is_stopping_ || !in_temporary_state(state()) || state() == yst_finishing) {
        tell(ysr_already_stopping);
        return false;
    }
    is_stopping_ = true;
    resumes_ = false;
    if (run_)
        run_->stop(kill_timeout, tell);
    else
        tell(ysr_stop_cooperative); // its document is being read
    return true;
}

bool Tvideo_downloader::reset_error_state(bool restart, bool remove_subs)
{
    const ItemStep step = next_step(state(), ItemEvent::error_forgotten, facts());
    if (!step.accepted)
        return false;
    ++retry_count_;
    autostart_ = false;
    browser_cookies_.reset();
    error_.clear();
    if (remove_subs && record_.progress.clear_subtitle_selection())
        save();
    enter(step.state);
    if (!restart || is_removed_)
        return true;
    switch (step.action) {
    case ItemAction::fetch_information:
        return start_get_infos(true);
    case ItemAction::convert:
        return start_postprocess();
    default:
        return start_download();
    }
}

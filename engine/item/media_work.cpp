#include "engine/item/media_work.h"

#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "engine/commands/ffmpeg_command.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/item/stream_pieces.h"
#include "engine/item/stream_relay.h"
#include "engine/item/work_state.h"
#include "engine/model/ffmpeg_progress.h"
#include "engine/model/item_files.h"
#include "engine/model/secret_address.h"

#include <QFileInfo>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_download_silence = 30min;       // merging says nothing for a long time
constexpr std::chrono::milliseconds longest_stop = 2s; // yt-dlp would wait for every piece on its way
constexpr auto time_to_close_recording = 10s;

} // namespace

MediaWork::MediaWork(ItemContext &context, ItemRunner &runner)
    : context_(context), runner_(runner), progress_(context.record.progress)
{
}

MediaWork::~MediaWork() = default;

void MediaWork::download()
{
    context_.prepare();
    if (!give_up_other_streams(progress_))
        return queue_download();
    // Their pieces may be thousands; the few other files go when the run begins.
    context_.save();
    run_on_worker(
        this,
        [folder = context_.storage.working_folder, id = context_.record.id] {
            remove_pieces(folder, id);
            return true;
        },
        runner_.unless_stopped([this](bool) { queue_download(); }), &context_.surroundings.document_worker);
}

void MediaWork::queue_download()
{
    const bool has_ffmpeg = context_.surroundings.engines.conversion_engine().available();
    const LiveCheck live = has_ffmpeg ? check_live(context_.record.information, progress_) : LiveCheck();
    if (live.direct_ffmpeg) {
        const auto launch = [this] {
            return launch_ffmpeg(live_sources(context_.record.information, progress_), {});
        };
        run_download({.launch = launch, .source = source_ffmpeg},
                     std::bind_front(&MediaWork::end_direct_recording, this));
    } else if (live.by_ffmpeg) {
        query_sources(false);
    } else {
        run_download({.launch = std::bind_front(&MediaWork::launch_downloader, this, Handover::forbidden)},
                     std::bind_front(&MediaWork::end_without_handover, this));
    }
}

void MediaWork::end_without_handover(EngineRunEnd end)
{
    if (end != EngineRunEnd::failed || !has_said(tells_of_handover))
        return end_download(end);
    context_.log().AddLog(LK_INFO, u"yt-dlp can't fetch this stream by itself."_s);
    query_sources(true);
}

// The page's document lacks the cookies that the site itself has set, and its addresses may have run out.
void MediaWork::end_direct_recording(EngineRunEnd end)
{
    if (end != EngineRunEnd::failed || !relay_ || !relay_->stream().was_refused() ||
        QFileInfo::exists(progress_.workfile_path))
        return end_download(end);
    context_.log().AddLog(LK_WARNING, u"RETRY: The stream is refused, so its page is asked again."_s);
    query_sources(true);
}

void MediaWork::query_sources(bool keeps_turn)
{
    run_download({.launch = std::bind_front(&MediaWork::launch_source_query, this), .keeps_turn = keeps_turn},
                 std::bind_front(&MediaWork::end_source_query, this));
}

void MediaWork::run_download(EngineRun::Job job, const std::function<void(EngineRunEnd)> &ended)
{
    forget_run();
    job.tag = u"download"_s;
    job.phase = yst_downloading;
    job.delay = job.keeps_turn ? 0s : ItemRunner::start_delay;
    job.silence = longest_download_silence;
    if (!progress_.live_stream)
        job.longest_stop = longest_stop;
    job.take_line = std::bind_front(&MediaWork::take_download_line, this);
    runner_.start({.queue = &context_.surroundings.download_queue,
                   .job = job,
                   // A recording would begin anew, over what it has, and the relay has waited already.
                   .may_try_again =
                       [this] { return !progress_.live_stream && !relay_ && !has_said(tells_of_handover); },
                   .ended = ended});
}

void MediaWork::begin_download()
{
    context_.prepare(); // the user may have chosen while it waited
    progress_.start_run(QDateTime::currentDateTime());
    note_download_begun(progress_);
    context_.prepare(); // without what is gone now
    context_.save();
}

EngineRun::Launch MediaWork::launch_source_query()
{
    context_.prepare();
    const std::optional<PrivateRequest> request = runner_.make_request();
    if (!request)
        return {};
    cookies_ = PrivateFile::make(TFile::ReadRawByteStringFile(request->ydl.request.credential.cookies_file)
                                     .value_or("# Netscape HTTP Cookie File\n"));
    if (!cookies_)
        return {};
    return {.command =
                QStringList{context_.surroundings.engines.download_engine().fq_path()} +
                source_arguments(request->ydl, cookies_->path(), context_.record.information, progress_),
            .private_files = request->files};
}

void MediaWork::end_source_query(EngineRunEnd end)
{
    const QList<StreamSource> sources = read_sources(std::exchange(sources_, {}));
    const QByteArray cookies = cookies_ ? std::exchange(cookies_, {})->content() : QByteArray();
    if (const StepResult result = runner_.judge(end); result.event != ItemEvent::run_succeeded)
        return finish(result);
    EngineRun::Job job{.keeps_turn = true};
    if (!sources.isEmpty()) {
        job.launch = std::bind_front(&MediaWork::launch_ffmpeg, this, sources, cookies);
        job.source = source_ffmpeg;
    } else if (progress_.request.origin != request_origin_radar) {
        // No stream of the web: only yt-dlp knows how to fetch it.
        job.launch = std::bind_front(&MediaWork::launch_downloader, this, Handover::allowed);
    } else {
        const ItemError error{translatable(
            u"This stream can't be fetched without showing the browser's secrets to other programs."_s)};
        context_.log().AddLog(LK_ERROR, error.english());
        return finish({ItemEvent::run_failed, ydsr_unsupported, error});
    }
    run_download(job, std::bind_front(&MediaWork::end_download, this));
}

EngineRun::Launch MediaWork::launch_ffmpeg(const QList<StreamSource> &sources, const QByteArray &cookies)
{
    const bool is_live = progress_.live_stream;
    discard_work_files(progress_); // ffmpeg can't go on with anything
    begin_download();
    relay_ = std::make_unique<StreamRelay>(is_live ? RelayedStream::Kind::live : StreamRelay::Kind::whole,
                                           sources, cookies, context_.log());
    if (!relay_->listen()) {
        context_.log().AddLog(LK_ERROR, u"There is no local port for ffmpeg."_s);
        return {};
    }
    connect(&runner_, &ItemRunner::stopping, relay_.get(), &StreamRelay::stop_waiting);
    connect(relay_.get(), &StreamRelay::lost, this, &MediaWork::take_lost_stream);
    return {.command = QStringList{context_.surroundings.engines.conversion_engine().fq_path()} +
                       (is_live ? record_arguments : copy_arguments)(relay_->inputs(), progress_),
            .environment = relay_->environment()};
}

// ffmpeg would go on with the sound alone, or ask for ever.
void MediaWork::take_lost_stream()
{
    progress_.work_files.broke_off = progress_.live_stream;
    runner_.stop(time_to_close_recording, [](eydl_stop_result) {});
}

EngineRun::Launch MediaWork::launch_downloader(Handover handover)
{
    begin_download();
    if (!progress_.live_stream &&
        !forget_joined_pieces(context_.storage.working_folder, context_.record.id)) {
        context_.log().AddLog(LK_ERROR, u"Can't delete what the last run has joined."_s);
        return {};
    }
    const std::optional<PrivateRequest> request = runner_.make_request(handover);
    name_file_ = PrivateFile::make();
    ffmpeg_errors_ = PrivateFile::make();
    if (!request || !name_file_ || !ffmpeg_errors_)
        return {};

    const Engines &engines = context_.surroundings.engines;
    const YdlDownload options{.ffmpeg = engines.conversion_engine().fq_path(),
                              .limit_rate = context_.options.limit_rate,
                              .info_json = information_file(),
                              .name_file = name_file_->path()};
    const QStringList arguments = download_arguments(request->ydl, options, context_.record.information,
                                                     progress_, engines.abilities());
    // yt-dlp keeps to itself what ffmpeg says, which claims success where the end of a file finds no room.
    return {.command = QStringList{engines.download_engine().fq_path()} + arguments,
            .private_files = request->files,
            .environment = {{u"FFREPORT"_s, u"level=16:file="_s + ffmpeg_errors_->path()}}};
}

bool MediaWork::has_said(bool (*is_meant)(QStringView message)) const
{
    return std::ranges::any_of(runner_.raw_log(), is_meant, &TrawLogEntry::txt);
}

// The page's document while it is of use, so that the site isn't asked again.
QString MediaWork::information_file() const
{
    const ItemRecord &record = context_.record;
    // A secret address has an enciphered document, which yt-dlp can't read.
    if (record.information.maybe_obsolete(QDateTime::currentSecsSinceEpoch()) ||
        has_secret_address(progress_.request))
        return {};
    const QString path = context_.storage.info_path(record.id);
    // For a medium on a playlist's own page, the playlist has it.
    if (!QFileInfo(path).isFile() && record.entry && progress_.request.playlist_index > 0)
        context_.storage.save_document(record, record.entry->document);
    return QFileInfo(path).isFile() ? path : QString();
}

QStringList MediaWork::take_download_line(const QByteArray &line)
{
    if (cookies_ && line.startsWith('{')) { // with secrets, so nothing for the raw log
        sources_ = line;
        return {};
    }
    QStringList others;
    for (const QString &part : split_reports(QString::fromUtf8(line).trimmed())) {
        TYdlProgressParser report = progress_.ydl_progress;
        if (report.parse(part)) {
            progress_.ydl_progress = report;
            progress_.compute_global_progress();
            if (report.is_download && report.status == "finished"_L1)
                remove_pieces_of(QFileInfo(report.filename).completeBaseName());
        } else if (const auto status = parse_ffmpeg_progress(part, 0); status.is_progress()) {
            take_ffmpeg_progress(status);
        } else {
            if (relay_ && !progress_.live_stream) {
                learn_duration(part, context_.record.information.duration);
                has_gap_ |= tells_of_lost_piece(part);
            }
            others += part;
        }
    }
    return others;
}

void MediaWork::take_ffmpeg_progress(const Tffmpeg_conversion_progress &status)
{
    TYdlProgressParser &report = progress_.ydl_progress;
    report = {.is_valid = true, .is_download = true, .status = u"downloading"_s};
    report.downloaded_bytes = status.size_byte();
    report.elapsed = float(status.time_seconds().value_or(0));
    report.have_downloaded_bytes = report.have_elapsed = true;
    if (progress_.live_stream)
        return;
    report.stream_index = progress_.streams.size() == 1 ? 0 : TYdlProgressParser::all_streams;
    progress_.global_progress = report.elapsed;
    progress_.global_total = context_.record.information.duration;
}

// Of a stream that is whole: merging needs the room.
void MediaWork::remove_pieces_of(const QString &name)
{
    if (name.startsWith(context_.record.id))
        context_.surroundings.document_worker.start(
            [folder = context_.storage.working_folder, name] { remove_pieces(folder, name); });
}

void MediaWork::end_download(EngineRunEnd end)
{
    // Without yt-dlp the name was ours to choose.
    const QString file =
        name_file_ ? QFile::decodeName(name_file_->content()).trimmed() : progress_.workfile_path;
    const StepResult result = progress_.live_stream ? judge_recording(end, file)
                              : relay_              ? judge_copy(end)
                                                    : judge_download(end, file);
    forget_run();
    finish(result);
}

void MediaWork::forget_run()
{
    name_file_.reset();
    ffmpeg_errors_.reset();
    cookies_.reset();
    relay_.reset();
    has_gap_ = false;
}

StepResult MediaWork::judge_download(EngineRunEnd end, const QString &file)
{
    const ObjectLog &log = context_.log();
    if (ffmpeg_errors_ && tells_of_full_disk(QString::fromUtf8(ffmpeg_errors_->content()))) {
        // Where yt-dlp has noticed nothing, it has put the damaged file in place of the good ones.
        if (!file.isEmpty())
            discard_work_files(progress_);
        const ItemError error{translatable(u"There is no room left in the working folder \"%s\"."_s),
                              {context_.storage.working_folder}};
        log.AddLog(LK_ERROR, error.english());
        return {ItemEvent::run_failed, ydsr_disk_full, error};
    }

    StepResult result = runner_.judge(end);
    if (result.event == ItemEvent::run_succeeded) {
        remove_pieces_of(context_.record.id);
        return take_file(file);
    }
    forget_joined_pieces(context_.storage.working_folder, context_.record.id);
    // A stored document may be damaged in ways that only yt-dlp minds.
    if (result.reason == ydsr_generic_error && context_.is_from_cache) {
        log.AddLog(LK_WARNING, u"RETRY: Refreshing meta information as current one seems obsolete"_s);
        return {ItemEvent::information_expired};
    }
    return result;
}

StepResult MediaWork::judge_copy(EngineRunEnd end)
{
    StepResult result;
    if (const auto &failure = relay_->stream().failure()) { // ffmpeg knows only what the relay has answered
        const auto reason =
            failure->status ? reason_of_status(QString::number(failure->status)) : ydsr_net_error;
        result = {ItemEvent::run_failed, reason, {u"%s"_s, {failure->error}}};
    } else if (end == EngineRunEnd::succeeded && has_gap_) {
        result = {ItemEvent::run_failed,
                  ydsr_net_error,
                  {translatable(u"A piece of the stream can't be fetched."_s)}};
        context_.log().AddLog(LK_ERROR, result.error.english());
    } else {
        result = runner_.judge(end);
    }
    if (result.event == ItemEvent::run_succeeded)
        return take_file(copy_path(progress_));
    discard_work_files(progress_);
    return result;
}

StepResult MediaWork::take_file(const QString &file)
{
    if (note_download(progress_, file))
        return {};
    const ItemError error{translatable(u"Can't find the workfile \"%s\" in path"_s),
                          {progress_.workfile_path}};
    context_.log().AddLog(LK_ERROR, error.english());
    return {ItemEvent::run_failed, ydsr_generic_error, error};
}

// A recording goes on until someone or something ends it, and whatever it has by then is the download.
StepResult MediaWork::judge_recording(EngineRunEnd end, const QString &file)
{
    const bool was_closed = end == EngineRunEnd::succeeded || end == EngineRunEnd::stopped;
    const bool has_run_out_of_room =
        has_said(tells_of_full_disk) ||
        (ffmpeg_errors_ && tells_of_full_disk(QString::fromUtf8(ffmpeg_errors_->content())));
    if (was_closed && !has_run_out_of_room && note_download(progress_, file))
        return {};

    StepResult result = runner_.judge(end);
    if (note_cut_recording(progress_)) {
        context_.log().AddLog(LK_WARNING, u"The recording was cut off. What it has is kept."_s);
        return {};
    }
    if (has_run_out_of_room)
        return {ItemEvent::run_failed, ydsr_disk_full, result.error};
    // ffmpeg knows only what the relay has answered.
    if (relay_ && relay_->stream().failure() && relay_->stream().failure()->status == 0)
        return {ItemEvent::run_failed, ydsr_net_error, {u"%s"_s, {relay_->stream().failure()->error}}};
    if (progress_.work_files.broke_off)
        return {ItemEvent::run_failed, ydsr_live_offline};
    return result;
}

void MediaWork::finish(const StepResult &result)
{
    progress_.SetCompleted(result.event == ItemEvent::run_succeeded, QDateTime::currentDateTime());
    context_.save();
    emit ended(result);
}

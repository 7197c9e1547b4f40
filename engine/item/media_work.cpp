#include "engine/item/media_work.h"

#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "engine/item/relayed_fetch.h"
#include "engine/item/source_query.h"
#include "engine/item/stream_pieces.h"
#include "engine/item/work_state.h"
#include "engine/item/ydl_fetch.h"
#include "engine/model/ffmpeg_progress.h"

#include <QFileInfo>

#include <functional>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_silence = 30min;                // merging says nothing for a long time
constexpr std::chrono::milliseconds longest_stop = 2s; // yt-dlp would wait for every piece on its way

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
        return choose_way();
    // Their pieces may be thousands; the few other files go when the run begins.
    context_.save();
    run_on_worker(
        this,
        [folder = context_.storage.working_folder, id = context_.record.id] {
            remove_pieces(folder, id);
            return true;
        },
        runner_.unless_stopped([this](bool) { choose_way(); }), &context_.surroundings.document_worker);
}

void MediaWork::choose_way()
{
    const bool has_ffmpeg = context_.surroundings.engines.conversion_engine().available();
    const LiveCheck live = has_ffmpeg ? check_live(context_.record.information, progress_) : LiveCheck();
    if (live.direct_ffmpeg)
        fetch(std::make_unique<StreamRecording>(context_, runner_, StreamRecording::Origin::document,
                                                live_sources(context_.record.information, progress_)),
              Turn::awaited);
    else if (live.by_ffmpeg)
        query_sources(Turn::awaited);
    else if (progress_.live_stream)
        fetch(std::make_unique<PageRecording>(context_, runner_, Handover::forbidden), Turn::awaited);
    else
        fetch(std::make_unique<PageDownload>(context_, runner_, Handover::forbidden), Turn::awaited);
}

void MediaWork::fetch(std::unique_ptr<MediaFetch> way, Turn turn)
{
    way_ = std::move(way);
    run(
        {.launch = [this] { return way_->launch(); },
         .source = way_->program(),
         .take_line = std::bind_front(&MediaWork::take_line, this)},
        turn, [this] { return way_->may_try_again(); }, std::bind_front(&MediaWork::take_end, this));
}

void MediaWork::take_end(EngineRunEnd end)
{
    const std::unique_ptr<MediaFetch> way = std::move(way_);
    if (way->lacks_sources(end)) {
        context_.log().AddLog(LK_INFO, u"yt-dlp is asked for the addresses of the stream."_s);
        return query_sources(Turn::kept);
    }
    const StepResult result = way->judge(end);
    if (result.event == ItemEvent::run_succeeded)
        remove_pieces_of(context_.record.id);
    finish(result);
}

void MediaWork::query_sources(Turn turn)
{
    const auto query = std::make_shared<SourceQuery>(context_, runner_);
    run(
        {.launch = [query] { return query->launch(); },
         .take_line = [query](const QByteArray &line) { return query->take_line(line); }},
        turn, [this] { return !progress_.live_stream; },
        [this, query](EngineRunEnd end) { take_sources(end, *query); });
}

void MediaWork::take_sources(EngineRunEnd end, const SourceQuery &query)
{
    if (const StepResult result = runner_.judge(end); result.event != ItemEvent::run_succeeded)
        return finish(result);
    const bool is_live = progress_.live_stream;
    const QList<StreamSource> sources = query.sources();
    if (!sources.isEmpty() && is_live)
        return fetch(std::make_unique<StreamRecording>(context_, runner_, StreamRecording::Origin::query,
                                                       sources, query.cookies()),
                     Turn::kept);
    if (!sources.isEmpty())
        return fetch(std::make_unique<StreamCopy>(context_, runner_, sources, query.cookies()), Turn::kept);

    // No stream of the web: only yt-dlp knows how to fetch it.
    if (progress_.request.origin == request_origin_radar) {
        const ItemError error{translatable(
            u"This stream can't be fetched without showing the browser's secrets to other programs."_s)};
        context_.log().AddLog(LK_ERROR, error.english());
        return finish({ItemEvent::run_failed, ydsr_unsupported, error});
    }
    if (is_live)
        fetch(std::make_unique<PageRecording>(context_, runner_, Handover::allowed), Turn::kept);
    else
        fetch(std::make_unique<PageDownload>(context_, runner_, Handover::allowed), Turn::kept);
}

void MediaWork::run(EngineRun::Job job, Turn turn, const std::function<bool()> &may_try_again,
                    const std::function<void(EngineRunEnd)> &ended)
{
    job.tag = u"download"_s;
    job.phase = yst_downloading;
    job.keeps_turn = turn == Turn::kept;
    job.delay = job.keeps_turn ? 0s : ItemRunner::start_delay;
    job.silence = longest_silence;
    if (!progress_.live_stream)
        job.longest_stop = longest_stop;
    runner_.start({.queue = &context_.surroundings.download_queue,
                   .job = job,
                   .may_try_again = may_try_again,
                   .ended = ended});
}

QStringList MediaWork::take_line(const QByteArray &line)
{
    QStringList messages;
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
            way_->take_message(part);
            messages += part;
        }
    }
    return messages;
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

void MediaWork::finish(const StepResult &result)
{
    progress_.SetCompleted(result.event == ItemEvent::run_succeeded, QDateTime::currentDateTime());
    context_.save();
    emit ended(result);
}

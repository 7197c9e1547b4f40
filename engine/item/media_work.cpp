/*
 * Brings the media of one download into the working folder and reports the outcome with ended(). A
 * way of fetching is chosen from what is known of the streams and run through the ItemRunner,
 * whose output lines become the progress. When the run ends, it is either tried again, perhaps in
 * another way, or its file is probed, judged and noted in the record. The jobs follow one another
 * through callbacks and share progress_, while the delay and the kept turn are set beforehand and
 * used up by the next order().
 */
#include "engine/item/media_work.h"

#include "core/files/file_operations.h"
#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "engine/item/item_choices.h"
#include "engine/item/media_check.h"
#include "engine/item/media_look.h"
#include "engine/item/relayed_fetch.h"
#include "engine/item/source_query.h"
#include "engine/item/stream_pieces.h"
#include "engine/item/work_state.h"
#include "engine/item/ydl_fetch.h"
#include "engine/model/ffmpeg_progress.h"
#include "engine/model/item_files.h"

#include <QFileInfo>

#include <functional>
#include <numeric>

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
    // The idle runs are counted against this size, so each download starts its comparison from
    // zero.
    largest_size_ = 0;
    // Such a title has no page of its own, which yt-dlp would ask for new addresses by itself.
    if (context_.record.is_on_page_of_list() && context_.record.has_old_page())
        return emit ended({ItemEvent::information_expired});
    keeps_turn_ = false;
    begin(ItemRunner::start_delay);
}

void MediaWork::begin(std::chrono::seconds delay)
{
    delay_ = delay;
    context_.prepare();
    // What lies in the folder can be continued only if it belongs to the streams that are chosen
    // now.
    if (progress_.work_files.is_of(progress_.stream_ids()))
        return choose_way();
    // The pieces of others may be thousands; the few other files go when the run begins.
    progress_.work_files.forget();
    // Saved before the removal, so that a program that ends in between doesn't come back counting
    // on pieces that are gone.
    context_.save();
    // The way is chosen only after the removal, which goes by folder and id and could otherwise
    // take the first pieces of the new run.
    run_on_worker(
        this,
        [folder = context_.storage.working_folder, id = context_.record.id] {
            remove_pieces(folder, id);
            return true;
        },
        runner_.unless_stopped([this](bool) { choose_way(); }), &context_.surroundings.document_worker);
}

void MediaWork::give_up_part()
{
    context_.log().AddLog(LK_WARNING, u"What has come is damaged, or the site has something else now. "
                                      "The download begins anew."_s);
    progress_.work_files.forget();
}

// The tests go from the narrowest case to the widest: a live stream whose addresses ffmpeg can use
// at once, one whose addresses must be asked for first, any other live stream, and then the
// ordinary download. The last takes its addresses from the document until tried.page is set, and
// from the site after that.
void MediaWork::choose_way()
{
    const bool has_ffmpeg = context_.surroundings.engines.conversion_engine().available();
    const LiveCheck live =
        has_ffmpeg ? check_live(context_.record.information, progress_, context_.credential()) : LiveCheck();
    if (live.direct_ffmpeg)
        fetch(std::make_unique<StreamRecording>(context_, runner_, AddressSource::document,
                                                live_sources(context_.record.information, progress_)));
    else if (live.by_ffmpeg)
        query_sources();
    else if (progress_.live_stream)
        fetch(std::make_unique<PageRecording>(context_, runner_, Handover::forbidden));
    else
        fetch(std::make_unique<PageDownload>(context_, runner_, Handover::forbidden,
                                             progress_.tried.page ? AddressSource::site
                                                                  : AddressSource::document));
}

// The first wanted stream stands for all of them. Without a host of its own, the host of the
// page's address is used.
QString MediaWork::host() const
{
    const ItemRecord &record = context_.record;
    const QString told = wanted_streams(record.information, progress_).value(0).host;
    return told.isEmpty() ? QUrl(progress_.request.url).host() : told;
}

void MediaWork::fetch(std::unique_ptr<MediaFetch> way)
{
    way_ = std::move(way);
    // Runs when the job's turn has come, so a download that is still queued doesn't count as using
    // the site.
    const auto launch = [this] {
        if (progress_.live_stream) // nobody waits for a recording, which may never end
            runner_.leave_site();
        else
            runner_.use_site(host());
        return way_->launch();
    };
    ItemRunner::Order download = order({.launch = launch,
                                        .source = way_->program(),
                                        .take_line = std::bind_front(&MediaWork::take_line, this)});
    download.ended = std::bind_front(&MediaWork::take_end, this);
    runner_.start(download);
}

void MediaWork::take_end(EngineRunEnd end)
{
    // Taken out of the member, since a retry puts a new way there, while this one is still needed
    // below to judge the run.
    const std::unique_ptr<MediaFetch> way = std::move(way_);
    const Retry retry = end == EngineRunEnd::failed ? take_failure(way->failed_run()) : Retry();
    // Must follow take_failure(), which sets idle_runs: the argument is false only for a failed
    // run that brought nothing beyond the largest size so far.
    runner_.leave_site(end != EngineRunEnd::failed || progress_.tried.idle_runs == 0);
    if (retry.action != RetryAction::give_up)
        return try_again(retry);
    FetchEnd fetched = way->judge(end);
    if (fetched.file.isEmpty()) {
        // The reason that came with the decision to give up goes before the one that the way
        // found.
        fetched.result.reason = retry.reason.value_or(fetched.result.reason);
        return finish(fetched.result);
    }
    if (progress_.live_stream)
        take_recording(fetched.file);
    else
        take_download(fetched.file);
}

Retry MediaWork::take_failure(const FailedRun &run)
{
    const QList<TStreamState> &streams = progress_.streams;
    const qint64 size =
        std::transform_reduce(streams.begin(), streams.end(), qint64(0), std::plus(), kept_size);
    // Only growth beyond the best run so far counts as getting on. Failed runs that leave 10, 10,
    // 7 and 12 MB set idle_runs to 0, 1, 2 and 0, as the 7 MB don't lower the mark of 10.
    progress_.tried.idle_runs = size > largest_size_ ? 0 : progress_.tried.idle_runs + 1;
    largest_size_ = qMax(size, largest_size_);
    return runner_.take_failure(run, host());
}

void MediaWork::try_again(const Retry &retry)
{
    // Comes first, so that the next run, whichever way it goes, doesn't build on what is given up.
    if (retry.begins_anew)
        give_up_part();
    if (retry.action == RetryAction::ask_sources) {
        context_.log().AddLog(LK_INFO, u"yt-dlp is asked for the addresses of the stream."_s);
        if (progress_.live_stream) // those that the browser has received are refused by now
            context_.received_page.ask_site();
        // The query is ordered at once. Only the last path below passes through begin(), with its
        // delay and its check of the old pieces.
        return query_sources();
    }
    if (retry.action == RetryAction::take_twin) {
        context_.log().AddLog(LK_WARNING,
                              u"The site lacks this format, but has another of the same quality."_s);
        take_twin_of_missing_format(context_);
    }
    runner_.try_again(retry, host(), [this](std::chrono::seconds delay) {
        // begin() leads to order(), which passes this on to the next job.
        keeps_turn_ = runner_.awaited() == Awaited::nothing; // else others had it
        begin(delay);
    });
}

// It can't be had again, so it is written down before anything can stop the look into it.
void MediaWork::take_recording(const QString &file)
{
    if (!note_download(progress_, file, {}))
        return refuse_name(file);
    context_.save();
    const Engines &engines = context_.surroundings.engines;
    const bool is_closing = context_.surroundings.download_queue.blocked();
    if (engines.probe().isEmpty() || is_closing) // there is only the page's word
        return finish({});
    const auto take_look = [this](EngineRunEnd end, const std::optional<MediaReading> &reading) {
        if (end != EngineRunEnd::succeeded && end != EngineRunEnd::failed) // the program ends
            return finish({});
        // From here on the file is known by workfile_path, because note_download() may have
        // renamed it.
        const StepResult result = judge_media(reading, start_of(progress_.workfile_path), progress_);
        // The second call of note_download(), inside take_file(), adds the reading that was still
        // empty in the first.
        if (result.event == ItemEvent::run_succeeded)
            return take_file(progress_.workfile_path, *reading);
        progress_.work_files.forget(); // it is no recording after all
        finish(context_.logged(result));
    };
    look_into_file(progress_.workfile_path, engines, runner_, order({}), take_look);
}

// Unlike a recording, a download is noted only once it has been judged, so a file that turns out
// to be something else never becomes the working file.
void MediaWork::take_download(const QString &file)
{
    const Engines &engines = context_.surroundings.engines;
    if (engines.probe().isEmpty()) // there is only the page's word
        return take_file(file, {});
    // Read on the worker, as it touches the disk. A page found among the pieces is preferred to
    // the beginning of the file, so judge() gets to see it.
    const auto read_start = [file, folder = context_.storage.working_folder, id = context_.record.id] {
        const QByteArray page = page_among_pieces(folder, id);
        return page.isEmpty() ? start_of(file) : page;
    };
    const auto take_look = [this, file, read_start](EngineRunEnd end,
                                                    const std::optional<MediaReading> &reading) {
        if (end != EngineRunEnd::succeeded && end != EngineRunEnd::failed)
            return finish(runner_.judge(end));
        run_on_worker(this, read_start,
                      runner_.unless_stopped(
                          [this, file, reading](const QByteArray &start) { judge(file, reading, start); }),
                      &context_.surroundings.document_worker);
    };
    look_into_file(file, engines, runner_, order({}), take_look);
}

void MediaWork::judge(const QString &file, const std::optional<MediaReading> &reading,
                      const QByteArray &start)
{
    const StepResult result = judge_media(reading, start, progress_);
    if (result.event == ItemEvent::run_succeeded) {
        // What is missing at the end is counted into the length: a reading of 95 s with 5 s
        // missing is noted as 100 s.
        const double missing = missing_end(*reading, start, context_.record);
        progress_.work_files.lose(missing);
        MediaReading with_gap = *reading;
        with_gap.duration += missing;
        return take_file(file, with_gap);
    }
    // keep_as_part() has to be the last test because it renames the file. If it succeeds but no
    // retry is granted, neither branch deletes the part, and the result is still reported as a
    // failure.
    if (!breaks_off(reading, start, progress_) || !keep_as_part(file)) {
        TFile::Delete(file, 0); // nothing else: a new session goes on with the rest
    } else if (const Retry retry = take_failure({.fetches_media = true, .breaks_off = true});
               retry.action != RetryAction::give_up) {
        context_.log().AddLog(LK_WARNING, u"The file breaks off, so the download goes on from there."_s);
        return try_again(retry);
    }
    finish(context_.logged(result));
}

bool MediaWork::keep_as_part(const QString &file) const
{
    const QList<Tydl_stream_spec> streams = wanted_streams(context_.record.information, progress_);
    // A file as large as what the site served has no rest to go on with, even if it breaks off.
    // Nor has one that was joined from several streams, since its size says nothing about where
    // each of them ended.
    const bool is_all = QFileInfo(file).size() == progress_.streams.value(0).served_size;
    // The ending is the one under which yt-dlp looks for an unfinished file. The rename is tested
    // last, so a file that doesn't qualify keeps its name.
    return !is_all && streams.size() == 1 && is_plain_file(streams.first()) &&
           TFile::Rename(file, file + ".part"_L1);
}

void MediaWork::take_file(const QString &file, const MediaReading &reading)
{
    // Pieces go only after the file has been noted. If that fails, they stay in the folder.
    if (!note_download(progress_, file, reading))
        return refuse_name(file);
    remove_with(remove_pieces);
    finish({});
}

void MediaWork::refuse_name(const QString &file)
{
    const ItemError error{translatable(u"The file \"%s\" can't be renamed."_s), {file}};
    finish(context_.logged({ItemEvent::run_failed, ydsr_io_error, error}));
}

void MediaWork::query_sources()
{
    // Shared by the callbacks of the order, so the query lives until the last of them is gone,
    // however long the job waits.
    const auto query = std::make_shared<SourceQuery>(context_, runner_);
    ItemRunner::Order query_order =
        order({.launch = [query] { return query->launch(); },
               .take_line = [query](const QByteArray &line) { return query->take_line(line); }});
    query_order.failed_run = [this] { return FailedRun{.can_go_on = !progress_.live_stream}; };
    query_order.ended = [this, query](EngineRunEnd end) { take_sources(end, *query); };
    runner_.start(query_order);
}

void MediaWork::take_sources(EngineRunEnd end, const SourceQuery &query)
{
    if (const StepResult result = runner_.judge(end); result.event != ItemEvent::run_succeeded)
        return finish(result);
    const bool is_live = progress_.live_stream;
    const QList<StreamSource> sources = query.sources();
    // The addresses come with the query's cookies, which the way needs to use them.
    if (!sources.isEmpty() && is_live)
        return fetch(std::make_unique<StreamRecording>(context_, runner_, AddressSource::site, sources,
                                                       query.cookies()));
    if (!sources.isEmpty())
        return fetch(std::make_unique<StreamCopy>(context_, runner_, sources, query.cookies()));

    // No stream of the web: only yt-dlp knows how to fetch it.
    if (progress_.request.origin == request_origin_radar) {
        const ItemError error{translatable(
            u"This stream can't be fetched without showing the browser's secrets to other programs."_s)};
        return finish(context_.logged({ItemEvent::run_failed, ydsr_unsupported, error}));
    }
    // Only here is the handover allowed. choose_way() forbids it, and a request of the radar has
    // been turned away above.
    if (is_live)
        fetch(std::make_unique<PageRecording>(context_, runner_, Handover::allowed));
    else
        fetch(std::make_unique<PageDownload>(context_, runner_, Handover::allowed));
}

// Each job of the download is made here, including queries and probes, so they share one queue and
// tag.
ItemRunner::Order MediaWork::order(EngineRun::Job job)
{
    job.tag = u"download"_s;
    job.phase = yst_downloading;
    // Both values are used up by one job. After a retry with a delay of 30 s, the fetch waits for
    // 30 s, but the probe that follows it starts without a delay and keeps the turn.
    job.keeps_turn = std::exchange(keeps_turn_, true);
    job.delay = std::exchange(delay_, {});
    job.silence = longest_silence;
    if (job.source == source_ydl) // which may read the page anew
        job.memory = context_.surroundings.analysis_memory;
    if (!progress_.live_stream)
        job.longest_stop = longest_stop;
    return {.queue = &context_.surroundings.download_queue, .job = job};
}

QStringList MediaWork::take_line(const QByteArray &line)
{
    QStringList messages;
    // One line may carry several reports, and each part is tried as progress of yt-dlp, then of
    // ffmpeg, and is otherwise a message.
    for (const QString &part : split_reports(QString::fromUtf8(line).trimmed())) {
        // Parsed into a copy, so that a part which isn't a report leaves the stored progress as it
        // was.
        TYdlProgressParser report = progress_.ydl_progress;
        if (report.parse(part)) {
            progress_.ydl_progress = report;
            progress_.compute_global_progress();
            // Once every stream is complete, the pieces that have been joined are no longer needed
            // and would only take room from the merging.
            if (report.is_download && report.status == "finished"_L1 && has_all_streams(progress_))
                remove_with(remove_joined_pieces);
        } else if (const auto status = parse_ffmpeg_progress(part, 0); status.is_progress()) {
            take_ffmpeg_progress(status);
        } else {
            // Needs way_, which is there because only the job of fetch() uses this method. Queries
            // and probes have their own take_line.
            way_->take_message(part);
            messages += part;
        }
    }
    return messages;
}

void MediaWork::take_ffmpeg_progress(const Tffmpeg_conversion_progress &status)
{
    TYdlProgressParser &report = progress_.ydl_progress;
    // Must be read before the next statement, since report refers to the stored progress and is
    // about to be overwritten.
    const qint64 size = status.Lsize ? status.size_byte() : report.downloaded_bytes; // the last line has none
    report = {.is_valid = true, .is_download = true, .status = u"downloading"_s};
    report.downloaded_bytes = size;
    report.elapsed = float(status.time_seconds().value_or(0));
    report.have_downloaded_bytes = report.have_elapsed = true;
    if (progress_.live_stream)
        return;
    // With several streams, ffmpeg's one size and time can't be put down to any single stream.
    report.stream_index = progress_.streams.size() == 1 ? 0 : TYdlProgressParser::all_streams;
    // Counted in seconds here, not bytes: 30 s of a film of 120 s are given as 30 of 120. A
    // recording has left above, as it has no total.
    progress_.global_progress = report.elapsed;
    progress_.global_total = context_.record.information.duration;
}

// Merging needs the room of the pieces.
void MediaWork::remove_with(void (*remove)(const QString &folder, const QString &id))
{
    // Only copies go along, so the job may outlast this object. It uses the same worker as the
    // removal in begin().
    context_.surroundings.document_worker.start(
        [=, folder = context_.storage.working_folder, id = context_.record.id] { remove(folder, id); });
}

void MediaWork::finish(const StepResult &result)
{
    if (progress_.work_files.is_recording() && !holds_recording(progress_)) // it has got nothing
        progress_.work_files.forget();
    progress_.SetCompleted(result.event == ItemEvent::run_succeeded, QDateTime::currentDateTime());
    static constexpr EnumSet others{ydsr_user_stopped, ydsr_disk_full, ydsr_io_error};
    // These three reasons say nothing about the format. Any other failure counts as a refusal by
    // the site, and only then is a delivered film looked for that can serve instead.
    const bool is_refused = result.event == ItemEvent::run_failed && !others.contains(result.reason);
    const bool has_twin = is_refused && take_delivered_twin(context_);
    if (has_twin)
        context_.log().AddLog(LK_WARNING, u"The site doesn't give this format, so it is made of the film."_s);
    // The record is saved before the signal, whose receivers may begin the next step at once.
    context_.save();
    emit ended(has_twin ? StepResult{ItemEvent::film_suffices} : result);
}

/*
 * Has ffmpeg fetch streams through a relay in our own process, and judges the run by what both
 * have seen. The relay has to listen before ffmpeg's command is built, as the command is made of
 * the relay's inputs. When the relay loses a stream it is the relay that ends ffmpeg, and judging
 * follows. A copy of a finite stream is whole or thrown away, while a recording is first judged by
 * what has reached its file.
 */
#include "engine/item/relayed_fetch.h"

#include "core/locale/translation.h"
#include "engine/commands/ffmpeg_command.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/item/work_state.h"
#include "engine/model/ffmpeg_progress.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// How long ffmpeg has to finish its file after the relay has lost a stream.
constexpr auto time_to_close_file = 10s;

} // namespace

RelayedFetch::RelayedFetch(ItemContext &context, ItemRunner &runner, RelayedStream::Kind kind,
                           const QList<StreamSource> &sources, const QByteArray &cookies)
    : MediaFetch(context, runner), relay_(kind, sources, cookies, context.secrets(), context.log())
{
    // Without this, a relay that waits for a stream to come back could hold up a stop. The
    // connections end with relay_, so the function below can't outlive this object.
    QObject::connect(&runner, &ItemRunner::stopping, &relay_, &StreamRelay::stop_waiting);
    QObject::connect(&relay_, &StreamRelay::away, &runner, &ItemRunner::tell_outage);
    // ffmpeg would go on with the sound alone, or ask for ever.
    QObject::connect(&relay_, &StreamRelay::lost, &relay_, [this] {
        // The loss is noted before the stop, since judge reads it once the run has ended.
        take_loss();
        runner_.stop(time_to_close_file, [](eydl_stop_result) {});
    });
}

EngineRun::Launch RelayedFetch::launch()
{
    progress_.work_files.forget(); // ffmpeg can't go on with anything
    begin();
    // An empty launch tells the caller that there is nothing to start.
    if (!relay_.listen()) {
        context_.log().AddLog(LK_ERROR, u"There is no local port for ffmpeg."_s);
        return {};
    }
    return {.command = QStringList{context_.surroundings.engines.conversion_engine().fq_path()} +
                       arguments(relay_.inputs()),
            .environment = relay_.environment()};
}

FailedRun RelayedFetch::failed_run() const
{
    FailedRun run = MediaFetch::failed_run();
    run.reaches_nobody = stream().failure() && stream().failure()->status == RelayedStream::nobody;
    return run;
}

StreamCopy::StreamCopy(ItemContext &context, ItemRunner &runner, const QList<StreamSource> &sources,
                       const QByteArray &cookies)
    : RelayedFetch(context, runner, RelayedStream::Kind::whole, sources, cookies)
{
}

QStringList StreamCopy::arguments(const QList<StreamSource> &inputs) const
{
    return copy_arguments(inputs, progress_);
}

// One lost piece is enough: |= keeps the flag set whatever later lines say. judge needs it because
// ffmpeg can skip a piece and still end with success.
void StreamCopy::take_message(const QString &line)
{
    learn_duration(line, context_.record.information.duration);
    has_gap_ |= tells_of_lost_piece(line);
}

// The order matters: a failure of the relay comes first, then a gap in a run that seems to have
// succeeded, and only then the runner's own verdict. A status such as 403 is turned into its
// reason, while zero or less means that no answer came and counts as a network error. Anything but
// success discards the work files.
FetchEnd StreamCopy::judge(EngineRunEnd end)
{
    StepResult result;
    if (const auto &failure = stream().failure()) { // ffmpeg knows only what the relay has answered
        const auto reason =
            failure->status > 0 ? reason_of_status(QString::number(failure->status)) : ydsr_net_error;
        // The error is an argument of "%s", so that a percent sign in it isn't taken for a
        // placeholder.
        result = {ItemEvent::run_failed, reason, {u"%s"_s, {failure->error}}};
    } else if (end == EngineRunEnd::succeeded && has_gap_) {
        result = context_.logged({ItemEvent::run_failed,
                                  ydsr_net_error,
                                  {translatable(u"A piece of the stream can't be fetched."_s)}});
    } else {
        result = runner_.judge(end);
    }
    if (result.event == ItemEvent::run_succeeded)
        return {.file = copy_path(progress_)};
    discard_work_files(progress_);
    return {result};
}

StreamRecording::StreamRecording(ItemContext &context, ItemRunner &runner, AddressSource source,
                                 const QList<StreamSource> &sources, const QByteArray &cookies)
    : RelayedFetch(context, runner, RelayedStream::Kind::live, sources, cookies), source_(source)
{
}

QStringList StreamRecording::arguments(const QList<StreamSource> &inputs) const
{
    return record_arguments(inputs, progress_);
}

void StreamRecording::take_loss()
{
    progress_.work_files.lose_stream();
}

// The page's document lacks the cookies that the site itself has set, and its addresses may have run out.
FailedRun StreamRecording::failed_run() const
{
    FailedRun run = RelayedFetch::failed_run();
    // Once there is a work file, these addresses have delivered something, and the document isn't
    // to blame for the refusal.
    run.lacks_sources = source_ == AddressSource::document && stream().was_refused() &&
                        !QFileInfo::exists(progress_.workfile_path);
    return run;
}

// Success and a full disk stand as judge_recording has found them. Of the relay's failures only
// those without an HTTP status are told here. With one, such as 404, the check for a broken-off
// stream comes next, and failing that the first verdict is returned.
FetchEnd StreamRecording::judge(EngineRunEnd end)
{
    const FetchEnd recorded = judge_recording(end, progress_.workfile_path, false);
    if (recorded.result.event == ItemEvent::run_succeeded || recorded.result.reason == ydsr_disk_full)
        return recorded;
    // ffmpeg knows only what the relay has answered.
    if (stream().failure() && stream().failure()->status <= 0)
        return {{ItemEvent::run_failed, ydsr_net_error, {u"%s"_s, {stream().failure()->error}}}};
    if (progress_.work_files.broke_off())
        return {{ItemEvent::run_failed, ydsr_live_offline}};
    return recorded;
}

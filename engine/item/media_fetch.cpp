/*
 * Common ground of the ways of fetching: begin() readies the record for a run, and
 * judge_recording() makes either a file to look into or a final result out of a recording's end.
 */
#include "engine/item/media_fetch.h"

#include "engine/diagnosis/stop_reason.h"
#include "engine/item/item_choices.h"
#include "engine/item/work_state.h"

using namespace Qt::StringLiterals;

MediaFetch::MediaFetch(ItemContext &context, ItemRunner &runner)
    : context_(context), runner_(runner), progress_(context.record.progress)
{
}

void MediaFetch::begin()
{
    const QDateTime now = QDateTime::currentDateTime();
    name_recording(context_.record, now);
    context_.prepare(); // the user may have chosen while it waited
    progress_.start_run(now);
    goes_on_ = note_download_begun(progress_);
    context_.prepare(); // without what is gone now
    context_.save();
}

FailedRun MediaFetch::failed_run() const
{
    return {.can_go_on = false, .fetches_media = true, .has_part = holds_recording(progress_)};
}

FetchEnd MediaFetch::judge_recording(EngineRunEnd end, const QString &path, bool has_run_out_of_room)
{
    // Either sign of a full disk will do: the caller's own or one that the runner has heard.
    has_run_out_of_room |= runner_.has_said(tells_of_full_disk);
    const bool was_closed = end == EngineRunEnd::succeeded || end == EngineRunEnd::stopped;
    if (was_closed && !has_run_out_of_room && is_recorded(path))
        return {.file = path};

    StepResult result = runner_.judge(end);
    if (note_cut_recording(progress_)) {
        context_.log().AddLog(LK_WARNING, u"The recording was cut off. What it has is kept."_s);
        // An empty file and an untouched result make MediaWork::take_end() finish at once, without
        // a look into the recording.
        return {};
    }
    if (has_run_out_of_room)
        result.reason = ydsr_disk_full;
    return {result};
}

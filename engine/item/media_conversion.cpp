#include "engine/item/media_conversion.h"

#include "core/files/file_operations.h"
#include "core/locale/translation.h"
#include "engine/commands/ffmpeg_command.h"
#include "engine/item/work_state.h"
#include "engine/model/ffmpeg_progress.h"
#include "engine/model/item_files.h"

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_silence = 10min; // some filters say nothing for a long time

} // namespace

MediaConversion::MediaConversion(ItemContext &context, ItemRunner &runner)
    : context_(context), runner_(runner), progress_(context.record.progress)
{
}

void MediaConversion::start(const QString &cover)
{
    const auto fail = [this](const ItemError &error) {
        context_.log().AddLog(LK_ERROR, error.english());
        emit ended({ItemEvent::run_failed, ydsr_generic_error, error});
    };
    const QList<TSubtitleFile> subtitles = subtitles_to_embed(progress_);
    if (const auto lacking = std::ranges::find_if_not(subtitles, is_available); lacking != subtitles.end())
        return fail(
            {translatable(u"The subtitle \"%s\" can't be fetched."_s), {for_log(lacking->lang_code)}});

    const Engines &engines = context_.surroundings.engines;
    QStringList command{engines.conversion_engine().fq_path()};
    try {
        command += convert_arguments(context_.record.information, progress_,
                                     {subtitles, cover, sound_apart(progress_)}, engines.abilities());
    } catch (const std::invalid_argument &error) {
        return fail({u"%s"_s, {QString::fromUtf8(error.what())}});
    }
    progress_.work_files.conversion.clear();
    progress_.ydl_progress.status = u"postprocessing"_s; // "finished" was said of the download
    progress_.global_progress = progress_.global_total = 0;
    runner_.start({.queue = &context_.surroundings.convert_queue,
                   .job = {.tag = u"post_process"_s,
                           .launch = [command] { return EngineRun::Launch{command}; },
                           .phase = yst_postprocessing,
                           .source = source_ffmpeg,
                           .silence = longest_silence,
                           .take_line = std::bind_front(&MediaConversion::take_line, this)},
                   .ended = std::bind_front(&MediaConversion::take_end, this)});
}

QStringList MediaConversion::take_line(const QByteArray &line)
{
    const QString text = QString::fromUtf8(line).trimmed();
    learn_duration(text, context_.record.information.duration);
    const double length = context_.record.information.duration;
    const Tffmpeg_conversion_progress report = parse_ffmpeg_progress(text, length);
    if (!report.is_progress())
        return {text};
    progress_.engine_comment = text;
    if (length > 0)
        progress_.global_total = length;
    if (const std::optional<double> time = report.time_seconds())
        progress_.global_progress = *time;
    return {};
}

void MediaConversion::take_end(EngineRunEnd end)
{
    const StepResult result = runner_.judge(end);
    if (result.event == ItemEvent::run_succeeded)
        note_conversion(progress_);
    else
        TFile::Delete(postprocess_path(progress_), 0);
    progress_.SetCompleted(result.event == ItemEvent::run_succeeded, QDateTime::currentDateTime());
    context_.save();
    emit ended(result);
}

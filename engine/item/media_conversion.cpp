#include "engine/item/media_conversion.h"

#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "engine/item/item_names.h"
#include "engine/item/media_check.h"
#include "engine/item/media_look.h"
#include "engine/item/work_state.h"
#include "engine/model/ffmpeg_progress.h"
#include "engine/model/item_files.h"
#include "engine/model/subtitle_text.h"
#include "engine/model/timed_text.h"

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_silence = 10min; // some filters say nothing for a long time

// Rewrites them as ffmpeg can read them. Nothing where that fails.
std::optional<QList<TSubtitleFile>> make_readable(QList<TSubtitleFile> subtitles)
{
    for (TSubtitleFile &subtitle : subtitles) {
        const std::optional<QByteArray> file = TFile::ReadRawByteStringFile(subtitle.fq_path);
        if (!file)
            return std::nullopt;
        const QByteArray text = cues_alone(subrip_of_ttml(subtitle_in_utf8(*file, subtitle.lang_code)));
        subtitle.is_empty = !has_line(text);
        if (!subtitle.is_empty && text != *file && !TFile::WriteBytes(subtitle.fq_path, text))
            return std::nullopt;
    }
    return subtitles;
}

} // namespace

MediaConversion::MediaConversion(ItemContext &context, ItemRunner &runner)
    : context_(context), runner_(runner), progress_(context.record.progress)
{
}

void MediaConversion::fail(const ItemError &error, eydl_download_stop_reason reason)
{
    emit ended(context_.logged({ItemEvent::run_failed, reason, error}));
}

void MediaConversion::start(const QString &cover)
{
    const ItemRecord &record = context_.record;
    extras_ = {.subtitles = subtitles_to_embed(progress_),
               .cover = cover,
               .sound = sound_apart(progress_),
               .title = title_tag(record.information, record.entry ? record.entry->title : QString(),
                                  progress_.final_name)};
    const auto lacking = std::ranges::find_if_not(extras_.subtitles, is_available);
    if (lacking != extras_.subtitles.end() && context_.has_old_page())
        return emit ended({ItemEvent::information_expired});
    if (lacking != extras_.subtitles.end())
        return fail(
            {translatable(u"The subtitle \"%s\" can't be fetched."_s), {for_log(lacking->lang_code)}});
    if (obtain_temp(progress_).isEmpty())
        take_film(films_at_hand(context_.record));
    else
        take_workfile();
}

void MediaConversion::take_workfile()
{
    const MediaReading &known = progress_.work_files.reading();
    look(progress_.workfile_path, known, [this, was_known = known.is_known()](const MediaReading &reading) {
        progress_.work_files.learn(reading);
        if (progress_.work_files.is_recording()) // what it holds names the final file
            context_.prepare();
        if (!was_known && !needs_conversion(progress_)) // it might have been music
            return emit ended({});
        look(extras_.sound, {}, [this](const MediaReading &sound) {
            extras_.sound_reading = sound;
            prepare_subtitles();
        });
    });
}

void MediaConversion::take_film(QList<DeliveredFile> films)
{
    if (films.isEmpty())
        return emit ended({ItemEvent::film_lost});
    const DeliveredFile film = films.takeFirst();
    const auto take_look = [this, film, films](EngineRunEnd end, const std::optional<MediaReading> &found) {
        if (end == EngineRunEnd::stopped || end == EngineRunEnd::killed)
            return emit ended(runner_.judge(end));
        // The site may have the sound apart.
        const bool lacks_sound = progress_.conversion.drops_picture() && found && !found->sound() &&
                                 film.streams != progress_.stream_ids();
        if (!found || found->size != film.length || lacks_sound) {
            if (!lacks_sound) // or it would be offered again
                progress_.deliveries.miss(film.path);
            return take_film(films);
        }
        extras_.film = film.path;
        extras_.film_reading = *found;
        if (!film.subtitles.isEmpty()) // which we have put in
            extras_.film_reading.streams.removeIf(
                [](const MediaStream &stream) { return stream.kind == "subtitle"_L1; });
        prepare_subtitles();
    };
    look_into_file(film.path, context_.surroundings.engines, runner_, order({}), take_look);
}

void MediaConversion::look(const QString &path, const MediaReading &known,
                           const std::function<void(const MediaReading &)> &go_on)
{
    if (path.isEmpty() || known.is_known())
        return go_on(known);
    const auto take_look = [this, go_on](EngineRunEnd end, const std::optional<MediaReading> &found) {
        if (end != EngineRunEnd::succeeded && end != EngineRunEnd::failed)
            return emit ended(runner_.judge(end));
        if (!found)
            return fail({translatable(u"ffprobe can't read the downloaded file."_s)});
        go_on(*found);
    };
    look_into_file(path, context_.surroundings.engines, runner_, order({}), take_look);
}

void MediaConversion::prepare_subtitles()
{
    if (const QString obstacle = conversion_obstacle(progress_, extras_); !obstacle.isEmpty())
        return fail({obstacle}, ydsr_no_av_content);
    run_on_worker(
        this, [subtitles = extras_.subtitles] { return make_readable(subtitles); },
        runner_.unless_stopped([this](const std::optional<QList<TSubtitleFile>> &subtitles) {
            if (!subtitles)
                return fail({translatable(u"The subtitles can't be written."_s)});
            extras_.subtitles = *subtitles;
            for (const TSubtitleFile &subtitle : *subtitles)
                if (progress_.subtitle_find(subtitle.sub_url)) // else the user has changed their mind
                    progress_.subtitle_add(subtitle);
            convert();
        }));
}

void MediaConversion::convert()
{
    QStringList command{context_.surroundings.engines.conversion_engine().fq_path()};
    try {
        command += convert_arguments(context_.record.information, progress_, extras_,
                                     context_.surroundings.engines.abilities());
    } catch (const std::invalid_argument &error) {
        return fail({u"%s"_s, {QString::fromUtf8(error.what())}});
    }
    // ffmpeg tells what the head of the file does, which may be the length of something longer.
    if (double &length = context_.record.information.duration; length <= 0)
        length = source_reading(progress_, extras_).duration;
    choices_ = conversion_choices(progress_);
    progress_.work_files.begin_conversion();
    progress_.ydl_progress.status = u"postprocessing"_s; // "finished" was said of the download
    progress_.global_progress = progress_.global_total = 0;
    ItemRunner::Order conversion = order({.launch = [command] { return EngineRun::Launch{command}; },
                                          .source = source_ffmpeg,
                                          .take_line = std::bind_front(&MediaConversion::take_line, this)});
    conversion.ended = std::bind_front(&MediaConversion::take_end, this);
    runner_.start(conversion);
}

ItemRunner::Order MediaConversion::order(EngineRun::Job job) const
{
    job.tag = u"post_process"_s;
    job.phase = yst_postprocessing;
    job.silence = longest_silence;
    return {.queue = &context_.surroundings.convert_queue, .job = job};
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
    if (result.event != ItemEvent::run_succeeded)
        return finish(result);
    const auto take_look = [this](EngineRunEnd end_of_look, const std::optional<MediaReading> &made) {
        if (end_of_look != EngineRunEnd::succeeded && end_of_look != EngineRunEnd::failed)
            return finish(runner_.judge(end_of_look));
        const StepResult judged =
            judge_conversion(made, source_reading(progress_, extras_), progress_.conversion.drops_picture());
        if (judged.event != ItemEvent::run_succeeded)
            context_.logged(judged);
        finish(judged);
    };
    look_into_file(postprocess_path(progress_), context_.surroundings.engines, runner_,
                   order({.keeps_turn = true}), take_look);
}

void MediaConversion::finish(const StepResult &result)
{
    if (result.event == ItemEvent::run_succeeded)
        progress_.work_files.finish_conversion(choices_);
    else
        TFile::Delete(postprocess_path(progress_), 0);
    progress_.SetCompleted(result.event == ItemEvent::run_succeeded, QDateTime::currentDateTime());
    context_.save();
    emit ended(result);
}

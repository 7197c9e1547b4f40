// How a download gets its media, and makes the final file of it.

#include "core/files/file_operations.h"
#include "core/locale/translation.h"
#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/paths/path_parts.h"
#include "core/tasks/worker.h"
#include "engine/commands/ffmpeg_command.h"
#include "engine/item/stream_pieces.h"
#include "engine/item/video_downloader.h"
#include "engine/model/ffmpeg_progress.h"
#include "engine/model/item_files.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <cstdio>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Merging and some filters say nothing for a long time.
constexpr auto longest_download_silence = 30min;
constexpr auto longest_conversion_silence = 10min;

constexpr float smallest_told_progress = 0.1F; // percent

} // namespace

void Tvideo_downloader::ask_redownload()
{
    const auto answer = [item = QPointer(this)](bool yes) {
        if (!yes || !item)
            return;
        ItemFacts now = item->facts();
        now.forced = true;
        item->happen(ItemEvent::download_wanted, now);
    };
    if (surroundings_.ask_redownload)
        surroundings_.ask_redownload(*this, answer);
    else
        answer(true);
}

void Tvideo_downloader::download()
{
    TProgressBloc &progress = record_.progress;
    const Engines &engines = surroundings_.engines;
    std::optional<PrivateRequest> request = make_request();
    if (!request)
        return;
    resumes_ = false;
    is_converted_ = false;
    storage_.prepare(record_, playlist_title());
    const LiveCheck live = check_live(metainfo(), progress);
    progress.live_stream = live.is_live;
    if (!live.is_live && !forget_joined_pieces(storage_.working_folder, record_.id))
        return fail(ItemEvent::run_failed, qt_error_string(errno));

    EngineRun::Job job{.tag = u"download"_s,
                       .phase = yst_downloading,
                       .delay = start_delay,
                       .silence = longest_download_silence,
                       .take_line = [this](const QByteArray &line) { return take_download_line(line); },
                       .private_files = request->files};
    const QString ffmpeg = engines.conversion_engine().fq_path();
    if (live.direct_ffmpeg && !ffmpeg.isEmpty()) {
        job.source = source_ffmpeg;
        job.command = QStringList{ffmpeg} + record_arguments(metainfo(), progress);
    } else {
        job.source = source_ydl;
        if (!live.is_live) // yt-dlp would wait for every piece that is on its way
            job.longest_stop = std::chrono::seconds(2);
        const YdlDownload options{
            .ffmpeg = ffmpeg, .limit_rate = limit_rate_, .info_json = information_file()};
        job.command = QStringList{engines.download_engine().fq_path()} +
                      download_arguments(request->ydl, options, metainfo(), progress, engines.abilities());
    }
    start_run(surroundings_.download_queue, job);
}

// The page's document while it is of use, so that the site isn't asked again.
QString Tvideo_downloader::information_file()
{
    // An address with a login has an enciphered document, which yt-dlp can't read.
    if (metainfo().maybe_obsolete(QDateTime::currentSecsSinceEpoch()) || request().has_login())
        return {};
    const QString path = storage_.info_path(record_.id);
    // For a medium on a playlist's own page, the playlist has it.
    if (!QFileInfo(path).isFile() && owner())
        storage_.save_document(record_, owner()->entry_of(*this).document);
    return QFileInfo(path).isFile() ? path : QString();
}

QStringList Tvideo_downloader::take_download_line(const QByteArray &line)
{
    TProgressBloc &progress = record_.progress;
    QStringList others;
    for (const QString &part : split_reports(QString::fromUtf8(line).trimmed())) {
        TYdlProgressParser report = progress.ydl_progress;
        if (report.parse(part)) {
            progress.ydl_progress = report;
            progress.compute_global_progress();
        } else if (const auto recorded = parse_ffmpeg_progress(part, metainfo().duration);
                   recorded.is_progress()) {
            report = {.is_valid = true, .is_download = true, .status = u"downloading"_s};
            report.downloaded_bytes = recorded.size_byte();
            report.elapsed = float(recorded.time_seconds().value_or(0));
            report.have_downloaded_bytes = report.have_elapsed = true;
            progress.ydl_progress = report;
        } else {
            others += part;
        }
    }
    return others;
}

// Where the chosen formats were gone, yt-dlp took others, perhaps for another kind of file.
void Tvideo_downloader::take_extension()
{
    using enum TPath::Dot;
    TProgressBloc &progress = record_.progress;
    if (target_container() == tgc_remux && !obtain_temp(progress).isEmpty())
        progress.final_fqpath = TPath::ChangeExtension(
            progress.final_fqpath, TPath::ExtractExtension(progress.workfile_path, Last), Last);
}

// What was recorded up to now is the whole working file.
void Tvideo_downloader::keep_recording()
{
    const QString &workfile = record_.progress.workfile_path;
    const QString found = obtain_temp(record_.progress);
    if (!found.isEmpty() && found != workfile)
        TFile::Rename(found, workfile);
}

void Tvideo_downloader::convert()
{
    const Engines &engines = surroundings_.engines;
    if (!engines.conversion_engine().available())
        return fail(ItemEvent::engine_missing, u"engine not available."_s);
    QStringList arguments;
    try {
        const ConversionExtras extras{
            .subtitles = subtitle_list_available(record_.progress, false, QDateTime::currentSecsSinceEpoch()),
            .cover = thumbnail_path()};
        arguments = convert_arguments(metainfo(), record_.progress, extras, engines.abilities(),
                                      QDateTime::currentSecsSinceEpoch());
    } catch (const std::invalid_argument &error) {
        return fail(ItemEvent::run_failed, QString::fromUtf8(error.what()));
    }
    is_converted_ = false;
    record_.progress.global_progress = record_.progress.global_total = 0;
    start_run(surroundings_.convert_queue,
              {.tag = u"post_process"_s,
               .command = QStringList{engines.conversion_engine().fq_path()} + arguments,
               .phase = yst_postprocessing,
               .source = source_ffmpeg,
               .delay = 0s,
               .silence = longest_conversion_silence,
               .take_line = [this](const QByteArray &line) { return take_conversion_line(line); }});
}

QStringList Tvideo_downloader::take_conversion_line(const QByteArray &line)
{
    static const QRegularExpression duration(
        uR"(\s*Duration: \s*(\d{2,4}:\d{2,3}:\d{2,3}(?:\.\d{2,4})?),)"_s);
    const QString text = QString::fromUtf8(line).trimmed();
    double &length = record_.information.duration;
    if (const QRegularExpressionMatch match = duration.match(text); match.hasMatch() && length <= 0)
        length = parse_ffmpeg_progress(u"time="_s + match.captured(1), 0).time_seconds().value_or(0);

    const Tffmpeg_conversion_progress report = parse_ffmpeg_progress(text, length);
    if (!report.is_progress())
        return {text};
    TProgressBloc &progress = record_.progress;
    progress.ydl_progress.status = u"postprocessing"_s;
    progress.engine_comment = text;
    if (length > 0)
        progress.global_total = length;
    if (const std::optional<double> time = report.time_seconds())
        progress.global_progress = *time;
    return {};
}

void Tvideo_downloader::notify_progress()
{
    const QString &status = record_.progress.ydl_progress.status;
    const float percent = global_progress_percent(record_.progress);
    const bool is_steady =
        !record_.progress.live_stream && (status == "downloading"_L1 || status == "postprocessing"_L1);
    if (is_steady && std::abs(percent - told_percent_) <= smallest_told_progress)
        return;
    told_percent_ = percent;
    save_soon();
    emit OnYdlProgress();
}

// The file that is to become the final one, if it is complete.
QString Tvideo_downloader::finished_workfile()
{
    const QString file = is_converted_ ? postprocess_path(record_.progress) : obtain_temp(record_.progress);
    const bool is_complete = !file.endsWith(".part"_L1) && QFileInfo(file).size() > 0;
    return is_complete ? file : QString();
}

// On a worker: to another disk it takes as long as copying does.
void Tvideo_downloader::finish()
{
    move_ = std::make_shared<std::atomic_bool>(true);
    const QString target = final_path();
    surroundings_.movers[target] = this;
    const auto move = [source = finished_workfile(), target, goes_on = move_] {
        if (!TPath::ForceFilePath(target))
            return errno == 0 ? EACCES : errno;
        return TFile::Rename_err(source, target, [&](auto &&...) { return goes_on->load(); });
    };
    run_on_worker(this, move, [this, target](int error) {
        error_code_ = error;
        if (error == 0)
            take_finished_file(target);
        happen(error == 0 ? ItemEvent::run_succeeded : ItemEvent::run_failed, facts());
        save();
    });
}

void Tvideo_downloader::take_finished_file(const QString &path)
{
    // The user may have changed the name in the meantime. To another disk the file would take too long here.
    const QString wanted = final_path();
    const auto rename = [&] {
        return std::rename(TPath::native_path_or_none(path), TPath::native_path_or_none(wanted)) == 0;
    };
    if (wanted != path && (TPath::PathExists(wanted) || !rename()))
        record_.progress.final_fqpath = path;
    log_.AddLog(LK_INFO, u"Success: Final file path \"%s\""_s, final_path());
}

void Tvideo_downloader::ask_target()
{
    const int error = std::exchange(error_code_, EEXIST);
    error_ = translate_fmt(u"The file \"%s\" can't be written: %s"_s, {final_path(), qt_error_string(error)});
    log_.AddLog(LK_WARNING, error_);
    if (surroundings_.ask_target)
        surroundings_.ask_target(*this, {finished_workfile(), final_path(), error});
}

void Tvideo_downloader::give_up_target()
{
    if (in_stable_state(state())) // else it has gone on since the question
        set_autostart(false);
    error_ = u"File error occured while post-processing/finishing the download."_s;
    happen(ItemEvent::target_given_up, {});
    save();
}

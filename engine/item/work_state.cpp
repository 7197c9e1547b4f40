#include "engine/item/work_state.h"

#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/log/log.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "engine/commands/convert_command.h"
#include "engine/item/item_names.h"
#include "engine/item/placement.h"
#include "engine/model/item_files.h"

#include <QFileInfo>
#include <QJsonDocument>
#include <QMimeDatabase>

#include <algorithm>

using namespace Qt::StringLiterals;
using TPath::Dot;

namespace {

bool ends_as_sound(const TProgressBloc &progress)
{
    return !progress.has_picture() || progress.conversion.target_container == tgc_mp3;
}

// An address may end in anything, like "get.php".
QString extension_of(const QString &path, const MediaReading &reading)
{
    const QString named = QFileInfo(path).suffix().toLower();
    const QString fitting = fitting_extension(reading, named);
    if (media_extension(fitting) == fitting && fitting != media_extension({}))
        return fitting;
    for (const QString &found : QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchContent).suffixes())
        if (media_extension(found) == found)
            return found;
    return media_extension({});
}

bool take_as_workfile(TProgressBloc &progress, const QString &path, const QString &extension)
{
    const QString workfile = TPath::ChangeExtension(progress.workfile_path, u'.' + extension, Dot::Last);
    if (path != workfile && !TFile::Rename(path, workfile))
        return false;
    progress.workfile_path = workfile;
    progress.work_files.extension = extension;
    if (progress.conversion.target_container == tgc_remux)
        progress.final_fqpath =
            TPath::ChangeExtension(progress.final_fqpath, u'.' + progress.own_extension(), Dot::Last);
    return true;
}

// Two streams that ffmpeg can't fetch come one after the other, each into a file of its own.
QString file_of_sound(const TProgressBloc &progress)
{
    for (const TStreamState &stream : progress.streams) {
        const QFileInfo file(download_file(stream));
        if (progress.streams.size() > 1 && !stream.have_video && is_recorded(file.filePath()) &&
            file.fileName().contains(".f"_L1 + stream.stream_id + u'.'))
            return file.filePath();
    }
    return {};
}

void forget_final_file(TProgressBloc &progress)
{
    progress.work_files.delivered.removeIf(
        [&](const DeliveredFile &file) { return file.path == progress.final_fqpath; });
}

void delete_media(const QStringList &files)
{
    for (const QString &file : files)
        if (!TFile::Delete(file, 0) && QFileInfo::exists(file))
            log_event(LK_WARNING, u"Can't delete \"%s\"."_s, file);
}

} // namespace

QList<TSubtitleFile> subtitles_to_embed(const TProgressBloc &progress)
{
    if (ends_as_sound(progress))
        return {};
    QList<TSubtitleFile> subtitles = progress.subtitles;
    subtitles.removeIf([](const TSubtitleFile &subtitle) {
        return !subtitle.is_selected || subtitle.extension == "ttml"_L1; // ffmpeg can't read that one
    });
    return subtitles;
}

bool has_unfit_subtitles(const TProgressBloc &progress)
{
    return !ends_as_sound(progress) &&
           std::ranges::any_of(progress.subtitles, [&](const TSubtitleFile &subtitle) {
               return subtitle.is_selected && !can_embed(subtitle, progress);
           });
}

bool needs_conversion(const TProgressBloc &progress)
{
    return progress.postprocess_required(!subtitles_to_embed(progress).isEmpty());
}

QString converted_file(const TProgressBloc &progress)
{
    const WorkFiles &files = progress.work_files;
    if (files.conversion.isEmpty() || files.streams != progress.stream_ids() ||
        files.conversion != conversion_choices(progress))
        return {};
    const QString path = postprocess_path(progress);
    return QFileInfo(path).isFile() ? path : QString();
}

QString file_to_deliver(const TProgressBloc &progress)
{
    const QString converted = converted_file(progress);
    return !converted.isEmpty() || needs_conversion(progress) ? converted : obtain_temp(progress);
}

bool holds_recording(const TProgressBloc &progress)
{
    return progress.work_files.is_recording && !obtain_temp(progress).isEmpty();
}

QString sound_apart(const TProgressBloc &progress)
{
    return progress.work_files.has_sound_apart ? file_of_sound(progress) : QString();
}

bool give_up_other_streams(TProgressBloc &progress)
{
    const QString &streams = progress.work_files.streams;
    if (streams.isEmpty() || streams == progress.stream_ids())
        return false;
    give_up_streams(progress);
    return true;
}

void give_up_streams(TProgressBloc &progress)
{
    progress.work_files.streams = u"(given up)"_s;
}

bool discard_work_files(TProgressBloc &progress)
{
    const QStringList files = list_temp_file(progress);
    delete_media(files);
    progress.work_files = {.streams = progress.stream_ids(), .delivered = progress.work_files.delivered};
    return !files.isEmpty();
}

void note_download_begun(TProgressBloc &progress)
{
    const WorkFiles &files = progress.work_files;
    if (files.streams != progress.stream_ids() || !files.extension.isEmpty() || progress.live_stream)
        discard_work_files(progress);
    progress.work_files.is_recording = progress.live_stream;
    forget_final_file(progress);
}

bool is_recorded(const QString &path)
{
    constexpr qint64 longest_head = 1 << 20;
    constexpr qsizetype smallest_recording = 4096;
    const QByteArray start = TFile::ReadRawByteStringFile(path, longest_head).value_or(QByteArray());
    const bool is_matroska = start.startsWith("\x1A\x45\xDF\xA3");
    const bool has_cluster =
        start.contains("\x1F\x43\xB6\x75"); // that begins with the first picture or sound
    return start.size() >= smallest_recording && (has_cluster || !is_matroska);
}

QString own_file(const TProgressBloc &progress, const QString &named)
{
    const QFileInfo expected(progress.workfile_path);
    const QFileInfo made(expected.path() + u'/' + QFileInfo(named).fileName());
    const bool is_own = made.fileName().startsWith(expected.completeBaseName() + u'.');
    return is_own && made.isFile() ? made.filePath() : QString();
}

bool note_download(TProgressBloc &progress, const QString &path, const MediaReading &reading)
{
    if (!QFileInfo(path).isFile())
        return false;
    progress.work_files.reading = reading;
    return take_as_workfile(progress, path, extension_of(path, reading));
}

bool note_cut_recording(TProgressBloc &progress)
{
    const auto size = [](const QString &path) { return QFileInfo(path).size(); };
    QStringList files = list_temp_file(progress);
    const QString sound = file_of_sound(progress);
    // What yt-dlp has merged of the two so far is less than they have.
    QStringList pictures = files;
    pictures.removeIf([&](const QString &path) {
        const QFileInfo file(path);
        return file == QFileInfo(sound) || file.fileName().contains(".temp."_L1) || !is_recorded(path);
    });
    const bool is_apart = !sound.isEmpty() && !pictures.isEmpty();
    if (is_apart)
        files = pictures;
    const auto largest = std::ranges::max_element(files, {}, size);
    WorkFiles &known = progress.work_files;
    known.is_recording = largest != files.end() && is_recorded(*largest);
    // Matroska takes whatever it holds, and is what the repacking makes of it.
    known.is_cut = known.is_recording && take_as_workfile(progress, *largest, u"mkv"_s);
    known.has_sound_apart = known.is_cut && is_apart;
    return known.is_cut;
}

QString conversion_choices(const TProgressBloc &progress)
{
    QJsonObject choices{{u"subtitles"_s, progress.subtitles_wanted}};
    progress.conversion.json_write(choices);
    return QString::fromUtf8(QJsonDocument(choices).toJson(QJsonDocument::Compact));
}

void note_final_file(TProgressBloc &progress, qint64 size)
{
    forget_final_file(progress);
    progress.work_files.delivered += {progress.final_fqpath, progress.stream_ids(), size};
}

void note_delivery(TProgressBloc &progress, const QString &path)
{
    if (path != progress.final_fqpath) {
        progress.final_fqpath = path;
        progress.final_name = TPath::ExtractFileNameNoExtension(path, Dot::Last);
    }
    WorkFiles &files = progress.work_files;
    note_final_file(progress, files.moving_size);
    files.moving_to.clear();
    files.conversion.clear();
    // Other working files stay for another conversion; this one would pass for the next recording.
    if (std::exchange(files.is_recording, false))
        delete_media(list_temp_file(progress));
    files.is_cut = files.has_sound_apart = false;
}

QString path_with_name(const QString &path, const QString &name)
{
    return TPath::media_file_path(TPath::ExtractDirectory(path), name,
                                  TPath::ExtractExtension(path, Dot::Last).mid(1));
}

void note_renaming(TProgressBloc &progress, const QString &old_path, const QString &path)
{
    for (DeliveredFile &file : progress.work_files.delivered)
        if (file.path == old_path)
            file.path = path;
    if (progress.final_fqpath == old_path)
        progress.final_fqpath = path;
}

void settle_move(TProgressBloc &progress, const QString &item_id)
{
    WorkFiles &files = progress.work_files;
    if (files.moving_to.isEmpty())
        return;
    const QFileInfo target(std::exchange(files.moving_to, {}));
    clear_placement({.target = target.filePath(), .item_id = item_id});
    // A copy has the time of its source.
    const QString source = file_to_deliver(progress);
    const bool has_arrived = target.isFile() && target.size() == files.moving_size &&
                             (source.isEmpty() || QFileInfo(source).lastModified() == target.lastModified());
    if (!has_arrived)
        return;
    TFile::Delete(source, 0);
    note_delivery(progress, target.filePath());
}

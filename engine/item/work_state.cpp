/*
 * Derives from a download's record and from the files on disk what remains to be done, and brings
 * the record up to date as files are fetched, converted and delivered. note_download_begun clears
 * away what a new run can't use; note_download or note_cut_recording makes the result the
 * workfile; file_to_deliver picks that or its converted form, and note_delivery enters it among
 * the deliveries. The functions share no state but the TProgressBloc they are given, above all its
 * work_files, deliveries and final_fqpath. Many of them look at the disk, rename or delete, so
 * their answers hold only for the moment.
 */
#include "engine/item/work_state.h"

#include "core/files/file_operations.h"
#include "core/log/log.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "engine/commands/convert_command.h"
#include "engine/item/item_names.h"
#include "engine/item/placement.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"
#include "engine/sameness/medium.h"

#include <QFileInfo>
#include <QJsonDocument>
#include <QMimeDatabase>

#include <algorithm>
#include <functional>
#include <utility>

using namespace Qt::StringLiterals;
using TPath::Dot;

namespace {

bool ends_as_sound(const TProgressBloc &progress)
{
    return !progress.has_picture() || progress.conversion.drops_picture();
}

// An address may end in anything, like "get.php".
QString extension_of(const QString &path, const MediaReading &reading)
{
    // The suffix is tried first, together with the reading. Only if that gives no media extension
    // does the content decide, and media_extension({}) is the last resort.
    const QString named = QFileInfo(path).suffix().toLower();
    const QString fitting = fitting_extension(reading, named);
    if (is_media_extension(fitting))
        return fitting;
    for (const QString &found : QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchContent).suffixes())
        if (is_media_extension(found))
            return found;
    return media_extension({});
}

bool take_as_workfile(TProgressBloc &progress, const QString &path, const QString &extension)
{
    // Only the extension changes: for "a.webm" and "mkv" the workfile becomes "a.mkv". The path is
    // noted after the renaming, so a failure leaves the record as it was.
    const QString workfile = TPath::ChangeExtension(progress.workfile_path, u'.' + extension, Dot::Last);
    if (path != workfile && !TFile::Rename(path, workfile))
        return false;
    progress.workfile_path = workfile;
    return true;
}

void name_final_file_after_it(TProgressBloc &progress)
{
    // With another target container the extension is already settled by the user's choice and must
    // not follow the download.
    if (progress.conversion.target_container == tgc_remux)
        progress.final_fqpath =
            TPath::ChangeExtension(progress.final_fqpath, u'.' + progress.own_extension(), Dot::Last);
}

// Two streams that ffmpeg can't fetch come one after the other, each into a file of its own.
QString file_of_sound(const TProgressBloc &progress)
{
    // The dots around the id keep stream 14 from matching "film.f140.m4a". With a single stream
    // there is no second file to find, so a lone sound is not reported here.
    for (const TStreamState &stream : progress.streams) {
        const QFileInfo file(download_file(stream));
        if (progress.streams.size() > 1 && !stream.have_video && is_recorded(file.filePath()) &&
            file.fileName().contains(".f"_L1 + stream.stream_id + u'.'))
            return file.filePath();
    }
    return {};
}

// Those that were chosen and that the page has, whether the file can hold them or not.
QString embedded_languages(const TProgressBloc &progress)
{
    QStringList languages;
    for (const TSubtitleFile &subtitle : subtitles_to_embed(progress))
        languages += subtitle.id();
    // Sorted, so that the order in which subtitles are listed makes no difference when
    // is_as_chosen compares the text: "en de" and "de en" both give "de en".
    languages.sort();
    return languages.join(u' ');
}

// The final file as it is chosen now, there or not.
const DeliveredFile *made_file(const TProgressBloc &progress)
{
    const DeliveredFile *file = progress.delivered_file();
    const bool is_of_earlier_version = file && file->length == 0; // which didn't note how it was made
    return file && (is_of_earlier_version || is_as_chosen(*file, progress)) ? file : nullptr;
}

// Delivered films of which the chosen file can be made, there or not.
QList<DeliveredFile> films_for(const ItemRecord &record)
{
    const TProgressBloc &progress = record.progress;
    QList<DeliveredFile> films = progress.deliveries.delivered;
    const DeliveredFile *made = made_file(progress);
    // A file that was made but has gone does not stop the search, since it may be made again from
    // another film.
    const bool is_made = made && made->is_there;
    // Who starts a live stream again wants what is on air now.
    if (films.isEmpty() || progress.live_stream || progress.deliveries.are_outdated || is_made)
        return {};

    const FormatOffer chosen = chosen_offer(record.information, progress.user_format, tgc_remux);
    // True drops a film. For music with a chosen offer that is sound alone, its id must be one of
    // the film's: "140" is found in "137+140". If the chosen offer has a picture too, it is enough
    // that the languages agree.
    films.removeIf([&](const DeliveredFile &film) {
        const bool is_encoded = film.conversion.target_container != tgc_remux;
        // A length of 0 means that nothing was noted about how the film was made, so nothing can
        // be derived from it.
        if (film.length == 0 || film.conversion.drops_picture())
            return true;
        // With the picture kept, the streams must be exactly the same. A film that was encoded
        // can't serve for a remux, which is to have the original streams; the other way round
        // works.
        if (!progress.conversion.drops_picture())
            return film.streams != progress.stream_ids() ||
                   (is_encoded && progress.conversion.target_container == tgc_remux);
        // Of a page, music is a sound alone; but the film has one, too.
        return chosen.video
                   ? chosen_offer(record.information, film.streams, tgc_remux).language != chosen.language
                   : !film.streams.split(u'+').contains(chosen.ids());
    });
    return films;
}

// Gives those that are left.
QStringList delete_media(QStringList files)
{
    // A file that is already absent counts as deleted, so only those still on the disk are logged
    // and returned.
    files.removeIf([](const QString &file) { return TFile::Delete(file, 0) || !QFileInfo::exists(file); });
    for (const QString &file : files)
        log_event(LK_WARNING, u"Can't delete \"%s\"."_s, file);
    return files;
}

} // namespace

Left what_is_left(const QList<Left> &chosen_titles)
{
    // The enumerators of Left are in rising order of work, and the maximum relies on it: nothing,
    // away and film together give film. A playlist without chosen titles gives film, so it does
    // not pass for done.
    return chosen_titles.isEmpty() ? Left::film : std::ranges::max(chosen_titles);
}

Left what_is_left(const ItemRecord &record)
{
    // Titles that the user doesn't want have no say, even if they are unfinished.
    if (record.information.is_playlist()) {
        QList<Left> chosen;
        for (const ItemRecordPtr &title : record.titles)
            if (title->progress.user_wanted)
                chosen += what_is_left(*title);
        return what_is_left(chosen);
    }
    const TProgressBloc &progress = record.progress;
    // Asked first, because a recording waiting for delivery counts even where an earlier final
    // file is still there.
    if (holds_recording(progress))
        return Left::film;
    const DeliveredFile *made = made_file(progress);
    if (made && made->is_there)
        return Left::nothing;
    const bool rests = progress.wish == Wish::rest; // else the user has missed the file, too
    if (made && rests)
        return Left::away;
    // At rest, a film counts even if its drive is absent, so the answer doesn't change with the
    // drive. Once the file is wished for, only a film that is there can be used, and without one
    // it has to be fetched.
    const QList<DeliveredFile> films = rests ? films_for(record) : films_at_hand(record);
    return films.isEmpty() ? Left::film : Left::other_file;
}

bool is_of_other_film(const ItemRecord &record, const Tydl_meta_information &page)
{
    // Without earlier information there is nothing to compare with, so the answer is no.
    return record.has_information() && !record.is_on_page_of_list() &&
           shows_another_film(record.information, page);
}

bool keeps_film(const ItemRecord &record, const Tydl_meta_information &page)
{
    const Deliveries &deliveries = record.progress.deliveries;
    // A film has come once it was delivered or there is something in the working folder.
    const bool has_come = !deliveries.delivered.isEmpty() || !obtain_temp(record.progress).isEmpty();
    return has_come && !deliveries.are_outdated && is_of_other_film(record, page);
}

QList<TSubtitleFile> subtitles_to_embed(const TProgressBloc &progress)
{
    if (ends_as_sound(progress))
        return {};
    QList<TSubtitleFile> subtitles = progress.subtitles;
    subtitles.removeIf(
        [](const TSubtitleFile &subtitle) { return !subtitle.is_selected || !subtitle.is_readable(); });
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
    // The choices at the time of the conversion were noted with it. After a change of container or
    // subtitles the old result no longer counts, even if its file still exists.
    if (!progress.work_files.is_converted(conversion_choices(progress)))
        return {};
    const QString path = postprocess_path(progress);
    return QFileInfo(path).isFile() ? path : QString();
}

QString file_to_deliver(const TProgressBloc &progress)
{
    const QString converted = converted_file(progress);
    // An empty path is returned on purpose where a conversion is needed but not made; the
    // unconverted workfile must not be delivered in its place.
    return !converted.isEmpty() || needs_conversion(progress) ? converted : obtain_temp(progress);
}

bool is_as_chosen(const DeliveredFile &file, const TProgressBloc &progress)
{
    // Subtitles are compared in two spellings, since either may be in the record.
    const bool is_same_film = file.streams == progress.stream_ids() && file.conversion == progress.conversion;
    return is_same_film && (file.subtitles == progress.subtitles_wanted || // as older versions noted them
                            file.subtitles == embedded_languages(progress));
}

QList<DeliveredFile> films_at_hand(const ItemRecord &record)
{
    QList<DeliveredFile> films = films_for(record);
    films.removeIf(std::not_fn(&DeliveredFile::is_there));
    return films;
}

bool holds_recording(const TProgressBloc &progress)
{
    return progress.work_files.is_recording() && !obtain_temp(progress).isEmpty();
}

QString sound_apart(const TProgressBloc &progress)
{
    return progress.work_files.has_sound_apart() ? file_of_sound(progress) : QString();
}

bool discard_work_files(TProgressBloc &progress)
{
    const QStringList files = list_temp_file(progress);
    // Files that can't be deleted are logged but forgotten all the same. The return value tells
    // whether there were any, not whether they are gone.
    delete_media(files);
    progress.work_files.forget();
    return !files.isEmpty();
}

bool note_download_begun(TProgressBloc &progress)
{
    QStringList files = list_temp_file(progress);
    // has_part_of asks about the previous run, so it comes before begin, which notes the new one.
    // A live stream can't be continued and starts afresh. Files that resisted deletion stay in the
    // list, and the result is then true.
    if (!progress.work_files.has_part_of(progress.stream_ids()) || progress.live_stream)
        files = delete_media(files);
    progress.work_files.begin(progress.stream_ids(), progress.live_stream);
    return !files.isEmpty();
}

bool is_recorded(const QString &path)
{
    return holds_media(start_of(path, longest_head));
}

QString own_file(const TProgressBloc &progress, const QString &named)
{
    // Only the file name is taken from outside; the folder is that of the workfile. For
    // "/w/abc.mp4", the name "/x/abc.f140.m4a" leads to "/w/abc.f140.m4a", while "abcd.mp4" is
    // refused because the dot has to follow "abc".
    const QFileInfo expected(progress.workfile_path);
    const QFileInfo made(expected.path() + u'/' + QFileInfo(named).fileName());
    const bool is_own = made.fileName().startsWith(expected.completeBaseName() + u'.');
    return is_own && made.isFile() ? made.filePath() : QString();
}

bool note_download(TProgressBloc &progress, const QString &path, const MediaReading &reading)
{
    if (!QFileInfo(path).isFile())
        return false;
    const QString extension = extension_of(path, reading);
    // The renaming comes before finish, so that work_files never tells of a finished file that
    // isn't at workfile_path.
    if (!take_as_workfile(progress, path, extension))
        return false;
    progress.work_files.finish(extension, reading);
    name_final_file_after_it(progress);
    return true;
}

bool note_cut_recording(TProgressBloc &progress)
{
    const auto size = [](const QString &path) { return QFileInfo(path).size(); };
    QStringList files = list_temp_file(progress);
    const QString sound = file_of_sound(progress);
    // What yt-dlp has merged of the two so far is less than they have.
    QStringList pictures = files;
    // Left out are the sound, unfinished ".temp." files and those that hold no more than a head.
    pictures.removeIf([&](const QString &path) {
        const QFileInfo file(path);
        return file == QFileInfo(sound) || file.fileName().contains(".temp."_L1) || !is_recorded(path);
    });
    // Only with both parts is the sound kept apart. Where the sound is all there is, files stays
    // complete and the sound itself can become the workfile.
    const bool is_apart = !sound.isEmpty() && !pictures.isEmpty();
    if (is_apart)
        files = pictures;
    const auto largest = std::ranges::max_element(files, {}, size);
    // Matroska takes whatever it holds, and is what the repacking makes of it.
    const auto extension = u"mkv"_s;
    // The order of the conditions matters: max_element gives end() for an empty list, which must
    // not be read, and the renaming is only tried on a file worth keeping.
    const bool is_kept =
        largest != files.end() && is_recorded(*largest) && take_as_workfile(progress, *largest, extension);
    if (!is_kept) {
        progress.work_files.forget();
        return false;
    }
    // The sound keeps its name with the stream id, by which sound_apart finds it later.
    progress.work_files.finish_cut(extension, is_apart);
    name_final_file_after_it(progress);
    return true;
}

QString conversion_choices(const TProgressBloc &progress)
{
    // QJsonObject orders its keys, so the same choices give the same text and can be compared as
    // strings.
    QJsonObject choices{{u"streams"_s, progress.stream_ids()}, {u"subtitles"_s, progress.subtitles_wanted}};
    progress.conversion.json_write(choices);
    return QString::fromUtf8(QJsonDocument(choices).toJson(QJsonDocument::Compact));
}

void choose_final_path(TProgressBloc &progress, const QString &path)
{
    if (std::exchange(progress.final_fqpath, path) != path)
        progress.final_name = TPath::ExtractFileNameNoExtension(path, Dot::Last);
}

void note_final_file(TProgressBloc &progress, const DeliveredFile &found)
{
    // The length has to be noted, as made_file and films_for take 0 for a file of an earlier
    // version.
    progress.deliveries.add({.path = progress.final_fqpath,
                             .streams = progress.stream_ids(),
                             .conversion = progress.conversion,
                             .subtitles = embedded_languages(progress),
                             .length = found.marks.size,
                             .marks = found.marks,
                             .sample = found.sample});
}

void note_delivery(TProgressBloc &progress, const DeliveredFile &arrived)
{
    // The path is set first, because note_final_file enters final_fqpath, not arrived.path.
    choose_final_path(progress, arrived.path);
    note_final_file(progress, arrived);
    // With this cleared, settle_move has nothing left to settle after the next start.
    progress.deliveries.moving_to.clear();
    // Other working files stay for another conversion; this one would pass for the next recording.
    if (progress.work_files.is_recording())
        delete_media(list_temp_file(progress));
    progress.work_files.deliver();
}

QString path_with_name(const QString &path, const QString &name)
{
    // The extension comes with its dot, which mid(1) drops: ".mp4" becomes "mp4".
    return TPath::media_file_path(TPath::ExtractDirectory(path), name,
                                  TPath::ExtractExtension(path, Dot::Last).mid(1));
}

void note_renaming(TProgressBloc &progress, const QString &old_path, const QString &path)
{
    progress.deliveries.rename(old_path, path);
    // An earlier delivery can be renamed without touching the name of the file that is chosen now.
    if (progress.final_fqpath == old_path)
        choose_final_path(progress, path);
}

void settle_move(TProgressBloc &progress, const QString &item_id)
{
    Deliveries &deliveries = progress.deliveries;
    if (deliveries.moving_to.isEmpty())
        return;
    // The note is taken out whatever the outcome, so a move is settled once.
    const QFileInfo target(std::exchange(deliveries.moving_to, {}));
    clear_placement({.target = target.filePath(), .item_id = item_id});
    // A copy has the time of its source.
    const QString source = file_to_deliver(progress);
    // Size and time together tell a complete copy from one that was broken off. Where the source
    // has gone already, the size alone decides.
    const bool has_arrived = target.isFile() && target.size() == deliveries.moving_size &&
                             (source.isEmpty() || QFileInfo(source).lastModified() == target.lastModified());
    if (!has_arrived)
        return;
    // The source goes only now that the target is known to be complete; before this, it may be the
    // one whole copy.
    TFile::Delete(source, 0);
    note_delivery(progress, look_at({.path = target.filePath()}));
}

/*
 * Works out which streams a download takes and how its working and final files are called, on a
 * copy of the record that `plan` gives back. The streams come first, then a file that is already
 * there may override the working path. The final path comes last, because for a remux its
 * extension is asked of the record as changed by then.
 */
#include "engine/item/download_plan.h"

#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "engine/commands/ydl_command.h"
#include "engine/item/item_names.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_playlist_folder = 64;

// An empty type means that there is no such stream, so a codec that the page leaves out becomes
// "?" to stay distinct.
QString unknown_or(const QString &codec)
{
    return codec.isEmpty() ? u"?"_s : codec;
}

QString merged_extension(const QList<Tydl_stream_spec> &streams)
{
    // Needs at least one stream. Two of webm stay webm, mp4 followed by m4a gives mp4, and mp4
    // followed by webm gives mkv. The order counts: m4a followed by mp4 gives mkv, too.
    const QString first = streams.first().ext;
    const QString second = streams.last().ext;
    return first == second || (first == "mp4"_L1 && second == "m4a"_L1) ? first : u"mkv"_s;
}

void plan_streams(TProgressBloc &progress, const Tydl_meta_information &page, const QString &base_path)
{
    // Set aside, as the new list starts empty and takes over what was measured under the same
    // format id.
    const QList<TStreamState> before = std::exchange(progress.streams, {});
    progress.video_type.clear();
    progress.audio_type.clear();
    progress.live_stream = page.is_live;

    const QList<Tydl_stream_spec> streams = wanted_streams(page, progress);
    for (const Tydl_stream_spec &stream : streams) {
        progress.streams += TStreamState(base_path, stream);
        // Where the page names no size, or guesses it, the last run may have learned it.
        const auto known = std::ranges::find(before, stream.format_id, &TStreamState::stream_id);
        TStreamState &planned = progress.streams.last();
        if (known != before.end()) {
            planned.served_size = known->served_size;
            if (stream.filesize <= 0 && known->expected_size > 0)
                planned.expected_size = known->expected_size;
        }
        if (stream_has_video(stream))
            progress.video_type = unknown_or(stream.vcodec);
        if (stream_has_audio(stream))
            progress.audio_type = unknown_or(stream.acodec);
    }

    // The first case that fits wins, so a live page gets mkv however many streams it has. Without
    // any stream, a page of "mp3" gets an audio type alone, and a single film of "mp4" gets "?"
    // for both.
    QString extension = page.ext;
    if (page.is_live)
        extension = u"mkv"_s;
    else if (streams.size() > 1)
        extension = merged_extension(streams);
    else if (!streams.isEmpty())
        extension = streams.first().ext;
    else if (QStringList{u"mp3"_s, u"aac"_s, u"m4a"_s, u"ac3"_s, u"ogg"_s, u"flac"_s}.contains(extension))
        progress.audio_type = extension;
    else if (!page.is_playlist())
        progress.audio_type = progress.video_type = u"?"_s;
    progress.workfile_path =
        base_path + u'.' + (page.is_playlist() ? u"playlist"_s : media_extension(extension));
}

// Directly in the target folder, or in a folder of the playlist there.
QString final_path(const TProgressBloc &progress, const ItemPlace &place)
{
    const etarget_container container = progress.conversion.target_container;
    const QString extension =
        container == tgc_remux ? progress.own_extension() : possible_extensions(container).first();
    const QString playlist = TPath::MakeValidFileNameOnly(place.playlist_title, longest_playlist_folder);
    return TPath::media_file_path(TPath::Combine(place.target_folder, playlist), progress.final_name,
                                  extension);
}

// Where it has arrived, unless it has gone and is to come once more.
bool keeps_path(const TProgressBloc &progress)
{
    const DeliveredFile *file = progress.delivered_file();
    return file && (file->is_there || progress.wish == Wish::rest);
}

} // namespace

TProgressBloc plan(const Tydl_meta_information &page, TProgressBloc progress, const ItemPlace &place)
{
    const WorkFiles &files = progress.work_files;
    const bool is_delivered = keeps_path(progress);
    const QString base_path = TPath::Combine(place.working_folder, place.item_id);

    if (!files.is_recorded()) // no choice changes what a recording is made of
        plan_streams(progress, page, base_path);
    if (files.has_file_of(progress.stream_ids()))
        progress.workfile_path = base_path + u'.' + media_extension(files.extension());

    // Only the file names are compared: a file delivered as B/film.mp4 stays there when the plan
    // says A/film.mp4, but a plan of A/other.mp4 takes its place.
    const QString path = final_path(progress, place);
    // The user may have put it into another folder.
    const bool stays =
        is_delivered && TPath::ExtractFileName(progress.final_fqpath) == TPath::ExtractFileName(path);
    if (!stays)
        progress.final_fqpath = path;
    return progress;
}

void plan_final_path(TProgressBloc &progress, const ItemPlace &place)
{
    // Unlike `plan`, this keeps the path of a delivered file even if its name would now be
    // another.
    if (!keeps_path(progress))
        progress.final_fqpath = final_path(progress, place);
}

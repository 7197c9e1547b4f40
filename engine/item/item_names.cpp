#include "engine/item/item_names.h"

#include "core/log/log.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/path_rules.h"
#include "core/paths/valid_names.h"
#include "engine/commands/ydl_command.h"

#include <QRegularExpression>
#include <QSet>
#include <QUrlQuery>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_playlist_folder = 64;
constexpr qsizetype longest_playlist_name = 32;
constexpr qsizetype longest_name = 200; // file systems take some more

QString unknown_or(const QString &codec)
{
    return codec.isEmpty() ? u"?"_s : codec;
}

QString merged_extension(const QList<Tydl_stream_spec> &streams)
{
    const QString first = streams.first().ext;
    const QString second = streams.last().ext;
    return first == second || (first == "mp4"_L1 && second == "m4a"_L1) ? first : u"mkv"_s;
}

// The signs that file names replace; those inside a word keep its letters and digits apart.
QStringView without_outer_signs(QStringView word)
{
    const auto is_sign = [](QChar character) { return TPath::HomoglyphForFileName(character) != character; };
    while (!word.isEmpty() && is_sign(word.front()))
        word = word.sliced(1);
    while (!word.isEmpty() && is_sign(word.back()))
        word.chop(1);
    return word;
}

} // namespace

QString suggest_reasonable_name(const QString &full_name, qsizetype max_length, bool is_playlist)
{
    static const QRegularExpression blanks(u"[ \\r\\n\\t]+"_s);
    const QStringList words = full_name.split(blanks, Qt::SkipEmptyParts);
    if (words.size() < 2)
        return words.value(0).left(max_length);

    QString name = words.first();
    for (const QString &word : words.mid(1)) {
        if (name.size() >= max_length)
            break;
        const QStringView bare = without_outer_signs(word);
        if (!bare.isEmpty())
            name.append(u' ').append(bare);
        if (bare.size() < word.size() && is_playlist && name.size() > 11)
            break; // what follows tells of the site more often than of the playlist
    }
    return name;
}

QString name_from_page(const Tydl_meta_information &information)
{
    const qsizetype max_length = information.is_playlist() ? longest_playlist_name : longest_name;
    QStringList candidates{information.fulltitle, information.title, information.alt_title};
    const auto query = QUrlQuery(QUrl(information.webpage_url)).queryItems(QUrl::FullyDecoded);
    for (const auto &item : query)
        candidates += item.second;
    for (const auto &item : query)
        candidates += item.first;
    if (!information.id.isEmpty())
        candidates += information.extractor_key + u'_' + information.id;
    for (const QString &candidate : candidates) {
        const QString name = suggest_reasonable_name(candidate, max_length, information.is_playlist());
        if (!name.isEmpty())
            return name;
    }
    log_event(LK_WARNING, u"destination name can't be empty: setting 'Generic Playlist'"_s);
    return u"Generic Playlist"_s;
}

QString media_extension(const QString &from_page)
{
    static const QSet<QString> known{
        u"3gp"_s,  u"aac"_s,  u"ac3"_s,  u"aiff"_s, u"asf"_s,  u"avi"_s,  u"f4v"_s, u"flac"_s,
        u"flv"_s,  u"m2ts"_s, u"m4a"_s,  u"m4b"_s,  u"m4v"_s,  u"mka"_s,  u"mkv"_s, u"mov"_s,
        u"mp3"_s,  u"mp4"_s,  u"mpeg"_s, u"mpg"_s,  u"mts"_s,  u"oga"_s,  u"ogg"_s, u"ogv"_s,
        u"opus"_s, u"ts"_s,   u"vob"_s,  u"wav"_s,  u"weba"_s, u"webm"_s, u"wma"_s, u"wmv"_s,
        u"gif"_s,  u"jpg"_s,  u"jpeg"_s, u"png"_s,  u"webp"_s};
    return known.contains(from_page) ? from_page : u"unknown_video"_s;
}

QString compute_final_path(const TProgressBloc &progress, const ItemPlace &place)
{
    QString extension;
    switch (progress.conversion.target_container) {
    case tgc_mp4:
    case tgc_mkv:
    case tgc_mov:
    case tgc_mp3:
        extension = possible_extensions(progress.conversion.target_container).first();
        break;
    default:
        const QString &path =
            progress.final_fqpath.isEmpty() ? progress.workfile_path : progress.final_fqpath;
        extension = TPath::ExtractExtension(path, TPath::Dot::Last).mid(1);
    }
    const QString playlist = TPath::MakeValidFileNameOnly(place.playlist_title, longest_playlist_folder);
    return TPath::media_file_path(TPath::Combine(place.target_folder, playlist), progress.final_name,
                                  extension);
}

bool preset_format(TProgressBloc &progress, const Tydl_meta_information &information, const ItemPlace &place,
                   const QDateTime &now)
{
    const QList<TStreamState> before = progress.streams;
    progress.start_run(now);
    progress.live_stream = information.is_live;
    if (progress.request.url.isEmpty())
        progress.request.url = information.webpage_url;

    const QString base_path = TPath::Combine(place.working_folder, place.item_id);
    const QList<Tydl_stream_spec> streams = wanted_streams(information, progress);
    for (const Tydl_stream_spec &stream : streams) {
        progress.streams += TStreamState(base_path, stream);
        // Where the page names no size, the last run may have learned it.
        const auto known = std::ranges::find(before, stream.format_id, &TStreamState::stream_id);
        if (progress.streams.last().expected_size <= 0 && known != before.end())
            progress.streams.last().expected_size = known->expected_size;
        if (stream_has_video(stream))
            progress.video_type = unknown_or(stream.vcodec);
        if (stream_has_audio(stream))
            progress.audio_type = unknown_or(stream.acodec);
    }

    QString extension = information.ext;
    if (information.is_live)
        extension = u"mkv"_s;
    else if (streams.size() > 1)
        extension = merged_extension(streams);
    else if (!streams.isEmpty())
        extension = streams.first().ext;
    else if (QStringList{u"mp3"_s, u"aac"_s, u"m4a"_s, u"ac3"_s, u"ogg"_s, u"flac"_s}.contains(extension))
        progress.audio_type = extension;
    else if (!information.is_playlist())
        progress.audio_type = progress.video_type = u"?"_s;
    const bool has_media = !extension.isEmpty() || information.is_playlist();
    progress.workfile_path =
        base_path + u'.' + (information.is_playlist() ? u"playlist"_s : media_extension(extension));

    if (progress.final_name.isEmpty())
        progress.final_name = name_from_page(information);
    progress.final_fqpath.clear();
    progress.final_fqpath = compute_final_path(progress, place);
    return has_media;
}

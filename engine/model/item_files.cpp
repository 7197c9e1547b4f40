#include "engine/model/item_files.h"

#include "core/files/file_content.h"
#include "core/paths/path_parts.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// A smaller file is what a failed run left.
constexpr qint64 smallest_final_file = 101;

QString first_file(const QStringList &paths)
{
    const auto found =
        std::ranges::find_if(paths, [](const QString &path) { return QFileInfo(path).isFile(); });
    return found == paths.end() ? QString() : *found;
}

QStringList with_extensions(const QString &path, QStringList extensions)
{
    for (QString &extension : extensions)
        extension = TPath::ChangeExtension(path, u'.' + extension, TPath::Dot::Last);
    return extensions;
}

// What yt-dlp may have made of a working file with that extension.
QStringList merged_extensions(const QString &extension, etarget_container container)
{
    if (extension == "mkv"_L1 || extension == "m4a"_L1)
        return {u"webm"_s, u"mp4"_s};
    if (extension == "webm"_L1)
        return {u"mkv"_s, u"mp4"_s};
    if (extension != "mp4"_L1)
        return {};
    if (container == tgc_mp3)
        return {u"m4a"_s, u"mkv"_s, u"webm"_s};
    return {u"mkv"_s, u"webm"_s};
}

} // namespace

QString download_file(const TStreamState &stream)
{
    // Both come from a page.
    if (stream.stream_id.contains(u'/') || stream.ext.contains(u'/'))
        return {};
    const QString of_stream = stream.local_basepath + ".f"_L1 + stream.stream_id + u'.' + stream.ext;
    const QString alone = stream.local_basepath + u'.' + stream.ext;
    return first_file({of_stream + ".part"_L1, alone + ".part"_L1, of_stream, alone});
}

bool have_final_file(TProgressBloc &progress)
{
    const QString path = progress.final_fqpath;
    QFileInfo file(path);
    if (!file.isFile()) {
        const etarget_container container = progress.conversion.target_container;
        if ((container != tgc_remux && container != tgc_mkv) || path.isEmpty() || file.isDir())
            return false;
        const QString found = first_file(with_extensions(path, possible_extensions(container)));
        if (found.isEmpty())
            return false;
        progress.final_fqpath = found;
        file.setFile(found);
    }
    return file.size() >= smallest_final_file;
}

qint64 final_file_size(const TProgressBloc &progress)
{
    return QFileInfo(progress.final_fqpath).size();
}

QString obtain_temp(TProgressBloc &progress)
{
    QString path = progress.workfile_path;
    if (QFileInfo(path).isFile())
        return path;
    const QString extension = TPath::ExtractExtension(path, TPath::Dot::Last).mid(1).toLower();
    const QStringList merged = merged_extensions(extension, progress.conversion.target_container);
    QString found = first_file(with_extensions(path, merged));
    if (found.isEmpty())
        return first_file({path + ".part"_L1});
    progress.workfile_path = found;
    return found;
}

QStringList list_temp_file(const TProgressBloc &progress, bool include_workfile)
{
    QStringList files;
    for (const TStreamState &stream : progress.streams)
        files += download_file(stream);
    if (include_workfile)
        files += first_file({progress.workfile_path});
    files.removeAll(QString());
    return files;
}

bool is_available(const TSubtitleFile &subtitle, qint64 now)
{
    if (subtitle.is_online(now))
        return true;
    // A site that refuses may answer with a page or with JSON, which then lies in place of the subtitle.
    const std::optional<QByteArray> start = TFile::ReadRawByteStringFile(subtitle.fq_path, 5);
    return start && start->size() == 5 && !start->startsWith('<') && !start->startsWith('{');
}

eydl_subtitle_state subtitle_state(const TSubtitleFile &subtitle, qint64 now)
{
    if (is_available(subtitle, now))
        return subtitle.is_online(now) ? ysubs_online : ysubs_available;
    switch (subtitle.download_res) {
    case 0:
        return ysubs_online;
    case 1:
        return ysubs_downloading;
    default:
        return ysubs_unavailable;
    }
}

QList<TSubtitleFile> subtitle_list_available(const TProgressBloc &progress, bool all, qint64 now)
{
    QList<TSubtitleFile> subtitles;
    std::ranges::copy_if(progress.subtitles, std::back_inserter(subtitles),
                         [&](const TSubtitleFile &subtitle) {
                             return (all || subtitle.is_selected) && is_available(subtitle, now);
                         });
    return subtitles;
}

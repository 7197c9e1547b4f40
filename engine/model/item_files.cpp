/*
 * Finds what the disk holds of a download by building file names from the record and looking for
 * them. What concerns a stream goes through download_file, which prefers a partial file to a
 * finished one. For the delivered file, look_at asks the disk and returns an updated record;
 * have_final_file and final_file_size then read such a record without touching the disk. Subtitles
 * are judged by the first bytes of their files, before the recorded result counts.
 */
#include "engine/model/item_files.h"

#include "core/files/directory.h"
#include "core/files/file_content.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

QString first_file(const QStringList &paths)
{
    const auto found =
        std::ranges::find_if(paths, [](const QString &path) { return QFileInfo(path).isFile(); });
    return found == paths.end() ? QString() : *found;
}

} // namespace

// With base "a", id "137" and ext "mp4" it tries a.f137.mp4.part, a.mp4.part, a.f137.mp4, a.mp4.
// The partial names have to come first, as has_all_streams takes a stream for finished when the
// name found doesn't end in ".part". A slash in id or ext would lead into another folder, so it
// gives an empty name.
QString download_file(const TStreamState &stream)
{
    // Both come from a page.
    if (stream.stream_id.contains(u'/') || stream.ext.contains(u'/'))
        return {};
    const QString of_stream = stream.local_basepath + ".f"_L1 + stream.stream_id + u'.' + stream.ext;
    const QString alone = stream.local_basepath + u'.' + stream.ext;
    return first_file({of_stream + ".part"_L1, alone + ".part"_L1, of_stream, alone});
}

// True for a record without streams.
bool has_all_streams(const TProgressBloc &progress)
{
    return std::ranges::all_of(progress.streams, [](const TStreamState &stream) {
        const QString file = download_file(stream);
        return !file.isEmpty() && !file.endsWith(".part"_L1);
    });
}

qint64 kept_size(const TStreamState &stream)
{
    const QFileInfo base(stream.local_basepath);
    const QString of_stream = u".f%1.%2.part-Frag"_s.arg(stream.stream_id, stream.ext);
    const QString alone = u".%1.part-Frag"_s.arg(stream.ext);
    qint64 pieces = 0;
    // The pattern also lets through pieces of other streams with this base, so the ending of each
    // name is compared below.
    for (const QString &piece : TDirectory::GetFiles(base.path(), base.fileName() + ".*.part-Frag*"_L1)) {
        const QString ending = QFileInfo(piece).fileName().sliced(base.fileName().size());
        if (ending.startsWith(of_stream) || ending.startsWith(alone))
            pieces += QFileInfo(piece).size();
    }
    return std::max(pieces, QFileInfo(download_file(stream)).size()); // which may be of some of them
}

bool have_final_file(const TProgressBloc &progress)
{
    const DeliveredFile *file = progress.delivered_file();
    return file && file->is_there;
}

qint64 final_file_size(const TProgressBloc &progress)
{
    return have_final_file(progress) ? progress.delivered_file()->marks.size : 0;
}

FileMarks marks_of(const QFileInfo &file)
{
    const QDateTime created = file.birthTime();
    // 0 stands for a file system that doesn't tell when a file was created.
    return {.size = file.size(),
            .modified = file.lastModified().toMSecsSinceEpoch(),
            .created = created.isValid() ? created.toMSecsSinceEpoch() : 0};
}

DeliveredFile look_at(DeliveredFile file)
{
    const QFileInfo found(file.path);
    file.is_there = found.isFile();
    // Marks and sample stay as they were, so that a file found later can still be compared with
    // them.
    if (!file.is_there)
        return file;
    // Stores the new marks and keeps the old ones for the comparison below.
    const FileMarks known = std::exchange(file.marks, marks_of(found));
    QFile content(file.path);
    // A record without a sample gets one even where its marks haven't changed.
    if ((file.marks != known || file.sample.isEmpty()) && content.open(QIODevice::ReadOnly)) {
        const QByteArray sample = TFile::read_sample(content, 1 << 14, 4);
        file.sample = QString::fromLatin1(QCryptographicHash::hash(sample, QCryptographicHash::Sha1).toHex());
    }
    return file;
}

bool is_same_file(const DeliveredFile &known, const DeliveredFile &found)
{
    // Once there is a sample the marks no longer count, so a copy with another date is still the
    // same file.
    return known.sample.isEmpty() ? known.marks == found.marks : known.sample == found.sample;
}

QByteArray start_of(const QString &path, qint64 size)
{
    return TFile::ReadRawByteStringFile(path, size).value_or(QByteArray());
}

QString obtain_temp(const TProgressBloc &progress)
{
    const bool is_whole = progress.work_files.has_file_of(progress.stream_ids());
    return is_whole ? first_file({progress.workfile_path}) : QString();
}

QStringList list_temp_file(const TProgressBloc &progress, bool include_workfile)
{
    // Subtitles may be on their way while a download begins.
    static const QRegularExpression no_media(
        uR"(\.(info|summary|progress|damaged|rawlog|m3u8?|(vtt|srt|ass|ssa|ttml|dfxp|tt|xml)(\.part)?)$)"_s);
    if (progress.workfile_path.isEmpty())
        return {};
    const QFileInfo workfile(progress.workfile_path);
    const QString id = workfile.completeBaseName();
    // For a working file 12.mp4 this finds 12.f137.mp4 and 12_postprocess.mp4, but not 123.mp4,
    // which belongs to another download.
    QStringList files = TDirectory::GetFiles(workfile.path(), id + "[._]*"_L1);
    files.removeIf([&](const QString &path) {
        const QString name = QFileInfo(path).fileName();
        const bool is_media = name.startsWith(id + u'.') || name.startsWith(id + "_postprocess."_L1);
        // The endings are matched at the end of the name: 12.en.vtt.part is left out,
        // 12.f137.mp4.part stays.
        return !is_media || name.contains(no_media) || (!include_workfile && name == workfile.fileName());
    });
    return files;
}

bool is_available(const TSubtitleFile &subtitle)
{
    // A site that refuses may answer with a page or with JSON, which then lies in place of the subtitle.
    const QByteArray start = start_of(subtitle.fq_path);
    // A missing or unreadable file gives an empty start and fails by its size.
    return start.size() >= 5 && !is_web_page(start) && !start.startsWith('{');
}

eydl_subtitle_state subtitle_state(const TSubtitleFile &subtitle)
{
    // A usable file on disk outweighs whatever result was recorded.
    if (is_available(subtitle))
        return ysubs_available;
    switch (subtitle.download_res) {
    case 0:
        return ysubs_online;
    case 1:
        return ysubs_downloading;
    default:
        return ysubs_unavailable;
    }
}

QList<TSubtitleFile> subtitle_list_available(const TProgressBloc &progress, bool all)
{
    QList<TSubtitleFile> subtitles;
    std::ranges::copy_if(progress.subtitles, std::back_inserter(subtitles),
                         [&](const TSubtitleFile &subtitle) {
                             // The selection is asked first, which spares reading files that
                             // aren't wanted.
                             return (all || subtitle.is_selected) && is_available(subtitle);
                         });
    return subtitles;
}

qsizetype subtitle_count_available(const TProgressBloc &progress, bool all)
{
    return subtitle_list_available(progress, all).size();
}

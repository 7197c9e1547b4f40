#include "engine/item/stream_pieces.h"

#include "core/files/directory.h"
#include "engine/model/item_files.h"

#include <QFile>
#include <QRegularExpression>
#include <QSet>

using namespace Qt::StringLiterals;

namespace {

// Of "id.mp4", "id.mp4.part" is the joined file, "id.mp4.ytdl" the note, and "id.mp4.part-Frag7" a piece.
QStringList files_of(const QString &folder, const QString &id, const QString &ending)
{
    return TDirectory::GetFiles(folder, id + ".*"_L1 + ending);
}

} // namespace

bool forget_joined_pieces(const QString &folder, const QString &id, bool has_all_streams)
{
    static const QRegularExpression ending(uR"(\.(ytdl|part-Frag[^/]*)$)"_s);
    static const QRegularExpression useless(uR"(\.(ytdl|part-Frag\d{1,9}(\.part)?)$)"_s); // of a plain yt-dlp
    const QStringList files = files_of(folder, id, {});
    // What has come by half may be a web page, with which the stream was joined.
    const bool are_whole = has_all_streams && std::ranges::none_of(files, [](const QString &path) {
                               return path.contains(".part-Frag"_L1) && path.endsWith(".part"_L1);
                           });
    QSet<QString> joined;
    for (const QString &path : files) {
        const qsizetype stem = path.indexOf(ending);
        if (stem < 0)
            continue;
        joined += path.first(stem) + ".part"_L1;
        if (!are_whole)
            joined += path.first(stem);
    }

    // The joined files first: the others tell that they are such.
    const QStringList stale = joined.values() + files.filter(useless);
    return std::ranges::all_of(
        stale, [](const QString &path) { return QFile::remove(path) || !QFile::exists(path); });
}

void remove_joined_pieces(const QString &folder, const QString &id)
{
    bool is_whole = true;
    for (const QString &path : files_of(folder, id, u".part-Frag*"_s))
        if (is_web_page(start_of(path))) {
            QFile::rename(path, path + ".part"_L1); // as if it had come by half
            is_whole = false;
        }
    if (is_whole)
        remove_pieces(folder, id);
}

QByteArray page_among_pieces(const QString &folder, const QString &id)
{
    const QStringList pages = files_of(folder, id, u".part-Frag*.part"_s);
    return pages.isEmpty() ? QByteArray() : start_of(pages.first());
}

void remove_pieces(const QString &folder, const QString &id)
{
    for (const QString &path : files_of(folder, id, u".part-Frag*"_s))
        QFile::remove(path);
}

#include "engine/item/stream_pieces.h"

#include "engine/model/item_files.h"

#include <QDir>
#include <QRegularExpression>
#include <QSet>

using namespace Qt::StringLiterals;

namespace {

// Of "id.mp4", "id.mp4.part" is the joined file, "id.mp4.ytdl" the note, and "id.mp4.part-Frag7" a piece.
QStringList files_of(const QDir &folder, const QString &id, const QString &ending)
{
    return folder.entryList({id + ".*"_L1 + ending}, QDir::Files, QDir::Unsorted);
}

} // namespace

bool forget_joined_pieces(const QString &folder_path, const QString &id, bool has_all_streams)
{
    static const QRegularExpression ending(uR"(\.(ytdl|part-Frag[^/]*)$)"_s);
    static const QRegularExpression useless(uR"(\.(ytdl|part-Frag\d{1,9}(\.part)?)$)"_s); // of a plain yt-dlp
    QDir folder(folder_path);
    const QStringList files = files_of(folder, id, {});
    // What has come by half may be a web page, with which the stream was joined.
    const bool are_whole = has_all_streams && std::ranges::none_of(files, [](const QString &name) {
                               return name.contains(".part-Frag"_L1) && name.endsWith(".part"_L1);
                           });
    QSet<QString> joined;
    for (const QString &name : files) {
        const qsizetype stem = name.indexOf(ending);
        if (stem < 0)
            continue;
        joined += name.first(stem) + ".part"_L1;
        if (!are_whole)
            joined += name.first(stem);
    }

    // The joined files first: the others tell that they are such.
    const QStringList stale = joined.values() + files.filter(useless);
    return std::ranges::all_of(
        stale, [&](const QString &name) { return folder.remove(name) || !folder.exists(name); });
}

void remove_joined_pieces(const QString &folder_path, const QString &id)
{
    QDir folder(folder_path);
    bool is_whole = true;
    for (const QString &name : files_of(folder, id, u".part-Frag*"_s))
        if (is_web_page(start_of(folder.filePath(name)))) {
            folder.rename(name, name + ".part"_L1); // as if it had come by half
            is_whole = false;
        }
    if (is_whole)
        remove_pieces(folder_path, id);
}

QByteArray page_among_pieces(const QString &folder_path, const QString &id)
{
    const QDir folder(folder_path);
    const QStringList pages = files_of(folder, id, u".part-Frag*.part"_s);
    return pages.isEmpty() ? QByteArray() : start_of(folder.filePath(pages.first()));
}

void remove_pieces(const QString &folder_path, const QString &id)
{
    QDir folder(folder_path);
    for (const QString &name : files_of(folder, id, u".part-Frag*"_s))
        folder.remove(name);
}

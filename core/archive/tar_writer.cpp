/*
 * Gathers entries from memory and from disk, then streams each one as headers, content and zeros
 * up to the next block. Adding a file notes only its path, size and attributes; its content is
 * opened in build(), so the file must still be there then, with the same size. The helpers report
 * trouble by exceptions, which build() turns into error_ and a negative result. write_entry() also
 * records in the entry where its headers start and how long they are, and build() needs that
 * length for its progress.
 */
#include "core/archive/tar_writer.h"

#include "core/archive/tar_header.h"
#include "core/files/file_stream.h"
#include "core/paths/path_join.h"
#include "core/streams/align_up.h"
#include "core/streams/stream_io.h"

#include <QBuffer>
#include <QDir>

#include <sys/stat.h>

using namespace Qt::StringLiterals;
using enum ETarFileType;

namespace {

// Also the distance between two questions to the callback within one file.
constexpr qint64 piece_size = 4 << 20;
// Two blocks of zeros mark the end of a tar archive.
constexpr qint64 end_size = 2 * tar_block_size;

// Symbolic links need no case, because the mode comes from stat(), which follows them.
ETarFileType type_of(mode_t mode)
{
    switch (mode & S_IFMT) {
    case S_IFDIR:
        return tarfiletype_directory;
    case S_IFIFO:
        return tarfiletype_pipe;
    case S_IFCHR:
        return tarfiletype_chardevice;
    case S_IFBLK:
        return tarfiletype_blockdevice;
    default:
        return tarfiletype_regular;
    }
}

void write(QIODevice &archive, QByteArrayView bytes)
{
    // A short write counts as a failure too, since the archive would go on at a wrong offset.
    if (archive.write(bytes.data(), bytes.size()) != bytes.size())
        throw EWriteError(archive.errorString().toStdString());
}

void fill_block(QIODevice &archive, qint64 used)
{
    // With blocks of 512 bytes, 700 used bytes get 324 zeros; 1024 or 0 get none.
    write(archive, QByteArray(align_up(used, tar_block_size) - used, '\0'));
}

// Only what has a content is opened: a pipe would keep us waiting, and a device never end.
std::unique_ptr<QIODevice> open_content(const TTarBallItem &entry)
{
    if (entry.file_type == tarfiletype_regular && !entry.local_path.isEmpty()) {
        auto file = std::make_unique<TZemFileStream>(entry.local_path);
        if (!file->isOpen())
            throw EReadError(file->errorString().toStdString());
        return file;
    }
    auto bytes = std::make_unique<QBuffer>();
    bytes->setData(entry.data);
    bytes->open(QIODevice::ReadOnly);
    return bytes;
}

void write_entry(QIODevice &archive, TTarBallItem &entry, const std::function<bool(qint64 copied)> &may_go_on)
{
    // The content is opened and the headers are built before anything is written, so a file that
    // can't be opened leaves no header without content behind.
    const std::unique_ptr<QIODevice> content = open_content(entry);
    const QByteArray headers = tar_headers(entry);
    entry.header_start = archive.pos();
    entry.headers_size = headers.size();
    write(archive, headers);
    if (entry.is_directory())
        return;

    // The size is compared before each piece, because the header has already promised it. An entry
    // of 10 MiB goes out as 4, 4 and 2 MiB, with questions at 0, 4 and 8; an empty one asks
    // nothing.
    for (qint64 copied = 0; copied < entry.size && content->size() == entry.size; copied += piece_size) {
        if (!may_go_on(copied))
            throw EWriteError("Cancelled");
        write(archive, check_read(*content, std::min(piece_size, entry.size - copied)));
    }
    // Catches a file that grew or shrank, and also an entry whose size was set to something other
    // than the length of its data.
    if (content->size() != entry.size)
        throw EReadError("Its size has changed");
    fill_block(archive, entry.size);
}

} // namespace

TTarBallItem TTarballWriter::new_entry(const QString &archive_name) const
{
    // For a file the mode, owner ids and times are replaced afterwards, but the user and group
    // names remain those of the defaults.
    return {.archive_path = archive_name.toUtf8(),
            .mode = defaults.mode,
            .uid = defaults.uid,
            .gid = defaults.gid,
            .user_name = defaults.user_name,
            .group_name = defaults.group_name,
            .mtime = QDateTime::currentDateTimeUtc()};
}

TTarBallItem *TTarballWriter::add_data(const QByteArray &data, const QString &archive_name)
{
    TTarBallItem entry = new_entry(archive_name);
    entry.data = data;
    entry.size = data.size();
    return entries_.Add(entry);
}

TTarBallItem *TTarballWriter::add_text(const QString &text, const QString &archive_name)
{
    return add_data(text.toUtf8(), archive_name);
}

std::optional<TTarBallItem> TTarballWriter::entry_for_file(const QString &file_path,
                                                           const QString &archive_name) const
{
    struct stat status;
    if (::stat(QFile::encodeName(file_path).constData(), &status) != 0)
        return {};
    const QFileInfo file(file_path);
    TTarBallItem entry = new_entry(archive_name);
    entry.local_path = file.absoluteFilePath();
    entry.file_type = type_of(status.st_mode);
    // What stat() gives as the size of a folder or a device is no content to be archived, and a
    // header with it would promise bytes that never come.
    entry.size = entry.file_type == tarfiletype_regular ? status.st_size : 0;
    entry.uid = status.st_uid;
    entry.gid = status.st_gid;
    // A file without a single permission bit keeps the default mode.
    if (const mode_t permissions = status.st_mode & 0777)
        entry.mode = permissions;
    entry.mtime = file.lastModified();
    entry.ctime = file.birthTime();
    entry.atime = file.lastRead();
    if (archive_name.isEmpty()) {
        const QString name = QDir::cleanPath(TPath::Relativise(defaults.base_path, entry.local_path));
        // cleanPath() leaves no slash at the end, so a folder gets exactly one. An empty name
        // becomes ".", and for a folder "./".
        entry.archive_path = (name.isEmpty() ? "." : name.toUtf8()) + (entry.is_directory() ? "/" : "");
    }
    return entry;
}

// False when it was cancelled.
bool TTarballWriter::add_tree(const QString &file_path, const QString &archive_name,
                              const TExtractCB &progress)
{
    const std::optional<TTarBallItem> entry = entry_for_file(file_path, archive_name);
    if (!entry)
        return true;
    entries_.Add(*entry);
    if (progress && !progress(*entry, count(), data_size()))
        return false;
    if (!entry->is_directory())
        return true;

    // "backup" and "backup/" both lead to "backup/x".
    const QString folder_name = archive_name.endsWith(u'/') ? archive_name : archive_name + u'/';
    // Without symbolic links the recursion can't run in circles. Pipes, sockets and devices below
    // a folder are left out as well, since QDir lists them only with QDir::System. Sorting by name
    // keeps the order of entries stable.
    const auto wanted = QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoSymLinks | QDir::NoDotAndDotDot;
    for (const QFileInfo &child : QDir(file_path).entryInfoList(wanted, QDir::Name)) {
        // An empty name is handed down as empty, so that each child is named from base_path by
        // itself.
        const QString name = archive_name.isEmpty() ? QString() : folder_name + child.fileName();
        if (!add_tree(child.filePath(), name, progress))
            return false;
    }
    return true;
}

TTarBallItem *TTarballWriter::add_file(const QString &file_path, const QString &archive_name,
                                       const TExtractCB &progress)
{
    const int index = count();
    add_tree(file_path, archive_name, progress);
    // The file itself is added first, so it should stand at the old count. If its name was taken,
    // one of its children or nothing is there, which the comparison of paths finds out. After a
    // cancel, what was collected stays.
    const bool added =
        index < count() && QFileInfo(entries_.items()[index].local_path) == QFileInfo(file_path);
    return added ? &entries_.items()[index] : nullptr;
}

qint64 TTarballWriter::total_size() const
{
    qint64 size = end_size;
    for (const TTarBallItem &entry : entries_.items())
        size += tar_headers_size(entry) + entry.padded_size();
    return size;
}

int TTarballWriter::build(QIODevice &archive, const TExtractCB &progress)
{
    error_.clear();
    const qint64 total = progress ? total_size() : 0;
    int written = 0;
    const auto tell = [&](qint64 done) {
        // When all entries are written, `written` equals the count, so the last entry is named
        // again. Without entries there is none to name, and the callback isn't called.
        return !progress || count() == 0 ||
               progress(entries_.items()[std::min(written, count() - 1)], done, total);
    };
    try {
        // An archive may start behind other data: from position 100, 412 zeros lead to the next
        // block.
        fill_block(archive, archive.pos());
        qint64 done = 0;
        for (TTarBallItem &entry : entries_.items()) {
            write_entry(archive, entry, [&](qint64 copied) { return tell(done + copied); });
            // Has to follow write_entry(), which sets headers_size.
            done += entry.headers_size + entry.padded_size();
            ++written;
        }
        // The answer isn't used from here on: with all entries written, nothing is left to cancel.
        tell(done);
        write(archive, QByteArray(end_size, '\0'));
        tell(done + end_size);
        return written;
    } catch (const std::runtime_error &error) {
        error_ = QString::fromUtf8(error.what());
        tell(-(written + 1));
        // If the third entry fails, two are written and the result is -3. The 1 keeps a failure at
        // the first entry apart from the 0 of an empty archive.
        return -(written + 1);
    }
}

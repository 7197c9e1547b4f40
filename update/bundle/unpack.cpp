#include "update/bundle/unpack.h"

#include "core/archive/gzip_stream.h"
#include "core/archive/tar_reader.h"
#include "core/archive/xz_reader.h"
#include "core/files/descriptor.h"
#include "core/files/directory.h"
#include "core/files/file_operations.h"

#include <QDir>
#include <QScopeGuard>

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

bool is_folder(const QFileInfo &entry)
{
    return entry.isDir() && !entry.isSymLink();
}

// 0, or the number of the error. A folder and a file can't replace each other, so those change places.
int replace(const QString &from, const QString &to)
{
    if (const int error = TFile::Rename_err(from, to); error != ENOTDIR && error != EISDIR)
        return error;
    const int result =
        ::renameat2(AT_FDCWD, QFile::encodeName(from), AT_FDCWD, QFile::encodeName(to), RENAME_EXCHANGE);
    return result == 0 ? 0 : errno;
}

int move_content(const QString &from, const QString &to)
{
    for (const QFileInfo &entry :
         QDir(from).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
        const QString target = to + u'/' + entry.fileName();
        const int error = is_folder(entry) && is_folder(QFileInfo(target))
                              ? move_content(entry.filePath(), target)
                              : replace(entry.filePath(), target);
        if (error != 0)
            return error;
    }
    return 0;
}

int write_to_disk(const QString &folder)
{
    const Descriptor opened(::open(QFile::encodeName(folder), O_RDONLY | O_CLOEXEC));
    return opened && ::syncfs(opened.get()) == 0 ? 0 : errno;
}

// Empty, or what went wrong.
QString unpack(QIODevice &stream, const QString &folder)
{
    // Always the same name, so that what a killed run has left goes with the next.
    const QString unpacked = folder + "/.unpacking"_L1;
    TDirectory::DelTree(unpacked);
    const auto clean_up = qScopeGuard([&] { TDirectory::DelTree(unpacked); });

    TTarBallReader reader(stream);
    if (const ExtractResult result = reader.extract(unpacked); !result.complete())
        return result.problem();
    // A link has become an empty file, which must not take the place of a program.
    for (const TTarBallItem &entry : reader.entries().items())
        if (entry.file_type == ETarFileType::tarfiletype_symlink)
            return u"\"%1\" is a symbolic link"_s.arg(QFile::decodeName(entry.archive_path));
    int error = write_to_disk(unpacked);
    if (error == 0)
        error = move_content(unpacked, folder);
    return error == 0 ? QString() : qt_error_string(error);
}

} // namespace

bool unpack_update(const QString &archive, const QString &folder, const ObjectLog &log)
{
    const bool is_xz = archive.endsWith(".xz"_L1, Qt::CaseInsensitive);
    if (!is_xz && !archive.endsWith(".gz"_L1, Qt::CaseInsensitive)) {
        log.AddLog(LK_ERROR, u"untar: can't open tar archive from \"%s\""_s, archive);
        return false;
    }
    const auto stream = is_xz ? std::unique_ptr<QIODevice>(std::make_unique<TXZFileReaderStream>(archive))
                              : std::make_unique<TGzipStream>(archive);
    if (!stream->isOpen()) {
        log.AddLog(LK_ERROR,
                   is_xz ? u"untar: can't open XZ file stream from \"%s\""_s
                         : u"untar: can't open GZ file stream from \"%s\""_s,
                   archive);
        return false;
    }
    if (const QString problem = unpack(*stream, folder); !problem.isEmpty()) {
        log.AddLog(TLogEvent(LK_ERROR, u"untar: can't unpack tar archive \"%s\""_s, archive)
                       .AddLogText(u"%s"_s, problem));
        return false;
    }
    if (!TFile::Delete(archive, 200))
        log.AddLog(LK_WARNING, u"untar: can't cleanup tar archive \"%s\""_s, archive);
    return true;
}

#include "update/bundle/unpack.h"

#include "core/archive/gzip_stream.h"
#include "core/archive/tar_reader.h"
#include "core/archive/xz_reader.h"
#include "core/files/descriptor.h"
#include "core/files/directory.h"
#include "core/files/file_operations.h"

#include <QFile>
#include <QScopeGuard>

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>

using namespace Qt::StringLiterals;

namespace fs = std::filesystem;

namespace {

bool is_folder(const fs::path &path)
{
    std::error_code missing;
    return fs::symlink_status(path, missing).type() == fs::file_type::directory;
}

// A folder and a file can't replace each other, so those change places.
int replace(const fs::path &from, const fs::path &to)
{
    if (::rename(from.c_str(), to.c_str()) == 0)
        return 0;
    if (errno != ENOTDIR && errno != EISDIR)
        return errno;
    return ::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_EXCHANGE) == 0 ? 0 : errno;
}

// The names may be in any encoding.
int move_content(const fs::path &from, const fs::path &to)
{
    std::error_code failure;
    for (fs::directory_iterator entry(from, failure); !failure && entry != fs::directory_iterator();
         entry.increment(failure)) {
        const fs::path target = to / entry->path().filename();
        const int error = is_folder(entry->path()) && is_folder(target) ? move_content(entry->path(), target)
                                                                        : replace(entry->path(), target);
        if (error != 0)
            return error;
    }
    return failure.value();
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
    int error = write_to_disk(unpacked);
    if (error == 0)
        error = move_content(QFile(unpacked).filesystemFileName(), QFile(folder).filesystemFileName());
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

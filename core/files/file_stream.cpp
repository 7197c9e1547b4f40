#include "core/files/file_stream.h"

#include "core/paths/native_path.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

namespace {

QIODevice::OpenMode open_mode(EFileAccess access)
{
    switch (access) {
    case EFileAccess::no_access:
    case EFileAccess::read_attr_access:
    case EFileAccess::read_access:
        return QIODevice::ReadOnly;
    case EFileAccess::write_attr_access:
    case EFileAccess::write_access:
        return QIODevice::WriteOnly;
    default:
        return QIODevice::ReadWrite;
    }
}

std::unique_ptr<TZemFileStream> open_stream(QStringView path, const TFile::OpenOptions &options,
                                            bool buffered)
{
    std::unique_ptr<TZemFileStream> stream;
    if (buffered)
        stream = std::make_unique<TZEMCachedFileStream>(path, options);
    else
        stream = std::make_unique<TZemFileStream>(path, options);
    if (!stream->isOpen())
        stream.reset();
    return stream;
}

} // namespace

TZemFileStream::TZemFileStream(QStringView path, const TFile::OpenOptions &options, OpenMode buffering)
    : path_(TPath::path_text(TPath::native_path_or_none(path))),
      delete_on_close_(options.flags.contains(EFileFlags::flag_delete_on_close))
{
    Descriptor file = TFile::Open(path, options);
    if (file) {
        open(file.release(), open_mode(options.access) | buffering, AutoCloseHandle);
    } else {
        last_error_ = errno;
        setErrorString(qt_error_string(last_error_));
    }
}

TZemFileStream TZemFileStream::CreateToWrite(QStringView path, bool allow_sharing, bool no_retry)
{
    return TZemFileStream(
        path, {.access = EFileAccess::all_access,
               .share = allow_sharing ? EFileShareMode::share_allow_readwrite : EFileShareMode::share_deny,
               .mode = EFileOpenMode::fom_create_always,
               .flags = {EFileFlags::flag_force_directories},
               .timeout_ms = no_retry ? 0u : 2000u});
}

void TZemFileStream::close()
{
    if (isOpen() && delete_on_close_)
        ::unlink(TPath::native_path_or_none(path_));
    QFile::close();
}

bool TZemFileStream::ChMod(mode_t permissions)
{
    return ::fchmod(handle(), permissions) == 0;
}

bool TZemFileStream::Preallocate(qint64 size)
{
    return this->size() >= size || ::fallocate(handle(), 0, 0, size) == 0 ||
           (errno == EOPNOTSUPP && resize(size));
}

bool TZEMCachedFileStream::seek(qint64 position)
{
    return flush() && TZemFileStream::seek(std::min(position, size()));
}

bool TZEMCachedFileStream::resize(qint64 size)
{
    // What was read ahead may be cut off; going to the end and back forgets it.
    const qint64 position = std::min(pos(), size);
    const bool resized = seek(this->size()) && TZemFileStream::resize(size);
    return seek(position) && resized;
}

qint64 TZEMCachedFileStream::readData(char *data, qint64 size)
{
    return flush() ? TZemFileStream::readData(data, size) : -1;
}

std::unique_ptr<TZemFileStream> TFile::ROStream(QStringView path, EFileShareMode share, bool buffered)
{
    return open_stream(path, {.share = share}, buffered);
}

std::unique_ptr<TZemFileStream> TFile::RWStream(QStringView path, EFileShareMode share, bool buffered)
{
    return open_stream(path,
                       {.access = EFileAccess::rw_access,
                        .share = share,
                        .mode = EFileOpenMode::fom_open_always,
                        .flags = {EFileFlags::flag_force_directories}},
                       buffered);
}

std::unique_ptr<TZemFileStream> TFile::NewRWStream(QStringView path, EFileShareMode share, bool buffered)
{
    return open_stream(path,
                       {.access = EFileAccess::rw_access,
                        .share = share,
                        .mode = EFileOpenMode::fom_create_new,
                        .flags = {EFileFlags::flag_force_directories}},
                       buffered);
}

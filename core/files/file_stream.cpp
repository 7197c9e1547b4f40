#include "core/files/file_stream.h"

#include "core/paths/native_path.h"
#include "core/time/timeout.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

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
    : path_(TPath::path_text(TPath::native_path_or_none(path))), options_(options)
{
    if (Descriptor file = TFile::Open(path, options))
        open(file.release(), open_mode(options.access) | buffering, AutoCloseHandle);
    else
        fail();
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

TZemFileStream TZemFileStream::CreateTemporary(QStringView path, bool delete_on_close)
{
    EFileFlagSet flags{EFileFlags::attr_temporary, EFileFlags::flag_force_directories};
    if (delete_on_close)
        flags.insert(EFileFlags::flag_delete_on_close);
    return TZemFileStream(path, {.access = EFileAccess::all_access,
                                 .share = EFileShareMode::share_deny,
                                 .mode = EFileOpenMode::fom_create_always,
                                 .flags = flags});
}

TZemFileStream TZemFileStream::Clone() const
{
    TFile::OpenOptions options = options_;
    options.mode = EFileOpenMode::fom_open_existing;
    options.flags.remove(EFileFlags::flag_delete_on_close);
    return TZemFileStream(path_, options);
}

void TZemFileStream::close()
{
    if (isOpen() && options_.flags.contains(EFileFlags::flag_delete_on_close))
        ::unlink(TPath::native_path_or_none(path_));
    QFile::close();
}

bool TZemFileStream::resize(qint64 size)
{
    return QFileDevice::resize(size) || fail("Set file size failure");
}

bool TZemFileStream::ChMod(mode_t permissions)
{
    return ::fchmod(handle(), permissions) == 0 || fail();
}

bool TZemFileStream::Preallocate(qint64 size)
{
    if (this->size() >= size || ::fallocate(handle(), 0, 0, size) == 0)
        return true;
    return errno == EOPNOTSUPP ? resize(size) : fail("Set file size failure");
}

// A file that isn't ready is asked again until the time is over.
template <class Transfer>
qint64 TZemFileStream::with_retries(const Transfer &transfer)
{
    const THRTimeout timeout(options_.timeout_ms);
    for (;;) {
        const qint64 count = transfer();
        if (count >= 0 || errno != EAGAIN || timeout.Expired())
            return count;
        timeout.WaitNextTry();
    }
}

qint64 TZemFileStream::readData(char *data, qint64 size)
{
    const qint64 count = with_retries([&] { return QFile::readData(data, size); });
    if (count < 0)
        fail("Read failure");
    return count;
}

qint64 TZemFileStream::writeData(const char *data, qint64 size)
{
    const qint64 count = with_retries([&] { return QFile::writeData(data, size); });
    if (count < size)
        fail("write buffer failure");
    return count;
}

bool TZemFileStream::fail(const char *context)
{
    last_error_ = errno;
    QString text = u"File \"%1\" encountered an error %2 - \"%3\""_s.arg(
        path_, QString::asprintf("0x%08Xh", last_error_), qt_error_string(last_error_));
    if (context)
        text += "\r\nApp. info: "_L1 + QLatin1StringView(context);
    setErrorString(text);
    return false;
}

bool TZEMCachedFileStream::write_back()
{
    return flush() || fail("write buffer failure");
}

bool TZEMCachedFileStream::seek(qint64 position)
{
    return write_back() && TZemFileStream::seek(std::min(position, size()));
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
    return write_back() ? TZemFileStream::readData(data, size) : -1;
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

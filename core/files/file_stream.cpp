#include "core/files/file_stream.h"

#include "core/paths/native_path.h"
#include "core/time/timeout.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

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

qsizetype window_capacity(qsizetype wanted)
{
    return wanted > 0 ? wanted : 32 << 20;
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

TZemFileStream::TZemFileStream(QStringView path, const TFile::OpenOptions &options)
    : path_(TPath::path_text(TPath::native_path_or_none(path))), options_(options)
{
    if (Descriptor file = TFile::Open(path, options))
        open(file.release(), open_mode(options.access) | Unbuffered, AutoCloseHandle);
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

TZEMCachedFileStream::TZEMCachedFileStream(QStringView path, const TFile::OpenOptions &options,
                                           qsizetype capacity)
    : TZemFileStream(path, options), capacity_(window_capacity(capacity))
{
}

bool TZEMCachedFileStream::set_capacity(qsizetype capacity)
{
    if (window_capacity(capacity) == capacity_)
        return true;
    if (!restart_window(pos()))
        return false;
    capacity_ = window_capacity(capacity);
    window_.squeeze();
    return true;
}

bool TZEMCachedFileStream::write_back()
{
    if (!is_dirty_)
        return true;
    if (::lseek(handle(), window_start_, SEEK_SET) < 0)
        return fail("write buffer failure");
    is_dirty_ = TZemFileStream::writeData(window_.constData(), window_.size()) != window_.size();
    return !is_dirty_;
}

// Leaves it empty, and the descriptor at its start.
bool TZEMCachedFileStream::restart_window(qint64 position)
{
    if (!write_back())
        return false;
    window_.resize(0);
    window_start_ = position;
    return ::lseek(handle(), position, SEEK_SET) >= 0 || fail();
}

void TZEMCachedFileStream::close()
{
    write_back();
    is_dirty_ = false;
    window_.clear();
    TZemFileStream::close();
}

qint64 TZEMCachedFileStream::size() const
{
    return std::max(TZemFileStream::size(), is_dirty_ ? window_end() : 0);
}

bool TZEMCachedFileStream::seek(qint64 position)
{
    if (!reaches(position))
        position = std::clamp<qint64>(position, 0, size());
    return (reaches(position) || restart_window(position)) && QIODevice::seek(position);
}

bool TZEMCachedFileStream::resize(qint64 size)
{
    const qint64 position = pos();
    return restart_window(0) && TZemFileStream::resize(size) && seek(position);
}

qint64 TZEMCachedFileStream::read_some(qint64 position, char *data, qint64 size)
{
    if (position < window_start_ || position >= window_end()) {
        if (!restart_window(position))
            return -1;
        if (size >= capacity_)
            return TZemFileStream::readData(data, size);
        window_.resize(capacity_);
        const qint64 filled = TZemFileStream::readData(window_.data(), capacity_);
        window_.resize(std::max<qint64>(filled, 0));
        if (filled < 0)
            return -1;
    }
    const qint64 count = std::min(size, window_end() - position);
    std::copy_n(window_.constData() + (position - window_start_), count, data);
    return count;
}

qint64 TZEMCachedFileStream::readData(char *data, qint64 size)
{
    qint64 done = 0;
    while (done < size) {
        const qint64 count = read_some(pos() + done, data + done, size - done);
        if (count <= 0)
            return done > 0 ? done : count;
        done += count;
    }
    return done;
}

qint64 TZEMCachedFileStream::writeData(const char *data, qint64 size)
{
    if (size >= capacity_)
        return restart_window(pos()) ? TZemFileStream::writeData(data, size) : -1;
    const bool fits = reaches(pos()) && pos() + size <= window_start_ + capacity_;
    if (!fits && !restart_window(pos()))
        return -1;
    const qint64 offset = pos() - window_start_;
    window_.resize(std::max(window_.size(), offset + size));
    std::copy_n(data, size, window_.data() + offset);
    is_dirty_ = true;
    return size;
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

#include "core/files/file_operations.h"

#include "core/files/open.h"
#include "core/files/replacement.h"
#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/time/timeout.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <array>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <thread>

namespace {

// Pieces of a file; 0 at its end, -1 for a failure that errno or the target tells.
ssize_t copy_in_kernel(int source, Replacement &target)
{
    constexpr size_t piece = 16 << 20;
    return TEMP_FAILURE_RETRY(::copy_file_range(source, nullptr, target.descriptor(), nullptr, piece, 0));
}

ssize_t copy_through_memory(int source, Replacement &target)
{
    std::array<char, 128 << 10> piece;
    const ssize_t count = TEMP_FAILURE_RETRY(::read(source, piece.data(), piece.size()));
    if (count > 0)
        target.write(QByteArrayView(piece.data(), count));
    return count;
}

void copy_content(int source, qint64 size, Replacement &target, const TCopyProgressCallback &progress)
{
    auto copy_piece = copy_in_kernel;
    for (qint64 copied = 0; target.error() == 0;) {
        if (progress && !progress(copied, size))
            return target.fail(ECANCELED);
        ssize_t count = copy_piece(source, target);
        if (count <= 0 && copied == 0) {
            copy_piece = copy_through_memory; // to another disk, or from a file that tells no size
            count = copy_piece(source, target);
        }
        if (count < 0)
            return target.fail(errno);
        if (count == 0 && copied < size)
            return target.fail(EIO); // it was cut off meanwhile
        if (count == 0)
            return;
        copied += count;
    }
}

} // namespace

int TFile::Delete_err(QStringView path, quint32 timeout_ms)
{
    if (path.isEmpty())
        return 0;
    const QByteArray name = TPath::native_path_or_none(path);
    if (name.isEmpty())
        return EINVAL; // no system call takes it, so nobody knows whether it is gone
    const std::chrono::milliseconds pause(timeout_ms >= 40 ? timeout_ms / 8 : 5);
    const THRTimeout timeout(timeout_ms);
    for (;;) {
        if (::unlink(name) == 0 || (errno == ENOENT && timeout_ms > 0))
            return 0;
        const int error = errno;
        if ((error != EACCES && error != EBUSY) || timeout.Expired())
            return error;
        std::this_thread::sleep_for(pause);
    }
}

int TFile::Copy_err(QStringView source_name, QStringView target_name, const CopyOptions &options)
{
    if (TPath::PathAttributes(source_name) == ESimplePathAttribute::spaOther)
        return EINVAL; // opening a pipe would wait for its other end
    const Descriptor source = TFile::Open(source_name, {});
    struct stat status = {};
    if (!source || ::fstat(source.get(), &status) != 0)
        return errno;
    if (!S_ISREG(status.st_mode))
        return S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
    if (options.fail_if_exist && TPath::PathExists(target_name))
        return EEXIST;

    if (source.is_at(TPath::native_path_or_none(target_name)))
        return 0; // onto itself
    // Half of what somebody is still writing would be no copy.
    if (::flock(source.get(), LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        return EWOULDBLOCK;

    Replacement target(target_name, options.preserve_attr ? std::optional(status.st_mode) : std::nullopt,
                       Replacement::Unwritable::GivesWay); // as it would to a rename
    copy_content(source.get(), qint64(status.st_size), target, options.progress);
    if (options.preserve_time) {
        const std::array times{status.st_atim, status.st_mtim};
        ::futimens(target.descriptor(), times.data()); // as far as the disk can keep them
    }
    return target.commit(options.on_disk ? Replacement::Until::OnDisk : Replacement::Until::Renamed);
}

int TFile::Rename_err(QStringView old_name, QStringView new_name, const TCopyProgressCallback &progress)
{
    const QByteArray source = TPath::native_path_or_none(old_name);
    const QByteArray target = TPath::native_path_or_none(new_name);
    if (::rename(source, target) == 0)
        return 0;
    if (errno != EXDEV)
        return errno;
    // A link or a second mount may give one file two names. It stays, as it does where rename() finds that.
    if (Open(old_name, {}).is_at(target))
        return 0;
    if (const int error = Copy_err(old_name, new_name, {.on_disk = true, .progress = progress}))
        return error;
    return ::unlink(source) == 0 ? 0 : errno;
}

bool TFile::SetAttributes(QStringView path, TFileAttributes attributes, bool follow_link)
{
    return TPath::FileExists(path, follow_link) && TPath::SetAttributes(path, attributes, follow_link);
}

ETouchResult TFile::errno_to_touch_result(int error)
{
    switch (error) {
    case 0:
        return ETouchResult::TOUCH_OK;
    case ENOSPC:
    case EDQUOT:
        return ETouchResult::TOUCH_INSUFFICIENT_SPACE;
    case EACCES:
    case EPERM:
    case EROFS:
        return ETouchResult::TOUCH_ACCESS_DENIED;
    case EBUSY:
    case ETXTBSY:
    case EWOULDBLOCK:
        return ETouchResult::TOUCH_FILE_BUSY;
    default:
        return ETouchResult::TOUCH_WRITE_ERROR;
    }
}

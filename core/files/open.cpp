#include "core/files/open.h"

#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/time/timeout.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <array>
#include <cerrno>
#include <cstdio>

namespace {

// In the order of EFileAccess and of EFileOpenMode.
constexpr std::array access_flags{O_ACCMODE, O_RDONLY, O_RDONLY, O_WRONLY, O_WRONLY, O_RDWR, O_RDWR, O_RDWR};
constexpr std::array mode_flags{O_CREAT | O_TRUNC, O_CREAT | O_EXCL, O_CREAT, 0, O_TRUNC};

bool keeps_lock(const TFile::OpenOptions &options)
{
    return options.share < EFileShareMode::share_allow_readwrite;
}

bool lock(int file, int how)
{
    if (::flock(file, how | LOCK_NB) == 0)
        return true;
    // A volume that knows no locks, or not this one, must not keep anybody from their files.
    return errno == EINVAL || errno == EOPNOTSUPP || errno == ENOLCK || errno == EBADF;
}

// Opens the file once nobody else has it locked, and locks it. Only a reader who shares goes without.
Descriptor open_locked(const char *name, int flags, const TFile::OpenOptions &options)
{
    const bool needs_lock = keeps_lock(options) || (flags & O_ACCMODE) != O_RDONLY;
    const THRTimeout timeout(options.timeout_ms);
    for (;;) {
        Descriptor file(int(TEMP_FAILURE_RETRY(::open(name, flags, options.permissions))));
        // The lock is worth nothing when another file has taken the place of this one meanwhile.
        if (!file || !needs_lock ||
            (lock(file.get(), keeps_lock(options) ? LOCK_EX : LOCK_SH) && file.is_at(name)))
            return file;
        if (timeout.Expired()) {
            errno = EWOULDBLOCK;
            return Descriptor();
        }
        timeout.WaitNextTry();
    }
}

bool cut_off(int file)
{
    struct stat status = {};
    return ::fstat(file, &status) == 0 && (!S_ISREG(status.st_mode) || ::ftruncate(file, 0) == 0);
}

} // namespace

Descriptor TFile::Open(QStringView path, const OpenOptions &options)
{
    using enum EFileFlags;
    const int mode = mode_flags[size_t(options.mode)];
    if ((mode & O_CREAT) && options.flags.contains(flag_force_directories) && !TPath::ForceFilePath(path))
        return Descriptor();

    int flags = O_CLOEXEC | access_flags[size_t(options.access)] | (mode & ~O_TRUNC);
    if (options.flags.contains(flag_open_reparse_point))
        flags |= O_NOFOLLOW;
    if (options.flags.contains(flag_write_through))
        flags |= O_SYNC;
    Descriptor file = open_locked(TPath::native_path_or_none(path), flags, options);
    if (!file || ((mode & O_TRUNC) && !cut_off(file.get())))
        return Descriptor();

    if (!keeps_lock(options))
        ::flock(file.get(), LOCK_UN);
    if (options.flags.contains(flag_no_buffering))
        ::posix_fadvise(file.get(), 0, 0, POSIX_FADV_NOREUSE);
    if (options.flags.contains(flag_random_access))
        ::posix_fadvise(file.get(), 0, 0, POSIX_FADV_RANDOM);
    return file;
}

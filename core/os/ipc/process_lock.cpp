/*
 * Makes a lock between processes out of a file, by way of Linux open file description locks, which
 * belong to the open descriptor and not to the process. A name becomes a path in the runtime
 * folder, and taking or waiting then opens the file, locks it and keeps the descriptor. Closing
 * that descriptor gives the lock up.
 */
#include "core/os/ipc/process_lock.h"

#include "core/files/open.h"
#include "core/os/ipc/runtime_path.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

namespace {

// A length of 0 reaches to the end of the file, however it grows. The last field, the process
// number, has to be 0 for the F_OFD commands.
constexpr struct flock whole_file = {F_WRLCK, SEEK_SET, 0, 0, 0};

// The file stays when the lock is gone: were it removed, two processes could each lock a file of that name.
Descriptor open_lock_file(const QString &path, EFileOpenMode mode)
{
    return TFile::Open(path, {.access = EFileAccess::rw_access,
                              .mode = mode,
                              .flags = {EFileFlags::flag_force_directories},
                              .permissions = 0600});
}

} // namespace

int ProcessLock::take(const QString &name)
{
    return take_file(runtime_path(name));
}

int ProcessLock::wait_for(const QString &name)
{
    return lock(runtime_path(name), F_OFD_SETLKW);
}

int ProcessLock::take_file(const QString &path)
{
    return lock(path, F_OFD_SETLK);
}

int ProcessLock::lock(const QString &path, int command)
{
    Descriptor file = open_lock_file(path, EFileOpenMode::fom_open_always);
    struct flock range = whole_file;
    if (!file || TEMP_FAILURE_RETRY(::fcntl(file.get(), command, &range)) != 0)
        return errno;
    // On failure the local descriptor closes and file_ stays as it was. Two descriptors conflict
    // even within one process, so a second take on a holder gets EAGAIN.
    file_ = std::move(file);
    return 0;
}

bool ProcessLock::is_taken(const QString &name)
{
    // Asking must not create the file, so one that doesn't exist counts as not taken. F_OFD_GETLK
    // sets the type to F_UNLCK where the lock could be had.
    const Descriptor file = open_lock_file(runtime_path(name), EFileOpenMode::fom_open_existing);
    struct flock lock = whole_file;
    return file && ::fcntl(file.get(), F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

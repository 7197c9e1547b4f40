/*
 * Tells what lies at a path and what this process may do with it, from a single stat() and its
 * mode bits. Links are followed, so it is the target that is judged.
 */
#include "core/files/access_check.h"

#include "core/paths/native_path.h"
#include "core/paths/path_exception.h"

#include <grp.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// The three bits rwx that count for this process.
mode_t granted(const struct stat &status)
{
    // Root reads and writes whatever the bits say, but needs one x bit somewhere to execute: 0644
    // gives 6, 0700 gives 7.
    if (::geteuid() == 0)
        return 06 | ((status.st_mode & 0111) != 0 ? 01 : 0);
    // The first class that fits decides alone: with mode 0077, the owner gets nothing.
    if (::geteuid() == status.st_uid)
        return status.st_mode >> 6 & 07;
    if (::getgid() == status.st_gid || ::group_member(status.st_gid))
        return status.st_mode >> 3 & 07;
    return status.st_mode & 07;
}

} // namespace

EAccessCheckResults TPath::CheckAccess(QStringView path)
try {
    using enum EAccessCheckResult;
    struct stat status = {};
    if (::stat(native_path(path), &status) != 0)
        return {};

    EAccessCheckResults results;
    // A pipe is reported as neither, while sockets and devices count as files.
    if (S_ISDIR(status.st_mode))
        results.insert(access_check_directory);
    else if (!S_ISFIFO(status.st_mode))
        results.insert(access_check_file);
    const mode_t bits = granted(status);
    if (bits & 04)
        results.insert(access_check_read);
    if (bits & 02)
        results.insert(access_check_write);
    if (bits & 01)
        results.insert(access_check_execute);
    return results;
} catch (const EPathTooLongException &) {
    return {EAccessCheckResult::access_check_path_too_long};
} catch (const EPathException &) {
    return {EAccessCheckResult::access_check_invalid_path};
}

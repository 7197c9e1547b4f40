/*
 * Answers questions about single paths and changes their permissions, times and folders through
 * system calls. The tests for existence all go through PathAttributes, which sorts the result of
 * status_of into a few kinds. Failures come back as false, an empty optional or a special kind,
 * not as exceptions. The two ways of setting times share system_time, and ForceFilePath leaves the
 * work to ForceDirectories.
 */
#include "core/paths/file_system.h"

#include "core/paths/file_information.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>

namespace {

std::optional<struct stat> status_of(QStringView path, bool follow_link)
{
    const QByteArray native = TPath::native_path_or_none(path);
    struct stat status;
    if ((follow_link ? ::stat(native, &status) : ::lstat(native, &status)) != 0)
        return std::nullopt;
    return status;
}

timespec system_time(const QDateTime &date)
{
    // UTIME_OMIT tells the system to leave this one time unchanged.
    if (!date.isValid())
        return {.tv_sec = 0, .tv_nsec = UTIME_OMIT};
    const std::chrono::milliseconds time(date.toMSecsSinceEpoch());
    // Rounds down, not towards zero, because the nanoseconds must not be negative. For 1.5 seconds
    // before 1970, -1500 ms becomes -2 seconds plus 500000000 ns.
    const auto seconds = std::chrono::floor<std::chrono::seconds>(time);
    return {.tv_sec = seconds.count(), .tv_nsec = std::chrono::nanoseconds(time - seconds).count()};
}

} // namespace

bool TPath::PathExists(QStringView path, bool follow_link)
{
    const ESimplePathAttribute kind = PathAttributes(path, follow_link);
    // Sockets, pipes and devices don't count, nor does a link itself when follow_link is false.
    return kind == ESimplePathAttribute::spaFile || kind == ESimplePathAttribute::spaDirectory;
}

bool TPath::FileExists(QStringView path, bool follow_link)
{
    return PathAttributes(path, follow_link) == ESimplePathAttribute::spaFile;
}

bool TPath::DirExists(QStringView path, bool follow_link)
{
    return PathAttributes(path, follow_link) == ESimplePathAttribute::spaDirectory;
}

ESimplePathAttribute TPath::PathAttributes(QStringView path, bool follow_link)
{
    const auto status = status_of(path, follow_link);
    if (!status)
        return ESimplePathAttribute::spaNotAPath;
    if (S_ISDIR(status->st_mode))
        return ESimplePathAttribute::spaDirectory;
    return S_ISREG(status->st_mode) ? ESimplePathAttribute::spaFile : ESimplePathAttribute::spaOther;
}

bool TPath::FileIsReadable(QStringView path)
{
    // eaccess checks with the effective user and group, as opening the file would; plain access
    // uses the real ones.
    return ::eaccess(native_path_or_none(path), R_OK) == 0;
}

std::optional<TFileAttributes> TPath::GetAttributes(QStringView path, bool follow_link)
{
    // Looks at the link itself first, to tell a missing path (nullopt) from a link that leads
    // nowhere (an empty set).
    auto status = status_of(path, false);
    if (!status)
        return std::nullopt;
    if (follow_link && S_ISLNK(status->st_mode))
        status = status_of(path, true);
    if (!status)
        return TFileAttributes();
    // The mode may come from the target of a link, but whether it is hidden depends on the name in
    // the given path.
    return TFileAttributeHelper::platform_set(status->st_mode, ExtractFileName(path).toUtf8());
}

bool TPath::SetAttributes(QStringView path, TFileAttributes attributes, bool follow_link)
{
    // The type can't be changed, so its bits are removed. The rest replaces the old permissions as
    // a whole: a set without any permission gives mode 0.
    const mode_t permissions = TFileAttributeHelper::platform_get(attributes) & ~S_IFMT;
    return ::fchmodat(AT_FDCWD, native_path_or_none(path), permissions,
                      follow_link ? 0 : AT_SYMLINK_NOFOLLOW) == 0;
}

std::optional<quint64> TPath::GetFileSize(QStringView path)
{
    const auto status = status_of(path, true);
    return status ? std::optional<quint64>(status->st_size) : std::nullopt;
}

TPath::FileSizes TPath::GetFileSizes(QStringView base_path, const QStringList &names)
{
    FileSizes sizes;
    // Names without a readable status are skipped and not counted, so count can be smaller than
    // the list.
    for (const QString &name : names) {
        if (const auto size = GetFileSize(PathIn(base_path, name))) {
            ++sizes.count;
            sizes.total += *size;
        }
    }
    return sizes;
}

QDateTime TPath::GetDate(QStringView path)
{
    // Where the file system keeps no time of birth, this is the time of the last write.
    return GetInfos(path, {ENodeInfo::ninf_creationtime}).CreationTime.toLocalTime();
}

bool TPath::SetDateTimeInfo(QStringView path, const QDateTime &last_access, const QDateTime &last_write,
                            bool follow_link)
{
    // The system call expects the access time first, then the write time.
    const timespec times[] = {system_time(last_access), system_time(last_write)};
    // With both times invalid there is nothing to set; the result is false without a system call.
    return (last_access.isValid() || last_write.isValid()) &&
           ::utimensat(AT_FDCWD, native_path_or_none(path), times, follow_link ? 0 : AT_SYMLINK_NOFOLLOW) ==
               0;
}

bool TPath::SetDateTimeInfo(int descriptor, const QDateTime &last_access, const QDateTime &last_write)
{
    const timespec times[] = {system_time(last_access), system_time(last_write)};
    return (last_access.isValid() || last_write.isValid()) && ::futimens(descriptor, times) == 0;
}

// Climbs to the nearest folder that exists, then creates the missing ones on the way back. If only
// /srv/a exists, "/srv/a/b/c" makes b first, then c.
bool TPath::ForceDirectories(QStringView path)
{
    if (DirExists(path))
        return true;
    const QString folder = ExcludeTrailingPathDelimiter(path);
    const QString parent = ExtractDirectory(folder);
    if (parent.isEmpty()) {
        // No system call has failed at this point, so errno is set by hand for the caller.
        errno = EPERM;
        return false;
    }
    if (!ForceDirectories(parent))
        return false;
    // Somebody else may have made it meanwhile.
    return ::mkdir(native_path_or_none(folder), 0777) == 0 || (errno == EEXIST && DirExists(folder));
}

bool TPath::ForceFilePath(QStringView path)
{
    const QString folder = ExtractDirectory(path);
    return folder.isEmpty() || ForceDirectories(folder); // "/" and the current folder are there
}

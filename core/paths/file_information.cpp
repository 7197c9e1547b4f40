/*
 * Collects facts about a path on demand and remembers which ones it has. GetInfos sets the path
 * and name, then complete works out what is missing from Available, reads the status at most once
 * and resolves a link target if asked. A failure leaves its errno in error_code, which require
 * turns into an exception.
 */
#include "core/paths/file_information.h"

#include "core/paths/links.h"
#include "core/paths/native_path.h"
#include "core/paths/path_exception.h"
#include "core/paths/path_parts.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <bit>
#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {

using enum ENodeInfo;

// In the order of ENodeInfo.
constexpr QLatin1StringView names[] = {
    "path"_L1,
    "name"_L1,
    "size"_L1,
    "attributes"_L1,
    "access rights"_L1,
    "file id"_L1,
    "volume id"_L1,
    "short name"_L1,
    "target name"_L1,
    "allocation size"_L1,
    "link count"_L1,
    "user id"_L1,
    "group id"_L1,
    "creation time"_L1,
    "last access time"_L1,
    "last write time"_L1,
    "change time"_L1,
};

QDateTime date_time(const struct statx_timestamp &time)
{
    // Nanoseconds are cut down to whole milliseconds.
    return QDateTime::fromMSecsSinceEpoch(time.tv_sec * 1000 + time.tv_nsec / 1'000'000, Qt::UTC);
}

ENodeInfos without(ENodeInfos infos, ENodeInfos available)
{
    return ENodeInfos::from_bits(infos.bits() & ~available.bits());
}

} // namespace

// On failure only error_code changes; the other fields and Available keep their values.
bool TPathInformation::read_status(int folder, const char *name, bool follow_link)
{
    struct statx status;
    const int flags = follow_link ? 0 : AT_SYMLINK_NOFOLLOW;
    if (::statx(folder, name, flags, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) {
        error_code = errno;
        return false;
    }
    // The basename that takes a const char pointer is the GNU one from cstring, which does not
    // modify its argument.
    Attributes = TFileAttributeHelper::platform_set(status.stx_mode, ::basename(name));
    Size = status.stx_size;
    // statx counts blocks in units of 512 bytes, whatever the block size of the file system.
    AllocationSize = status.stx_blocks * 512;
    VolumeID = makedev(status.stx_dev_major, status.stx_dev_minor);
    FileID = status.stx_ino;
    NbLinks = status.stx_nlink;
    UserID = status.stx_uid;
    GroupID = status.stx_gid;
    // Some file systems keep no time of birth.
    CreationTime = date_time(status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime);
    LastAccessTime = date_time(status.stx_atime);
    LastWriteTime = date_time(status.stx_mtime);
    LastChangeTime = date_time(status.stx_ctime);
    // One call fills all these fields, so a later complete for another of them needs no system
    // call.
    Available = Available | infos_of_status;
    return true;
}

bool TPathInformation::complete(ENodeInfos infos, bool follow_link)
{
    // Asking for a target also asks for the status, so a path that can't be read fails there,
    // before the link is looked at.
    if (infos.contains(ninf_target))
        infos.insert(ninf_attribs);

    const ENodeInfos missing = without(infos, Available);
    if (!(missing & infos_of_status).empty() &&
        !read_status(AT_FDCWD, TPath::native_path_or_none(Path), follow_link))
        return false;
    if (missing.contains(ninf_target)) {
        if (TPath::GetSymlinkTarget(Path).isEmpty()) {
            // Takes errno as GetSymlinkTarget left it, so no other call may come in between.
            error_code = errno;
            return false;
        }
        Target = TPath::GetTarget(Path);
        Available.insert(ninf_target);
    }
    // Still false if something was asked for that neither step above can fill.
    return without(infos, Available).empty();
}

const TPathInformation &TPathInformation::require(ENodeInfos infos)
{
    if (complete(infos))
        return *this;
    // The lowest missing bit is the index into names: if only bit 2 is missing, the message says
    // "size". At least one bit must be left, which a false result of complete ensures.
    const int missing = std::countr_zero(without(infos, Available).bits());
    throw EPathException(
        u"Can't get %1 for \"%2\" (%3)"_s.arg(names[missing], Path, qt_error_string(error_code)), error_code);
}

TPathInformation TPath::GetInfos(QStringView path, ENodeInfos infos, bool follow_link)
{
    TPathInformation information;
    const QByteArray native = native_path_or_none(path);
    // A path with no native form keeps its text, so that messages can still show it.
    information.Path = native.isEmpty() ? path.toString() : path_text(native);
    information.Name = ExtractFileName(information.Path);
    information.Available = {ninf_path, ninf_name};
    // The result is dropped; callers see from Available and error_code what was found.
    information.complete(infos, follow_link);
    return information;
}

/*
 * Reads symbolic links through readlink() and gives what they hold as path texts. A relative
 * target is joined to the folder of its link by text alone, and an open descriptor is named
 * through its link in /proc.
 */
#include "core/paths/links.h"

#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"

#include <unistd.h>

#include <climits>

using namespace Qt::StringLiterals;

QString TPath::GetSymlinkTarget(QStringView path)
{
    char target[PATH_MAX];
    const ssize_t length = ::readlink(native_path_or_none(path), target, sizeof target);
    return length < 0 ? QString() : path_text({target, length});
}

QString TPath::GetTarget(QStringView path)
{
    QString link = path_text(native_path_or_none(path));
    QString target = GetSymlinkTarget(link);
    if (target.isEmpty())
        return link;
    if (target.startsWith(u'/'))
        return target;
    // With "/a/b/l" holding "../c", the folder gives a and b, ".." takes back b, and the result is
    // "/a/c".
    return CombineDirectories(SplitDirectories(target, SplitDirectories(ExtractDirectory(link))),
                              TPathType::pptAbsolute);
}

QString TPath::GetFilenameByHandle(int descriptor)
{
    const QString path = GetSymlinkTarget(u"/proc/self/fd/%1"_s.arg(descriptor));
    // A file that lost its name still has a text here: "/tmp/a (deleted)".
    return path.startsWith(u'/') && ::access(native_path_or_none(path), F_OK) == 0 ? path : QString();
}

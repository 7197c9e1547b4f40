#include "engine/item/placement.h"

#include "core/files/file_operations.h"
#include "core/files/open.h"
#include "core/files/replacement.h"
#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/paths/new_names.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStorageInfo>

#include <fcntl.h>

#include <cerrno>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

// The copy grows in a folder whose name is known after any end of the program.
QString copy_folder(const Placement &placement)
{
    return QFileInfo(placement.target).path() + "/.fetchora-"_L1 + placement.item_id;
}

// The folder of a disk that can be unplugged is there only with it, and only the system may make it.
bool is_on_missing_disk(const QString &path)
{
    static const QRegularExpression place_of_disks(u"^/(media|mnt|run/media)/"_s);
    QString folder = path;
    while (!QFileInfo::exists(folder))
        folder = QFileInfo(folder).path();
    return path.contains(place_of_disks) &&
           !QString(QStorageInfo(folder).rootPath() + u'/').contains(place_of_disks);
}

// Why the folder of the target can't be made.
int folder_error(int error, const QString &target)
{
    if (error == EEXIST) // a file in its place doesn't make the target taken
        return ENOTDIR;
    if (error == EACCES && is_on_missing_disk(target))
        return ENODEV;
    return error == 0 ? EACCES : error;
}

int rename_file(const QString &from, const Placement &placement)
{
    const QByteArray source = TPath::native_path_or_none(from);
    const QByteArray target = TPath::native_path_or_none(placement.target);
    if (!placement.overwrite) {
        if (::renameat2(AT_FDCWD, source, AT_FDCWD, target, RENAME_NOREPLACE) == 0)
            return 0;
        const int error = errno;
        // A disk that doesn't tell capitals finds the file itself in its way.
        const bool is_itself =
            from.compare(placement.target, Qt::CaseInsensitive) == 0 && TFile::Open(from, {}).is_at(target);
        if (error != EINVAL && !is_itself) // some file systems can't promise that
            return error;
        if (!is_itself && TPath::PathExists(placement.target))
            return EEXIST;
    }
    return ::rename(source, target) == 0 ? 0 : errno;
}

int copy_file(const Placement &placement, const TCopyProgressCallback &progress)
{
    const QString copy = copy_folder(placement) + "/copy"_L1;
    if (const int error = TFile::Copy_err(placement.source, copy, {.on_disk = true, .progress = progress}))
        return error;
    return rename_file(copy, placement);
}

} // namespace

int place_file(const Placement &placement, const TCopyProgressCallback &progress)
{
    if (!TPath::ForceFilePath(placement.target))
        return folder_error(errno, placement.target);
    if (const int error = rename_file(placement.source, placement); error != EXDEV)
        return error;
    // A second mount may give one file two names.
    if (TFile::Open(placement.source, {}).is_at(TPath::native_path_or_none(placement.target)))
        return 0;

    if (!placement.overwrite && TPath::PathExists(placement.target)) // not only after hours of copying
        return EEXIST;
    const int error = copy_file(placement, progress);
    clear_placement(placement);
    if (error == 0) {
        write_name_to_disk(TPath::native_path_or_none(placement.target)); // before the source goes
        TFile::Delete(placement.source, 0);
    }
    return error;
}

QString free_path(const QString &wanted)
{
    return TPath::PathExists(wanted) ? TPath::SuggestNewFileName(wanted) : wanted;
}

bool clear_placement(const Placement &placement)
{
    const QFileInfo folder(copy_folder(placement));
    return folder.isSymLink() || (QDir(folder.filePath()).removeRecursively() && folder.dir().exists());
}

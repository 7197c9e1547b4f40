#include "engine/item/placement.h"

#include "core/crypto/sha1.h"
#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/files/open.h"
#include "core/files/replacement.h"
#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/paths/new_names.h"
#include "core/paths/path_join.h"
#include "engine/model/item_files.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStorageInfo>

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 largest_on_fat = 0xFFFF'FFFF;
constexpr auto copy_prefix = ".fetchora-"_L1;
const auto note_prefix = u"copy-"_s;

// The copy grows in a folder whose name is known after any end of the program.
QString copy_folder(const Placement &placement)
{
    return QFileInfo(placement.target).path() + u'/' + copy_prefix + placement.item_id;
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

// Where a disk doesn't tell capitals, renaming a file to another case of its name does nothing.
int change_case(const QByteArray &source, const Placement &placement)
{
    const QByteArray between = TPath::native_path_or_none(copy_folder(placement));
    if (::rename(source, between) != 0)
        return errno;
    if (::rename(between, TPath::native_path_or_none(placement.target)) == 0)
        return 0;
    const int error = errno;
    ::rename(between, source);
    return error;
}

// By something that nobody has given up.
bool is_taken(const Placement &placement)
{
    const std::optional<StandingFile> present = standing_file(placement.target);
    return present && present != placement.replaced;
}

int rename_file(const QString &from, const Placement &placement)
{
    const QByteArray source = TPath::native_path_or_none(from);
    const QByteArray target = TPath::native_path_or_none(placement.target);
    if (::renameat2(AT_FDCWD, source, AT_FDCWD, target, RENAME_NOREPLACE) == 0)
        return 0;
    const int error = errno;
    if (from.compare(placement.target, Qt::CaseInsensitive) == 0 && TFile::Open(from, {}).is_at(target))
        return change_case(source, placement);
    if (error != EEXIST && error != EINVAL) // some file systems can't promise that
        return error;
    if (is_taken(placement))
        return EEXIST;
    return ::rename(source, target) == 0 ? 0 : errno;
}

bool remove_copy(const QString &folder)
{
    const QFileInfo file(folder);
    return file.isDir() && !file.isSymLink() && QDir(folder).removeRecursively();
}

// The disk may go during the copy, and the download from the list before it is back. So a note in the working
// folder tells what is left there, and is locked as long as the copy grows. Each place has one note, or that
// of an earlier try would have this one cleared away.
int copy_file(const Placement &placement, const TCopyProgressCallback &progress)
{
    const QString folder = copy_folder(placement);
    const QString note =
        TPath::Combine(QFileInfo(placement.source).path(), note_prefix + sha1_text_hex(folder));
    const Descriptor lock = TFile::Open(note, {.access = EFileAccess::write_access,
                                               .share = EFileShareMode::share_deny,
                                               .mode = EFileOpenMode::fom_open_always});
    if (!TPath::ForceDirectories(folder)) {
        const int error = errno;
        TFile::Delete(note, 0);
        return error;
    }
    const QByteArray place = TPath::native_path_or_none(folder);
    if (lock && ::write(lock.get(), place, size_t(place.size())) != place.size())
        TFile::Delete(note, 0);

    const QString copy = folder + "/copy"_L1;
    int error = TFile::Copy_err(placement.source, copy, {.on_disk = true, .progress = progress});
    if (error == 0)
        error = rename_file(copy, placement);
    const bool is_removed = remove_copy(folder);
    // A disk that has just gone may still seem to have taken all of it.
    const int loss = write_name_to_disk(TPath::native_path_or_none(placement.target));
    if (is_removed && loss == 0)
        TFile::Delete(note, 0);
    return error == 0 ? loss : error;
}

} // namespace

std::optional<StandingFile> standing_file(const QString &path)
{
    const QFileInfo file(path);
    if (!file.exists() && !file.isSymLink())
        return std::nullopt;
    return StandingFile{path, marks_of(file)};
}

int place_file(const Placement &placement, const TCopyProgressCallback &progress)
{
    if (!TPath::ForceFilePath(placement.target))
        return folder_error(errno, placement.target);
    if (const int error = rename_file(placement.source, placement); error != EXDEV)
        return error;
    // A second mount may give one file two names.
    if (TFile::Open(placement.source, {}).is_at(TPath::native_path_or_none(placement.target)))
        return 0;

    // Not only after hours of copying.
    if (is_taken(placement))
        return EEXIST;
    const QFileInfo target(placement.target);
    if (QFileInfo(placement.source).size() > largest_on_fat &&
        QStorageInfo(target.dir()).fileSystemType() == "vfat")
        return EFBIG;
    const int error = copy_file(placement, progress);
    if (error == 0)
        TFile::Delete(placement.source, 0);
    return error;
}

QString free_path(const QString &wanted)
{
    return TPath::PathExists(wanted) ? TPath::SuggestNewFileName(wanted) : wanted;
}

void clear_placement(const Placement &placement)
{
    remove_copy(copy_folder(placement));
}

void clear_cut_copies(const QString &working_folder)
{
    const QDir notes(working_folder);
    for (const QString &name : notes.entryList({note_prefix + u'*'}, QDir::Files)) {
        const QString note = notes.filePath(name);
        const Descriptor lock = TFile::Open(
            note,
            {.access = EFileAccess::write_access, .share = EFileShareMode::share_deny, .timeout_ms = 0});
        // The folder may have films of the user's own that are called so.
        const QString folder =
            TPath::path_text(TFile::ReadRawByteStringFile(note, PATH_MAX).value_or(QByteArray()));
        if (!lock || !QFileInfo(folder).fileName().startsWith(copy_prefix))
            continue;
        if (remove_copy(folder))
            TFile::Delete(note, 0);
    }
}

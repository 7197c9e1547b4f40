#include "core/files/write_probe.h"

#include "core/files/file_operations.h"
#include "core/files/file_stream.h"
#include "core/paths/file_system.h"
#include "core/paths/new_names.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/volume.h"

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

ETouchResult refusal(int error)
{
    const ETouchResult result = TFile::errno_to_touch_result(error);
    return result == ETouchResult::TOUCH_WRITE_ERROR ? ETouchResult::TOUCH_ACCESS_DENIED : result;
}

// Writes a file that isn't there yet, finds it again, gives it its last name and deletes it.
ETouchResult write_and_delete(QStringView path, QStringView last_name, qint64 min_size)
{
    const qint64 size = std::clamp<qint64>(min_size, 0, 4096);
    TZemFileStream file(path, {.access = EFileAccess::write_access,
                               .mode = EFileOpenMode::fom_create_new,
                               .flags = {EFileFlags::flag_force_directories}});
    if (!file.isOpen())
        return refusal(file.GetLastError());
    const bool written = file.write(QByteArray(size, 'i')) == size;
    file.close();
    const bool found = TZemFileStream(path, {.access = EFileAccess::rw_access}).isOpen();
    const bool renamed = last_name == path || TFile::Rename(path, last_name);
    const bool deleted = TFile::Delete(renamed ? last_name : path, 200);
    return written && found && renamed && deleted ? ETouchResult::TOUCH_OK : ETouchResult::TOUCH_WRITE_ERROR;
}

QString probe_path(QStringView folder, QStringView file_name)
{
    if (!file_name.isEmpty())
        return TPath::PathIn(folder, file_name);
    if (TPath::FileExists(folder))
        return folder.toString();
    return TPath::Combine(folder, "touch_"_L1 + TPath::GetRandomFileName(10));
}

// Gives the path of the next try.
std::optional<QString> ask_to_retry(const ITouchResultNotify &notify, QString path, ETouchResult result)
{
    return result != ETouchResult::TOUCH_OK && notify && notify(path, result) ? std::optional(path)
                                                                              : std::nullopt;
}

QString folder_of(const QString &path) // with its "/"
{
    return path.first(path.lastIndexOf(u'/') + 1);
}

} // namespace

ETouchResult TPath::Touch_file(QStringView path, qint64 min_size)
{
    if (DirExists(path))
        return ETouchResult::TOUCH_DIR_OBSTRUCTION;
    const auto volume = GetVolumeStats(path);
    if (!volume)
        return errno == EACCES ? ETouchResult::TOUCH_ACCESS_DENIED : ETouchResult::TOUCH_DRIVE_NOT_MOUNTED;
    if (qint64(volume->free) < min_size)
        return ETouchResult::TOUCH_INSUFFICIENT_SPACE;
    if (!FileExists(path))
        return write_and_delete(path, path, min_size);

    const TZemFileStream file(
        path,
        {.access = EFileAccess::all_access, .share = EFileShareMode::share_allow_read, .timeout_ms = 200});
    return file.isOpen() ? ETouchResult::TOUCH_OK : refusal(file.GetLastError());
}

ETouchResult TPath::Touch(QStringView folder, QStringView file_name, qint64 min_size)
{
    return Touch_file(probe_path(folder, file_name), min_size);
}

ETouchResult TPath::Touch_dl(QStringView path, qint64 min_size)
{
    const ETouchResult result = Touch_file(path, min_size);
    if (result != ETouchResult::TOUCH_OK)
        return result;
    // The rename that ends a download is tried only where it can harm no file.
    const QString part = path.toString() + ".part"_L1;
    return PathExists(path) || PathExists(part) ? Touch_file(part, min_size)
                                                : write_and_delete(part, path, min_size);
}

ETouchResult TPath::Touch(QString &folder, QStringView file_name, qint64 min_size,
                          const ITouchResultNotify &notify)
{
    for (;;) {
        const QString path = probe_path(folder, file_name);
        const ETouchResult result = Touch_file(path, min_size);
        const std::optional<QString> next = ask_to_retry(notify, path, result);
        if (!next)
            return result;
        folder = folder_of(*next);
    }
}

ETouchResult TPath::Touch_file(QString &path, qint64 min_size, const ITouchResultNotify &notify)
{
    QString folder = folder_of(path);
    const QString name = ExtractFileName(path);
    const ETouchResult result = Touch(folder, name, min_size, notify);
    path = PathIn(folder, name);
    return result;
}

ETouchResult TPath::Touch_dl(QString &path, qint64 min_size, const ITouchResultNotify &notify)
{
    for (;;) {
        const ETouchResult result = Touch_dl(path, min_size);
        const std::optional<QString> next = ask_to_retry(notify, path, result);
        if (!next)
            return result;
        path = *next;
    }
}

bool TPath::can_create_folder(const QString &path)
{
    QString nearest = path;
    while (!nearest.isEmpty() && PathAttributes(nearest) == ESimplePathAttribute::spaNotAPath)
        nearest = ExtractDirectory(nearest);
    return DirExists(nearest) && Touch(nearest) == ETouchResult::TOUCH_OK;
}

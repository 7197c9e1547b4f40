#pragma once

#include "core/paths/file_attributes.h"
#include "core/paths/path_types.h"

#include <QDateTime>
#include <QStringList>

#include <optional>

// Questions and small changes to one path. A path that no system call could take counts as missing.
namespace TPath {

bool PathExists(QStringView path, bool follow_link = true); // a folder or a regular file
bool FileExists(QStringView path, bool follow_link = true); // a regular file
bool DirExists(QStringView path, bool follow_link = true);
ESimplePathAttribute PathAttributes(QStringView path, bool follow_link = true);
bool FileIsReadable(QStringView path);

// A link that leads nowhere has no attributes; a missing path gives nothing.
std::optional<TFileAttributes> GetAttributes(QStringView path, bool follow_link = true);
bool SetAttributes(QStringView path, TFileAttributes attributes, bool follow_link = true); // the permissions

std::optional<quint64> GetFileSize(QStringView path);
// Of the files that can be read.
struct FileSizes {
    int count = 0;
    quint64 total = 0;
};
FileSizes GetFileSizes(QStringView base_path, const QStringList &names);

QDateTime GetDate(QStringView path); // of creation; invalid for a missing path
// An invalid time leaves the old one. Linux lets nobody set the time of creation.
bool SetDateTimeInfo(QStringView path, const QDateTime &last_access, const QDateTime &last_write,
                     bool follow_link = true);
bool SetDateTimeInfo(int descriptor, const QDateTime &last_access, const QDateTime &last_write);

// Create the folders that are missing; where they can't, errno tells why. One directly under "/" and a
// relative name alone are refused.
bool ForceDirectories(QStringView path);
bool ForceFilePath(QStringView path); // the folders above a file

} // namespace TPath

#pragma once

#include "core/paths/path_types.h"

#include <QStringList>

// Joining and folding path texts; the disk is not asked.
namespace TPath {

// Absolute means that it starts with "/" or "~".
TPathType GetPathType(QStringView path);
bool IsPathAbsolute(QStringView path);
bool IsPathRelative(QStringView path);
QString ExtractRoot(QStringView path); // "/" or nothing

QString ExcludeTrailingPathDelimiter(QStringView path);
QString IncludeTrailingPathDelimiter(QStringView path);

// An absolute second path wins, so never join a text from outside: media_file_path() is made for that.
QString Combine(QStringView path1, QStringView path2);

// The path of what lies in a folder, under any name: "~a" is a file here.
QString PathIn(QStringView folder, QStringView name);

// Folds "//", "./" and "../".
QString RemoveDirReferences(QStringView path);

// The folders and the name of a path, after those in `before`; ".." takes back the one before it.
QStringList SplitDirectories(QStringView path, QStringList before = {});
QString CombineDirectories(const QStringList &directories, TPathType type);

// `path2` as seen from the folder `path1`: "../c/d".
QString Relativise(QStringView path1, QStringView path2);

// Lists of paths have ":" between their items.
QStringList SplitSearchPath(QStringView list); // without empty items
QStringList SplitPathList(QStringView list);   // trimmed

QString TrimNames(QStringView path); // no blanks around "/" and at the end
int GetPathDepht(QStringView path);

} // namespace TPath

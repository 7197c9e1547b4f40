#pragma once

#include "core/paths/known_folders.h"

// A place to look for a file: a known folder itself, or some folders in it.
struct TKnownFolderWithSubPathes {
    Tknown_folder kf;
    QStringList subpathes; // each may list alternatives: "bin:sbin"
};

// Finding what exists. A name without "/" is looked up in the given folders only, never in the current one,
// where anybody may have left a program of that name. KF_SEARCH_PATH stands for each folder of PATH.
namespace TPath {

// All files of that name, in the order of the list.
QStringList TryCombineAll(const QList<TKnownFolderWithSubPathes> &list, QStringView file_name);

// The path below a known folder, whether it exists or not; below PATH the first file, or an empty text.
QString Combine(Tknown_folder folder, QStringView sub_path);
// The first that exists, as a file or a folder, or an empty text.
QString Combine(Tknown_folder_set folders, const QStringList &sub_pathes);

struct CombineOptions {
    QString file_name = {};       // below the joined folder
    bool verify_exist = false;    // else the result is empty; with a file name, it must be a file
    bool check_multipath = false; // the sub-path may list alternatives, "bin:sbin": the first result counts
};
QString Combine(QStringView folder, QStringView sub_path, const CombineOptions &options);
QString Combine(Tknown_folder folder, QStringView sub_path, const CombineOptions &options);
// The first that exists below the folders, whatever `verify_exist` says.
QString Combine(Tknown_folder_set folders, QStringView sub_path, CombineOptions options);

// The real path, with links resolved, of what is there; else the first file of that name in the folders.
QString Resolve(QStringView path, const QStringList &folders = GetEnvironmentSearchPathes());
// The same in a sub-folder of each folder of a list like PATH.
QString Resolve(QStringView path, QStringView subdir, QStringView search_path);

// For data, so the current folder counts: the file itself, else the first of that name in the folders. An
// absolute path is looked for there only with `search_absolute`.
std::optional<QString> FindFile(QStringView path, const QStringList &folders, bool search_absolute);

// The folder that fits a path with * and ? in any of its parts.
std::optional<QString> DirWithWildcardExists(QStringView path, bool follow_link = true);

} // namespace TPath

/*
 * Builds candidate paths from folders, sub-paths and names, and tests them on the disk where the
 * result has to exist. The Combine() overloads build on each other: a set is taken folder by
 * folder, a known folder becomes a path, and alternatives in the sub-path are tried in turn. PATH
 * is no single folder, so its searches are routed to TryCombineAll() and find files alone.
 * Resolve() and FindFile() work on plain lists of folders.
 */
#include "core/paths/path_search.h"

#include "core/paths/directory_walker.h"
#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/path_rules.h"
#include "core/types/type_info.h"

#include <QStringBuilder>

#include <algorithm>
#include <climits>
#include <cstdlib>

namespace {

QStringList folders_of(Tknown_folder folder)
{
    if (folder == Tknown_folder::KF_SEARCH_PATH)
        return TPath::GetEnvironmentSearchPathes();
    return {TPath::GetSpecialFolderName(folder)};
}

QStringList alternatives(QStringView sub_path, bool check_multipath)
{
    // A ":" at the very start doesn't make a list, so ":a" stays one path. In a list, blank items
    // are dropped: "bin: :sbin" gives "bin" and "sbin".
    if (!check_multipath || sub_path.indexOf(u':') < 1)
        return {sub_path.toString()};
    QStringList items = TPath::SplitPathList(sub_path);
    items.removeAll(QString());
    return items;
}

} // namespace

QStringList TPath::TryCombineAll(const QList<TKnownFolderWithSubPathes> &list, QStringView file_name)
{
    QStringList found;
    for (const auto &[known_folder, subpathes] : list) {
        for (const QString &folder : folders_of(known_folder)) {
            // One empty item stands for the folder itself; an empty list would skip the folder.
            for (const QString &subpath : subpathes.isEmpty() ? QStringList(QString()) : subpathes) {
                const QString file = Combine(
                    folder, subpath,
                    {.file_name = file_name.toString(), .verify_exist = true, .check_multipath = true});
                // With an empty file_name, Combine() accepts folders as well; this test keeps them
                // out.
                if (FileExists(file))
                    found += Expand(file);
            }
        }
    }
    return found;
}

QString TPath::Combine(Tknown_folder folder, QStringView sub_path)
{
    if (folder == Tknown_folder::KF_SEARCH_PATH)
        return TryCombineAll({{folder, {}}}, sub_path).value(0);
    return Combine(GetSpecialFolderName(folder), sub_path);
}

QString TPath::Combine(Tknown_folder_set folders, const QStringList &sub_pathes)
{
    // The order is that of the enumerators, not one chosen by the caller.
    for (const EnumeratorInfo &folder : type_info<Tknown_folder>().enumerators) {
        if (!folders.contains(Tknown_folder(folder.value)))
            continue;
        for (const QString &sub_path : sub_pathes) {
            QString path = Combine(Tknown_folder(folder.value), sub_path);
            if (PathExists(path))
                return path;
        }
    }
    return {};
}

QString TPath::Combine(QStringView folder, QStringView sub_path, const CombineOptions &options)
{
    for (const QString &item : alternatives(sub_path, options.check_multipath)) {
        QString path = Combine(Combine(folder, item), options.file_name);
        // Without verify_exist the first alternative is returned at once and the others aren't
        // looked at.
        if (!options.verify_exist || (options.file_name.isEmpty() ? PathExists(path) : FileExists(path)))
            return path;
    }
    return {};
}

QString TPath::Combine(Tknown_folder folder, QStringView sub_path, const CombineOptions &options)
{
    if (folder != Tknown_folder::KF_SEARCH_PATH)
        return Combine(GetSpecialFolderName(folder), sub_path, options);
    // For "bin:sbin" and the name x, all of PATH is searched for x, then for bin/x, then for
    // sbin/x. A result exists here, whatever verify_exist says.
    QStringList items = alternatives(sub_path, options.check_multipath);
    if (!options.file_name.isEmpty())
        items.prepend(QString()); // the folders of PATH themselves come first
    for (const QString &item : std::as_const(items))
        if (QString file = Combine(folder, Combine(item, options.file_name)); !file.isEmpty())
            return file;
    return {};
}

QString TPath::Combine(Tknown_folder_set folders, QStringView sub_path, CombineOptions options)
{
    // Otherwise the first folder in the set could be the answer even if nothing is there.
    options.verify_exist = true;
    for (const EnumeratorInfo &folder : type_info<Tknown_folder>().enumerators) {
        if (!folders.contains(Tknown_folder(folder.value)))
            continue;
        if (QString path = Combine(Tknown_folder(folder.value), sub_path, options); !path.isEmpty())
            return path;
    }
    return {};
}

QString TPath::Resolve(QStringView path, const QStringList &folders)
{
    char real_path[PATH_MAX];
    // A bare name skips realpath(), which would look in the current folder. A path with "/" that
    // realpath() can't follow is still tried below the folders.
    if (path.contains(u'/') && ::realpath(native_path_or_none(path), real_path))
        return path_text(real_path);
    for (const QString &folder : folders)
        if (QString file = Combine(folder, path); FileExists(file))
            return file;
    return {};
}

QString TPath::Resolve(QStringView path, QStringView subdir, QStringView search_path)
{
    QStringList folders = SplitSearchPath(search_path);
    for (QString &folder : folders)
        folder = Combine(folder, subdir);
    return Resolve(path, folders);
}

std::optional<QString> TPath::FindFile(QStringView path, const QStringList &folders, bool search_absolute)
{
    if (FileExists(path))
        return Expand(path);
    if (IsPathAbsolute(path) && !search_absolute)
        return std::nullopt;
    // Just the name of an absolute path is searched for: "/old/clip.mp4" with the folder "/new"
    // leads to "/new/clip.mp4".
    const QString file = Resolve(IsPathAbsolute(path) ? ExtractFileName(path) : path.toString(), folders);
    // Resolve() may return a folder, through realpath(), so the kind is tested here.
    return FileExists(file) ? std::optional(file) : std::nullopt;
}

std::optional<QString> TPath::DirWithWildcardExists(QStringView path, bool follow_link)
{
    const auto wildcard = std::find_if(path.begin(), path.end(), IsWildcardChar);
    if (wildcard == path.end())
        return DirExists(path, follow_link) ? std::optional(path.toString()) : std::nullopt;

    const qsizetype start = path.first(wildcard - path.begin()).lastIndexOf(u'/') + 1;
    const qsizetype separator = path.indexOf(u'/', start);
    const qsizetype end = separator < 0 ? path.size() : separator;
    if (start == 0)
        return std::nullopt;
    TDirWalkthrough walker(path.first(start), {ENodeInfo::ninf_path, ENodeInfo::ninf_attribs},
                           path.sliced(start, end - start));
    TPathInformation entry;
    while (walker.next(entry)) {
        if (!entry.Attributes.contains(TFileAttribute::faDirectory))
            continue;
        const QString candidate = entry.Path % path.sliced(end);
        // The remaining parts are solved by recursion; when they don't exist below this folder,
        // the walk goes on with the next one that fits.
        if (auto found = DirWithWildcardExists(candidate, follow_link))
            return found;
    }
    return std::nullopt;
}

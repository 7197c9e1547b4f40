#include "core/paths/path_search.h"

#include "core/paths/directory_walker.h"
#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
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

} // namespace

QStringList TPath::TryCombineAll(const QList<TKnownFolderWithSubPathes> &list, QStringView file_name)
{
    QStringList found;
    for (const auto &[known_folder, subpathes] : list) {
        for (const QString &folder : folders_of(known_folder)) {
            for (const QString &subpath : subpathes.isEmpty() ? QStringList(QString()) : subpathes) {
                const QString file = Combine(Combine(folder, subpath), file_name);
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

QString TPath::Resolve(QStringView path, const QStringList &folders)
{
    char real_path[PATH_MAX];
    if (path.contains(u'/') && ::realpath(native_path_or_none(path), real_path))
        return path_text(real_path);
    for (const QString &folder : folders)
        if (QString file = Combine(folder, path); FileExists(file))
            return file;
    return {};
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
        if (auto found = DirWithWildcardExists(candidate, follow_link))
            return found;
    }
    return std::nullopt;
}

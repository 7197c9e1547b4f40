#include "core/paths/directory_walker.h"

#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/path_rules.h"

#include <QDir>
#include <QRegularExpression>

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/stat.h>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

using enum ENodeInfo;

constexpr ENodeInfos infos_of_listing = {ninf_attribs, ninf_fileid};

bool is_dots(const char *name)
{
    return name[0] == '.' && (name[1] == '\0' || (name[1] == '.' && name[2] == '\0'));
}

} // namespace

TDirWalkthrough::TDirWalkthrough(QStringView path, ENodeInfos infos, QStringView mask, bool all_dir)
    : base_path_(TPath::IncludeTrailingPathDelimiter(path.isEmpty() ? QDir::currentPath() : path)),
      mask_(mask == u"*" ? QByteArray() : mask.toUtf8()),
      infos_(infos),
      all_dir_(all_dir),
      folder_(::opendir(TPath::native_path_or_none(base_path_)))
{
    if (!folder_)
        last_error_ = errno;
}

QString TDirWalkthrough::mask() const
{
    return mask_.isEmpty() ? u"*"_s : QString::fromUtf8(mask_);
}

QString TDirWalkthrough::last_dir() const
{
    return TPath::ExtractFileName(QStringView(base_path_).chopped(1));
}

bool TDirWalkthrough::next(TPathInformation &entry)
{
    while (folder_) {
        errno = 0;
        const dirent *const found = ::readdir(folder_.get());
        if (!found) {
            last_error_ = errno ? errno : ENOENT;
            return false;
        }
        if (is_dots(found->d_name) || !is_listed(*found))
            continue;
        entry = {};
        fill(entry, *found);
        return true;
    }
    return false;
}

bool TDirWalkthrough::is_listed(const dirent &found) const
{
    if (mask_.isEmpty() || ::fnmatch(mask_, found.d_name, 0) == 0)
        return true;
    if (!all_dir_ || found.d_type == DT_REG)
        return false;
    struct stat status;
    return found.d_type == DT_DIR ||
           (::fstatat(::dirfd(folder_.get()), found.d_name, &status, 0) == 0 && S_ISDIR(status.st_mode));
}

void TDirWalkthrough::fill(TPathInformation &entry, const dirent &found) const
{
    const int folder = ::dirfd(folder_.get());
    mode_t type = DTTOIF(found.d_type);
    struct stat status;
    if (found.d_type == DT_UNKNOWN && ::fstatat(folder, found.d_name, &status, AT_SYMLINK_NOFOLLOW) == 0)
        type = status.st_mode & S_IFMT; // some file systems don't tell it in the listing

    const bool is_link = S_ISLNK(type);
    const bool needs_status = ((infos_ & infos_of_status) | infos_of_listing) != infos_of_listing ||
                              (is_link && infos_.contains(ninf_attribs));
    if (!needs_status || !entry.read_status(folder, found.d_name, true)) {
        entry.Attributes = TFileAttributeHelper::platform_set(type, found.d_name);
        entry.FileID = found.d_ino;
        entry.Available = infos_of_listing;
    }
    if (is_link)
        entry.Attributes.insert(TFileAttribute::faSymLink);

    if (!(infos_ & ENodeInfos{ninf_name, ninf_path, ninf_target}).empty()) {
        entry.Name = TPath::path_text(found.d_name);
        entry.Path = base_path_ + entry.Name;
        entry.Available = entry.Available | ENodeInfos{ninf_name, ninf_path};
    }
    if (is_link && infos_.contains(ninf_target))
        entry.complete({ninf_target});
}

IMaskMatcher new_mask_matcher(const QString &mask, bool use_regex)
{
    if (mask.isEmpty() || !use_regex)
        return [mask](const QString &name) { return mask.isEmpty() || TPath::is_matching(name, mask); };
    const QString pattern =
        QRegularExpression::escape(mask).replace("\\*"_L1, ".*"_L1).replace("\\?"_L1, "."_L1);
    const QRegularExpression expression(QRegularExpression::anchoredPattern(pattern),
                                        QRegularExpression::DotMatchesEverythingOption);
    return [expression](const QString &name) { return expression.match(name).hasMatch(); };
}

bool TDupeCheckList::find_or_add(QStringView path)
{
    const TPathInformation folder = TPath::GetInfos(path, {ninf_volumeid, ninf_fileid});
    if (folder.error_code != 0)
        return false;
    const auto identity = std::pair(folder.VolumeID, folder.FileID);
    if (paths_.contains(identity))
        return true;
    paths_.insert(identity, path.toString());
    return false;
}

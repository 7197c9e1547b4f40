#include "core/files/replacement.h"

#include "core/files/open.h"
#include "core/paths/file_system.h"
#include "core/paths/links.h"
#include "core/paths/native_path.h"
#include "core/paths/new_names.h"
#include "core/paths/path_parts.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstdio>
#include <tuple>

using namespace Qt::StringLiterals;

Replacement::Replacement(QStringView path, std::optional<mode_t> permissions, Unwritable unwritable)
    : error_(begin(path, permissions, unwritable))
{
}

int Replacement::begin(QStringView path, std::optional<mode_t> permissions, Unwritable unwritable)
{
    if (TPath::PathAttributes(path) == ESimplePathAttribute::spaOther)
        return EINVAL; // opening a pipe would wait for its other end
    old_ = TFile::Open(path, {.access = EFileAccess::write_access, .share = EFileShareMode::share_deny});
    if (!old_ && (errno == ETXTBSY || errno == EACCES) && unwritable == Unwritable::GivesWay)
        old_ = TFile::Open(path, {.share = EFileShareMode::share_deny}); // it is only locked
    if (!old_ && errno != ENOENT)
        return errno;
    struct stat old = {};
    if (old_ && ::fstat(old_.get(), &old) == 0 && !S_ISREG(old.st_mode))
        return EINVAL; // nothing takes the place of a device
    if (old_ && !permissions)
        permissions = old.st_mode;
    if (permissions)
        *permissions &= ACCESSPERMS; // new content must not run with the rights of an owner or a group

    // Where a link leads, the new version goes too.
    QString place = old_ ? TPath::GetFilenameByHandle(old_.get()) : TPath::GetTarget(path);
    while (!old_ && !TPath::GetSymlinkTarget(place).isEmpty())
        place = TPath::GetTarget(place);
    if (place.isEmpty())
        return ENOENT;
    const QString name = TPath::ExtractDirectory(place) + "/.fetchora-"_L1 + TPath::GetRandomFileName(10);
    file_ = TFile::Open(name, {.access = EFileAccess::write_access,
                               .mode = EFileOpenMode::fom_create_new,
                               .flags = {EFileFlags::flag_force_directories},
                               .permissions = permissions.value_or(0666)});
    if (!file_)
        return errno;
    place_ = TPath::native_path_or_none(place);
    name_ = TPath::native_path_or_none(name);

    // What root writes for a user stays the user's. Disks that know neither owners nor permissions refuse.
    if (old_)
        std::ignore = ::fchown(file_.get(), old.st_uid, old.st_gid);
    if (permissions)
        std::ignore = ::fchmod(file_.get(), *permissions); // the umask took some
    return 0;
}

Replacement::~Replacement()
{
    if (!name_.isEmpty())
        ::unlink(name_);
}

void Replacement::fail(int error)
{
    if (error_ == 0)
        error_ = error;
}

void Replacement::write(QByteArrayView bytes)
{
    while (error_ == 0 && !bytes.isEmpty()) {
        const ssize_t count = TEMP_FAILURE_RETRY(::write(file_.get(), bytes.data(), size_t(bytes.size())));
        if (count < 0)
            return fail(errno);
        bytes = bytes.sliced(count);
    }
}

int Replacement::commit(Until until)
{
    if (error_ == 0 && until == Until::OnDisk && ::fsync(file_.get()) != 0 &&
        errno != EINVAL) // some file systems have nothing to wait for
        fail(errno);
    if (error_ == 0 && ::close(file_.release()) != 0)
        fail(errno);
    if (error_ == 0 && ::rename(name_, place_) != 0)
        fail(errno);
    if (error_ != 0)
        return error_;

    name_.clear();
    return until == Until::OnDisk ? write_name_to_disk(place_) : 0;
}

int write_name_to_disk(const QByteArray &path)
{
    const Descriptor folder(::open(path.left(path.lastIndexOf('/') + 1), O_RDONLY | O_CLOEXEC));
    if (folder && ::fsync(folder.get()) == 0)
        return 0;
    // Some folders can't be read, and some file systems have nothing to wait for.
    const bool nobody_knows = errno == EACCES || errno == EINVAL || errno == ENOSYS || errno == EOPNOTSUPP;
    return nobody_knows ? 0 : errno;
}

/*
 * Reaches every place by openat() from one root descriptor, step by step, so that no path is
 * looked up as a whole. make_file() and make_link() only say how to create something under a given
 * name; put_in_place() finds the parent folder, supplies a temporary name in it and renames the
 * result. Errors travel in errno, so it must be read right after the call that failed. If error()
 * isn't 0 there is no root, and the operations fail.
 */
#include "core/archive/target_folder.h"

#include <QDir>
#include <QRandomGenerator>
#include <QScopeGuard>

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstdio>

namespace {

// O_PATH is enough to start further steps from and needs no right to read the folder.
constexpr int folder_flags = O_PATH | O_DIRECTORY | O_CLOEXEC;

int error_of(int result)
{
    return result == 0 ? 0 : errno;
}

TargetFolder::Steps without_last(const TargetFolder::Steps &steps)
{
    return steps.first(steps.size() - 1);
}

} // namespace

std::optional<TargetFolder::Steps> TargetFolder::steps_of(const QByteArray &name)
{
    Steps steps = name.split('/');
    // "/" and "." leave an empty list, which means the folder itself.
    steps.removeIf([](const QByteArray &step) { return step.isEmpty() || step == "."; });
    // Even "a/../b" is refused, but "..a" is an ordinary name.
    if (steps.contains("..") || name.contains('\0'))
        return {};
    return steps;
}

TargetFolder::TargetFolder(const QString &path)
{
    QDir().mkpath(path);
    root_ = Descriptor(::open(QFile::encodeName(path).constData(), folder_flags));
    error_ = root_ ? 0 : errno;
}

// Without a descriptor, errno tells why.
Descriptor TargetFolder::open_folder(const Steps &steps, bool make) const
{
    // A copy, because the loop replaces `folder` at each step and root_ must stay open.
    Descriptor folder(::fcntl(root_.get(), F_DUPFD_CLOEXEC, 0));
    for (const QByteArray &step : steps) {
        const auto open_step = [&] {
            // A symbolic link is no directory, so with these flags it fails here instead of being
            // followed.
            return ::openat(folder.get(), step.constData(), folder_flags | O_NOFOLLOW);
        };
        int next = open_step();
        if (next < 0 && errno == ENOENT && make && ::mkdirat(folder.get(), step.constData(), 0777) == 0)
            next = open_step();
        if (next < 0)
            return Descriptor();
        folder = Descriptor(next);
    }
    return folder;
}

int TargetFolder::put_in_place(const Steps &steps,
                               const std::function<int(int folder, const char *name)> &make) const
{
    if (steps.isEmpty())
        return EISDIR;
    const Descriptor folder = open_folder(without_last(steps), true);
    if (!folder)
        return errno;
    // In the same folder as the target, so that the rename never crosses file systems.
    const QByteArray beside =
        ".unpacking-" + QByteArray::number(QRandomGenerator::global()->generate64(), 36);
    // Also after success: between two names of one file, a rename leaves both.
    const auto tidy = qScopeGuard([&] { ::unlinkat(folder.get(), beside.constData(), 0); });
    if (const int error = make(folder.get(), beside.constData()))
        return error;
    return error_of(::renameat(folder.get(), beside.constData(), folder.get(), steps.last().constData()));
}

int TargetFolder::make_folder(const Steps &steps) const
{
    return open_folder(steps, true) ? 0 : errno;
}

int TargetFolder::make_file(const Steps &steps, mode_t permissions,
                            const std::function<int(int file)> &fill) const
{
    return put_in_place(steps, [&](int folder, const char *name) {
        Descriptor file(::openat(folder, name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, permissions));
        if (!file)
            return errno;
        if (const int error = fill(file.get()))
            return error;
        // Closed by hand because some file systems report a failed write only now, and the rename
        // must not follow then.
        return error_of(::close(file.release()));
    });
}

int TargetFolder::make_link(const Steps &steps, const Steps &existing) const
{
    if (existing.isEmpty())
        return EISDIR;
    // Nothing is made on this side: a missing folder means there is no file to link to.
    const Descriptor from = open_folder(without_last(existing), false);
    if (!from)
        return errno;
    return put_in_place(steps, [&](int folder, const char *name) {
        return error_of(::linkat(from.get(), existing.last().constData(), folder, name, 0));
    });
}

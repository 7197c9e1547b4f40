#pragma once

#include "core/files/descriptor.h"

#include <QByteArrayList>
#include <QString>

#include <sys/types.h>

#include <functional>
#include <optional>

// A folder that is filled by names from outside. Nothing leaves it: every step down is taken from an open
// folder, and none through a symbolic link. A new file takes the place of an old one whole, by one rename, so
// it isn't written into another name of that file either.
//
// The operations make missing folders and answer with the system's error number, 0 for success.
class TargetFolder {
public:
    using Steps = QByteArrayList;

    // "/a/./b" is a, then b. Nothing for a name that leads upwards or that the system would read as another.
    static std::optional<Steps> steps_of(const QByteArray &name);

    explicit TargetFolder(const QString &path);
    int error() const { return error_; }

    int make_folder(const Steps &steps) const;
    // The umask limits the permissions. `fill` gets the open file and answers as these do; it may throw.
    int make_file(const Steps &steps, mode_t permissions, const std::function<int(int file)> &fill) const;
    int make_link(const Steps &steps, const Steps &existing) const;

private:
    Descriptor open_folder(const Steps &steps, bool make) const;
    int put_in_place(const Steps &steps, const std::function<int(int folder, const char *name)> &make) const;

    Descriptor root_;
    int error_ = 0;
};

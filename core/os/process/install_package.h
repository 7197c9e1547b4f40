#pragma once

#include "core/os/process/run_wait.h"

// Runs a program as administrator on a file that the user could write, or that file itself, and removes the
// file. Where the arguments name it, they mean a copy that only root can change. It has this SHA-1 digest (in
// hexadecimal), whatever somebody makes of the file in the meantime; else nothing runs.
//
// With the number of a process, the program waits for its end. It may be ours: on_authorization tells when we
// can go.
//
// The exit code 0 means success. Nothing when it can't be started.
TRunWait *run_checked_as_admin(const QStringList &args, const QString &folder, const QString &file,
                               const QString &sha1, int wait_for_end_of = 0);

// Installs a Debian package that way.
TRunWait *install_pkg_as_admin(const QString &package, const QString &sha1, int wait_for_end_of = 0);

#pragma once

#include "core/os/process/run_wait.h"

// Installs a Debian package as administrator, after the process with that number has ended; it may be ours.
// What is installed has this SHA-256 digest (in hexadecimal), whatever somebody makes of the file in the
// meantime.
//
// The exit code 0 means success. Nothing when it can't be started.
TRunWait *install_pkg_as_admin(const QString &package, const QString &sha256, int wait_for_end_of);

#pragma once

#include "core/os/process/run_wait.h"

// Installs a Debian package as administrator and removes its file. What is installed has this SHA-1 digest
// (in hexadecimal), whatever somebody makes of the file in the meantime.
//
// With the number of a process, the installation waits for its end. It may be ours: on_authorization tells
// when we can go.
//
// The exit code 0 means success. Nothing when it can't be started.
TRunWait *install_pkg_as_admin(const QString &package, const QString &sha1, int wait_for_end_of = 0);

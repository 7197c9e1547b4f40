#pragma once

#include "core/files/descriptor.h"
#include "core/paths/path_types.h"

#include <QStringView>

#include <sys/types.h>

namespace TFile {

struct OpenOptions {
    EFileAccess access = EFileAccess::read_access;
    // share_deny, share_allow_read and share_allow_write lock the file.
    EFileShareMode share = EFileShareMode::share_allow_all;
    EFileOpenMode mode = EFileOpenMode::fom_open_existing;
    EFileFlagSet flags = {};
    quint32 timeout_ms = 2000; // how long to wait while somebody else has it locked
    mode_t permissions = 0666; // of a new file, less the umask; secrets take 0600
};

// The one way to open a file. While somebody else has it locked, it can only be read, and nothing is cut off
// it. Without a descriptor, errno tells why.
Descriptor Open(QStringView path, const OpenOptions &options);

} // namespace TFile

#pragma once

#include "core/log/log.h"

// Unpacks a ".xz" or ".gz" tar archive into a folder and removes it. Nothing in the folder changes before all
// of it is unpacked and on the disk; then each file takes its place by one rename, whatever stands there,
// be it a folder. An archive with links, devices or pipes is refused. For a worker.
bool unpack_update(const QString &archive, const QString &folder, const ObjectLog &log);

#pragma once

#include "core/streams/whole_stream.h"

#include <QString>

// Bringing a finished file to its place. To another disk that takes long, so it belongs on a worker.

struct Placement {
    int error = 0; // of the system
    QString path = {};
};

// Under the wanted name, or the next one like it that no file has.
Placement place_beside(const QString &source, const QString &wanted,
                       const TCopyProgressCallback &progress = {});
// What stands there is gone only when the new file is complete.
Placement place_over(const QString &source, const QString &target,
                     const TCopyProgressCallback &progress = {});

// Why it failed, and what the user can do about it.
QString placement_problem(int error, const QString &target);

#pragma once

#include "core/streams/whole_stream.h"
#include "engine/model/deliveries.h"

#include <optional>

// Bringing a finished file to its place. To another disk that takes long, so it belongs on a worker.

// What a question about a place has named, and its answer is about. Some disks number their files anew, so
// these tell one from another.
struct StandingFile {
    QString path = {};
    FileMarks marks = {};

    bool operator==(const StandingFile &) const = default;
};
std::optional<StandingFile> standing_file(const QString &path); // nothing where the place is free

struct Placement {
    QString source = {};
    QString target = {};
    QString item_id = {};
    // That alone may go for it. Any other that is there, or comes meanwhile, gives EEXIST.
    std::optional<StandingFile> replaced = {};
};

// The answer is an error of the system, or 0. The file appears whole; a failure leaves everything as it was.
int place_file(const Placement &placement, const TCopyProgressCallback &progress = {});

// That place, or where something is there, the next name that is free.
QString free_path(const QString &wanted);

// Removes what a killed program had copied of it.
void clear_placement(const Placement &placement);
// The same for all copies out of this folder that were cut off and whose disks are there.
void clear_cut_copies(const QString &working_folder);

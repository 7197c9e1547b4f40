#pragma once

#include "core/paths/path_types.h"

#include <QString>

#include <optional>

// Whether downloads can be written where the settings say.

struct FolderProblem {
    QString folder;
    ETouchResult result;
    QLatin1StringView setting = {}; // that names the folder

    // For the main thread: made elsewhere, the text wouldn't follow a change of language.
    QString message() const;
    QString reason() const;
    QString solution() const;
};

// The first problem, if there is one. Missing folders are created. Any thread may ask: a sleeping disk takes
// its time.
std::optional<FolderProblem> check_folders(const QString &working_folder, const QString &target_folder);

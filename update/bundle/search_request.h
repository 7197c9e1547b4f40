#pragma once

#include "core/os/machine/exe_version.h"
#include "update/bundle/update_host.h"
#include "update/bundle/update_types.h"
#include "update/online/post_params.h"

struct ProgramFacts {
    QString version = QStringLiteral("0"); // both are "0" of a program that isn't there
    QString hash = QStringLiteral("0");
};

// What is installed.
struct Installed {
    TExeVersion program = {};
    ProgramFacts download_engine = {};
    ProgramFacts conversion_engine = {};
    ProgramFacts proxy = {};
};

// The work of finding that out. It reads the programs' files, so it is for a worker.
std::function<Installed()> survey(const InstalledPrograms &programs);

struct Search {
    EUpdateCheckFlavor flavor = EUpdateCheckFlavor::updatecheck_automatic;
    TVersionSet version_map = {};
    QString target_directory = {};
    std::optional<TranslationFacts> translation = {};
};

QStringList version_names(TVersionSet versions); // "beta", "rc", ...

// All that a search tells the service, of this machine too. The README lists it.
TpostParams search_parameters(const Search &search, const Installed &installed);

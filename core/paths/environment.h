#pragma once

#include <QString>

#include <optional>

namespace TEnvironment {

// The name counts in capitals. PROGRAMDATA and APPDATA are folders that every system has.
std::optional<QString> find_var(QStringView name);

} // namespace TEnvironment

namespace TPath {

// Replaces the "~" of "~/clips" and every %NAME%, by a known folder if asked for, else by an environment
// variable; what names neither stays. "~user" is left to Expand(). Only for paths that the user or a
// setting wrote, never for titles.
QString ResolveEnvVarReferences(QStringView path, bool include_KF_Constants);

} // namespace TPath

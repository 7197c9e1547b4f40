#pragma once

#include "core/localisation/catalogue.h"

// A translation in the INI form of older versions. Nothing, and a line in the log, where it can't be used.
std::optional<TTranslation> load_ini(const TranslatedSoftware &software, const QString &path);

#pragma once

#include <QStringView>

#include <memory>

class TNakedOriginalProvider;

// Begins the names of the originals file and of all translation files.
inline constexpr QStringView software_name = u"Fetchora 6";

// The texts that the build has found in this program's sources.
std::shared_ptr<const TNakedOriginalProvider> load_own_originals();

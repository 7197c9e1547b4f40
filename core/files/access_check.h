#pragma once

#include "core/types/enum_set.h"

#include <QStringView>

#include <boost/describe/enum.hpp>

BOOST_DEFINE_FIXED_ENUM_CLASS(EAccessCheckResult, quint8, access_check_invalid_path,
                              access_check_path_too_long, access_check_file, access_check_directory,
                              access_check_read, access_check_write, access_check_execute)
using EAccessCheckResults = EnumSet<EAccessCheckResult>;

namespace TPath {

// What a path is and what its permissions let this process do with it; empty for a missing one.
EAccessCheckResults CheckAccess(QStringView path);

} // namespace TPath

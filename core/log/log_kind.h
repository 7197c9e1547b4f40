#pragma once

#include "core/types/enum_set.h"

#include <QString>

#include <boost/describe/enum.hpp>

// What an event is, the gravest first. The numbers stand in stored logs.
BOOST_DEFINE_FIXED_ENUM_CLASS(Tlog_kind, quint8, LK_DECORATION, LK_GROUP, LK_SHOWSTOPPER, LK_CRITICAL,
                              LK_EXCEPTION, LK_ERROR, LK_WARNING, LK_HINT, LK_IMPORTANT, LK_INFO, LK_VERBOSE,
                              LK_VERYVERBOSE, LK_DEBUG, LK_UNDEFINED)
using Tlog_kinds = EnumSet<Tlog_kind>;
using enum Tlog_kind;
inline constexpr Tlog_kinds log_error_kinds{LK_SHOWSTOPPER, LK_CRITICAL, LK_EXCEPTION, LK_ERROR};

// "Error", in English: the text log holds it too.
QString log_kind_caption(Tlog_kind kind);
Tlog_kind log_kind_from_caption(QStringView caption); // whatever its capitals; else LK_UNDEFINED

#pragma once

#include "core/log/log_event.h"

// The first event in the order of the tree that is younger than `after` and of one of these kinds; any kind
// where none is named.
LogEventPtr select_next(const TLogEvent &group, const LogEventPtr &after, Tlog_kinds kinds);
// The last event of the group itself that is as grave as `kind` or graver.
LogEventPtr select_last(const TLogEvent &group, Tlog_kind kind);
// Whatever stands in a group: its own events, then those of each group among them.
QList<LogEventPtr> select_all(const TLogEvent &group);

#pragma once

#include "core/log/log_event.h"

#include <QMap>

// The first event of one of these kinds that follows `after` in the order of the tree, where a group is
// followed by what stands in it. Any kind where none is named; from the start without `after`.
LogEventPtr select_next(const TLogEvent &group, const LogEventPtr &after, Tlog_kinds kinds);
// The last event of the group itself that is as grave as `kind` or graver. Groups and decorations are not.
LogEventPtr select_last(const TLogEvent &group, Tlog_kind kind);
// Whatever stands in a group: its own events, then those of each group among them.
QList<LogEventPtr> select_all(const TLogEvent &group);

// The events that name one category.
struct TLogCategory {
    quint32 uid = 0;
    QString name;
    QList<LogEventPtr> events = {};
};
using TLogCategoryDictionary = QMap<QString, TLogCategory>;
TLogCategoryDictionary categories_of(const QList<LogEventPtr> &events);

#pragma once

#include "core/log/log_event.h"

#include <QMap>

#include <climits>

// The first event of one of these kinds that follows `after` in the order of the tree, where a group is
// followed by what stands in it. Any kind where none is named; from the start without `after`.
LogEventPtr select_next(const TLogEvent &group, const LogEventPtr &after, Tlog_kinds kinds);
// The last event of the group itself that is as grave as `kind` or graver. Groups and decorations are not.
LogEventPtr select_last(const TLogEvent &group, Tlog_kind kind);
// Whatever stands in a group: its own events, then those of each group among them.
struct LogSelection {
    Tlog_kinds discard = {};    // left out, but not what stands in such a group
    LogEventPtr stop_at = {};   // the group that holds it gives only its own events before it
    bool with_file_uri = false; // only those that name a file
    int depth = INT_MAX;        // how far down groups are entered
};
QList<LogEventPtr> select_all(const TLogEvent &group, const LogSelection &selection = {});

// Null where there is none. A path is ".engine.probe" from `group`, or begins with the group's own path.
LogGroupPtr find_group(const LogGroupPtr &group, const QString &path);
std::shared_ptr<TLogGroup> find_or_add_group(std::shared_ptr<TLogGroup> group, const QString &path);
LogGroupPtr find_group(const LogGroupPtr &group, quint32 uid); // itself too
LogGroupPtr find_root(const TLogEvent &event); // the outermost group around it, or the root itself
bool is_child_of(const TLogEvent &event, const TLogEvent &group); // at any depth; a root is its own child

// The same for events that say the same, whenever and wherever they were logged.
qint32 event_hash(const TLogEvent &event);

// The events that name one category.
struct TLogCategory {
    quint32 uid = 0;
    QString name;
    QList<LogEventPtr> events = {};
};
using TLogCategoryDictionary = QMap<QString, TLogCategory>;
TLogCategoryDictionary categories_of(const QList<LogEventPtr> &events);

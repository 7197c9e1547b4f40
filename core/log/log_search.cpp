#include "core/log/log_search.h"

#include "core/log/fnv_hash.h"

#include <algorithm>

namespace {

// `ahead` is the event that the walk has yet to pass.
LogEventPtr first_behind(const TLogEvent &group, const TLogEvent *&ahead, Tlog_kinds kinds)
{
    for (const LogEventPtr &event : group.child_list()) {
        if (!ahead && (kinds.empty() || kinds.contains(event->kind)))
            return event;
        if (ahead && event->uid == ahead->uid)
            ahead = nullptr;
        if (const LogEventPtr found = first_behind(*event, ahead, kinds))
            return found;
    }
    return {};
}

} // namespace

LogEventPtr select_next(const TLogEvent &group, const LogEventPtr &after, Tlog_kinds kinds)
{
    const TLogEvent *ahead = after.get();
    return first_behind(group, ahead, kinds);
}

LogEventPtr select_last(const TLogEvent &group, Tlog_kind kind)
{
    const QList<LogEventPtr> events = group.child_list();
    const auto found = std::find_if(events.rbegin(), events.rend(), [&](const LogEventPtr &event) {
        return event->kind > LK_GROUP && event->kind <= kind;
    });
    return found != events.rend() ? *found : LogEventPtr();
}

QList<LogEventPtr> select_all(const TLogEvent &group)
{
    const QList<LogEventPtr> events = group.child_list();
    QList<LogEventPtr> all = events;
    for (const LogEventPtr &event : events)
        all += select_all(*event);
    return all;
}

TLogCategoryDictionary categories_of(const QList<LogEventPtr> &events)
{
    TLogCategoryDictionary categories;
    for (const LogEventPtr &event : events) {
        const QString &name = event->category;
        if (name.isEmpty())
            continue;
        if (!categories.contains(name))
            categories.insert(name, {fnv1a(name), name});
        categories[name].events += event;
    }
    return categories;
}

#include "core/log/log_search.h"

#include <algorithm>

LogEventPtr select_next(const TLogEvent &group, const LogEventPtr &after, Tlog_kinds kinds)
{
    const THRTimeStamp reference = after ? after->when_ticks : THRTimeStamp();
    for (const LogEventPtr &event : group.child_list()) {
        if (event->when_ticks > reference && (kinds.empty() || kinds.contains(event->kind)))
            return event;
        if (const LogEventPtr found = select_next(*event, after, kinds))
            return found;
    }
    return {};
}

LogEventPtr select_last(const TLogEvent &group, Tlog_kind kind)
{
    const QList<LogEventPtr> events = group.child_list();
    const auto found = std::find_if(events.rbegin(), events.rend(),
                                    [&](const LogEventPtr &event) { return event->kind <= kind; });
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

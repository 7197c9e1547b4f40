/*
 * Searches a log: for the next or last event of some kinds, for those that a selection lets
 * through, for groups by path or uid, and for the root above an event. The walks go down through
 * child_list, and up through the weak parent pointers. Events are told apart by uid and not by
 * address, since a changed copy may have replaced the one a caller holds. Only find_or_add_group
 * can change the log.
 */
#include "core/log/log_search.h"

#include "core/log/fnv_hash.h"
#include "core/log/log_group.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// `ahead` is the event that the walk has yet to pass.
LogEventPtr first_behind(const TLogEvent &group, const TLogEvent *&ahead, Tlog_kinds kinds)
{
    // `ahead` is shared by the whole recursion: once the walk passes that event it becomes null,
    // and the next one that fits is the result. An event comes before its children: with A, B
    // holding C, and D, the one after B is C and the one after C is D.
    for (const LogEventPtr &event : group.child_list()) {
        // Stands before the check of the uid, so that the event itself is not returned as its own
        // successor.
        if (!ahead && (kinds.empty() || kinds.contains(event->kind)))
            return event;
        if (ahead && event->uid == ahead->uid)
            ahead = nullptr;
        if (const LogEventPtr found = first_behind(*event, ahead, kinds))
            return found;
    }
    return {};
}

LogGroupPtr group_among(const QList<LogEventPtr> &events, const auto &fits)
{
    for (const LogEventPtr &event : events) {
        if (auto group = std::dynamic_pointer_cast<const TLogGroup>(event); group && fits(*group))
            return group;
    }
    return {};
}

// Nothing for a path that leads elsewhere.
std::optional<QStringList> ids_below(const TLogGroup &group, const QString &path)
{
    const QString own = group.path();
    // For the group "root.engine", both "root.engine.pump" and ".pump" leave "pump" to look for.
    // "root.engineer" leaves "eer", which has no point in front and is refused. The group's own
    // path or an empty one gives an empty list, meaning the group itself.
    const QString rest = path.startsWith(own) ? path.sliced(own.size()) : path;
    if (!rest.isEmpty() && !rest.startsWith(u'.'))
        return std::nullopt;
    return rest.split(u'.', Qt::SkipEmptyParts);
}

} // namespace

LogEventPtr select_next(const TLogEvent &group, const LogEventPtr &after, Tlog_kinds kinds)
{
    // Without `after` nothing has to be passed, so the first event that fits is found.
    const TLogEvent *ahead = after.get();
    return first_behind(group, ahead, kinds);
}

LogEventPtr select_last(const TLogEvent &group, Tlog_kind kind)
{
    const QList<LogEventPtr> events = group.child_list();
    const auto found = std::find_if(events.rbegin(), events.rend(), [&](const LogEventPtr &event) {
        // A smaller number is graver: LK_WARNING finds the last warning or error of any sort.
        // Groups and decorations are left out, and only direct children are looked at.
        return event->kind > LK_GROUP && event->kind <= kind;
    });
    return found != events.rend() ? *found : LogEventPtr();
}

// Puts the chosen children of a group before those from deeper levels, so the result isn't in the
// order of a printed log.
QList<LogEventPtr> select_all(const TLogEvent &group, const LogSelection &selection)
{
    const QList<LogEventPtr> events = group.child_list();
    QList<LogEventPtr> all;
    for (const LogEventPtr &event : events) {
        // Ends this level at once, so the events before it are returned without what stands in
        // them. Met deeper down, it ends only the list of its own group.
        if (selection.stop_at && event->uid == selection.stop_at->uid)
            return all;
        if (!selection.discard.contains(event->kind) &&
            !(selection.with_file_uri && event->file_uri.isEmpty()))
            all += event;
    }
    // With a depth of 0 only direct children count; each level below uses up one. Groups that were
    // not chosen themselves are still searched.
    if (LogSelection below = selection; --below.depth >= 0) {
        for (const LogEventPtr &event : events)
            all += select_all(*event, below);
    }
    return all;
}

LogGroupPtr find_group(const LogGroupPtr &group, const QString &path)
{
    const std::optional<QStringList> ids = ids_below(*group, path);
    if (!ids)
        return {};
    LogGroupPtr found = group;
    for (const QString &id : *ids) {
        // Once an id isn't found, the rest are passed over and the result stays null.
        if (found)
            found = group_among(found->child_list(),
                                [&](const TLogGroup &inner) { return inner.group_id() == id; });
    }
    return found;
}

std::shared_ptr<TLogGroup> find_or_add_group(std::shared_ptr<TLogGroup> group, const QString &path)
{
    const std::optional<QStringList> ids = ids_below(*group, path);
    if (!ids)
        return {};
    // Each missing group on the way is made, with its id as title too.
    for (const QString &id : *ids)
        group = group->find_group(id, id);
    return group;
}

LogGroupPtr find_group(const LogGroupPtr &group, quint32 uid)
{
    // The group itself is put at the end, so its own uid is found as well.
    return group_among(select_all(*group) << group, [&](const TLogGroup &inner) { return inner.uid == uid; });
}

LogGroupPtr find_root(const TLogEvent &event)
{
    if (const LogGroupPtr parent = event.parent_group.lock())
        return find_root(*parent);
    const auto *group = dynamic_cast<const TLogGroup *>(&event);
    // Only a reference is at hand here, so the shared pointer comes from the group itself. An
    // event that is in no group and isn't one gives null.
    return group ? group->weak_from_this().lock() : nullptr;
}

bool is_child_of(const TLogEvent &event, const TLogEvent &group)
{
    const LogGroupPtr parent = event.parent_group.lock();
    // At the top, a group counts as standing in itself; one that has a parent does not.
    if (!parent)
        return event.kind == LK_GROUP && event.uid == group.uid;
    return parent->uid == group.uid || is_child_of(*parent, group);
}

// Neither time nor uid goes into the key, so repeats of the same message by the same thread have
// the same hash.
qint32 event_hash(const TLogEvent &event)
{
    // The values are filled in by one call, so a "%1" in the event's text is not taken for a place
    // to fill.
    QString key = u"cln|%1|typ|%2|tid|%3|txt|%4|cat|%5|"_s.arg(
        event.kind == LK_GROUP ? u"TLogGroup"_s : u"TLogEvent"_s, QString::number(int(event.kind)),
        QString::number(event.thread_id), event.text(), event.category);
    if (event.context)
        key += u"ctx|%1|"_s.arg(event.context->uid);
    return qint32(fnv1a(key));
}

TLogCategoryDictionary categories_of(const QList<LogEventPtr> &events)
{
    TLogCategoryDictionary categories;
    for (const LogEventPtr &event : events) {
        const QString &name = event->category;
        if (name.isEmpty())
            continue;
        // The number comes from the name alone, so a category has the same one in different logs.
        if (!categories.contains(name))
            categories.insert(name, {fnv1a(name), name});
        categories[name].events += event;
    }
    return categories;
}

/*
 * Holds the tree of events behind the logs and tells observers of each change. The groups of a
 * tree share one Tree object with the mutex, the last uid and the observers, so a lock taken in
 * one group holds for all. Public methods take that lock and leave the work to append(), replace()
 * and append_group(), which expect it to be held. A logged event is not altered but replaced by a
 * changed copy, as readers may still hold the old one.
 */
#include "core/log/log_group.h"

#include "core/log/secrets.h"

#include <QUuid>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

// Pages and servers choose how long their titles and messages are.
constexpr qsizetype longest_text = 8192;
// A text of 8200 characters stays whole, being within 8192 + 48. One of 10000 becomes 8192
// characters and "... (1808 more characters)", 8218 in all, which a second pass leaves alone.
constexpr qsizetype longest_note = 48; // which tells of the cut: a text that has one is not cut again

// In this order, since a secret that is cut may not look like one any more.
void make_fit_for_log(LogTexts &texts)
{
    hide_secrets(texts);
    for (TLogTextFormatEntry &entry : texts) {
        if (entry.text.size() <= longest_text + longest_note)
            continue;
        // If the first character to go is the second half of a surrogate pair, its first half goes
        // too, and 8191 are kept.
        const qsizetype kept = longest_text - (entry.text[longest_text].isLowSurrogate() ? 1 : 0);
        // The original format and arguments are given up here, so from now on only the note can be
        // translated.
        entry = {u"%s... (%d more characters)"_s,
                 {entry.text.first(kept), entry.text.size() - kept},
                 entry.checked};
    }
}

bool is_repeat(const TLogEvent &event, const TLogEvent &last)
{
    const auto same_text = [](const TLogTextFormatEntry &a, const TLogTextFormatEntry &b) {
        return a.text == b.text && a.checked == b.checked;
    };
    // Times are not compared, as they differ between repetitions. A group is never a repeat, since
    // each has children of its own.
    return last.kind != LK_GROUP && event.kind == last.kind && event.thread_id == last.thread_id &&
           event.context == last.context && event.category == last.category &&
           event.file_uri == last.file_uri && event.opaque == last.opaque &&
           event.extra_data == last.extra_data && std::ranges::equal(event.texts, last.texts, same_text);
}

} // namespace

// One that fails hears no more, and whoever logs goes on. It can't be logged from here.
template <class Tell>
void TLogGroup::Tree::tell(const Tell &tell)
{
    // Observers are called with the tree's lock held, so they hear of changes in the order in
    // which these happen. Returning true drops the observer in the same pass.
    std::erase_if(observers, [&](LogObserver *observer) {
        try {
            tell(*observer);
            return false;
        } catch (const std::exception &error) {
            std::fprintf(stderr, "An observer of the log fails: %s\n", error.what());
            return true;
        }
    });
}

// Makes a root, with a tree and a layout of its own; append() hands the layout down to whatever is
// added.
TLogGroup::TLogGroup(const QString &id, const TLogEvent &event)
    : TLogGroup(id, event, std::make_shared<Tree>())
{
    layout_ = std::make_shared<LogLayout>();
    // A uid that came with the event is kept; otherwise the root of a new tree gets 1.
    if (uid == 0)
        uid = ++tree_->last_uid;
}

TLogGroup::TLogGroup(const QString &id, const TLogEvent &event, std::shared_ptr<Tree> tree)
    : TLogEvent(event), group_id_(id), tree_(std::move(tree))
{
    // Set whatever the event says, because is_repeat() and event_update() know groups by this
    // kind.
    kind = LK_GROUP;
}

QString TLogGroup::path() const
{
    const LogGroupPtr parent = parent_group.lock();
    // Group "auto_update" in the root "root" gives "root.auto_update". Without a living parent the
    // path is the id alone.
    return parent ? parent->path() + u'.' + group_id_ : group_id_;
}

TLogGroup::Frame TLogGroup::frame() const
{
    const std::lock_guard lock(tree_->mutex);
    return frame_;
}

void TLogGroup::set_frame(const Frame &frame)
{
    const std::lock_guard lock(tree_->mutex);
    frame_ = frame;
}

QList<LogEventPtr> TLogGroup::child_list() const
{
    const std::lock_guard lock(tree_->mutex);
    // The copy is a snapshot, which callers can walk without the lock.
    return children_;
}

int TLogGroup::kind_count(Tlog_kind log_type) const
{
    const std::lock_guard lock(tree_->mutex);
    return kind_counts_.at(std::size_t(log_type));
}

LogEventPtr TLogGroup::AddLog(const std::shared_ptr<TLogEvent> &event)
{
    make_fit_for_log(event->texts);
    event->uid = 0; // a copy of a logged event is another event

    const std::lock_guard lock(tree_->mutex);
    // Only the last child is compared, so A, B, A makes three entries, while A, A, A makes one
    // with a repeat_count of 2.
    if (children_.isEmpty() || !is_repeat(*event, *children_.last())) {
        append(event);
    } else {
        // The copy keeps uid and time of the first one; only the count and the last moment move
        // on.
        const auto repeated = std::make_shared<TLogEvent>(*children_.last());
        ++repeated->repeat_count;
        repeated->last_ticks = event->last_ticks;
        replace(children_.last(), repeated);
    }
    return children_.last();
}

bool TLogGroup::event_update(const std::shared_ptr<TLogEvent> &event)
{
    // A new event has no parent yet and ends here. A copy of a logged one still has its parent and
    // uid, by which it is found.
    if (event->parent_group.lock().get() != this)
        return false;
    make_fit_for_log(event->texts);

    const std::lock_guard lock(tree_->mutex);
    // Searched from the end, where recent events are found after few steps.
    const auto found = std::ranges::find(children_.rbegin(), children_.rend(), event->uid, &TLogEvent::uid);
    // A plain event in place of a group would take the group's children out of the log.
    if (found == children_.rend() || (*found)->kind == LK_GROUP)
        return false;
    replace(*found, event);
    return true;
}

std::shared_ptr<TLogGroup> TLogGroup::find_group(const QString &id, const QString &title)
{
    TLogEvent event(LK_GROUP, title);
    make_fit_for_log(event.texts);

    const std::lock_guard lock(tree_->mutex);
    const auto found = groups_.constFind(id);
    // A group that exists keeps its first title. Search and insertion share one lock, so two
    // threads with the same id get the same group.
    return found != groups_.cend() ? *found : append_group(id, event);
}

void TLogGroup::event_remove(const TLogEvent &event)
{
    LogEventPtr removed; // freed when the lock is free again
    const std::lock_guard lock(tree_->mutex);
    // Compared by uid, since the caller may hold an older copy that has been replaced in the
    // meantime.
    const auto found = std::ranges::find(children_, event.uid, &TLogEvent::uid);
    if (found == children_.end())
        return;
    removed = *found;
    children_.erase(found);
    // Frees the id of a removed group, so that find_group() makes a new one instead of giving one
    // that is no longer in the log.
    groups_.removeIf([&](const auto &group) { return group.value() == removed; });
    tree_->tell([&](LogObserver &observer) { observer.removed(removed); });
}

void TLogGroup::clear()
{
    QList<LogEventPtr> removed; // freed when the lock is free again
    const std::lock_guard lock(tree_->mutex);
    removed.swap(children_);
    // Must go along with children_, or find_group() would still give groups that have left the
    // tree.
    groups_.clear();
    for (const LogEventPtr &event : removed)
        tree_->tell([&](LogObserver &observer) { observer.removed(event); });
}

void TLogGroup::sort(bool recursive)
{
    {
        // This block ends before group_list() takes the same lock.
        const std::lock_guard lock(tree_->mutex);
        // Events with equal ticks keep their order.
        std::ranges::stable_sort(children_, {},
                                 [](const LogEventPtr &event) { return event->when_ticks.Ticks; });
    }
    if (recursive) {
        for (const std::shared_ptr<TLogGroup> &group : group_list())
            group->sort(true);
    }
}

QList<std::shared_ptr<TLogGroup>> TLogGroup::group_list()
{
    QList<std::shared_ptr<TLogGroup>> groups;
    // Walks a snapshot, so the lock is not held while the groups are picked out.
    for (const LogEventPtr &event : child_list()) {
        if (const auto group = std::dynamic_pointer_cast<const TLogGroup>(event))
            groups += std::const_pointer_cast<TLogGroup>(group); // made here, and never const
    }
    return groups;
}

void TLogGroup::item_add(const std::shared_ptr<TLogEvent> &event)
{
    const std::lock_guard lock(tree_->mutex);
    // Unlike AddLog(), this merges no repetitions and keeps a uid that the event brings along.
    append(event);
}

std::shared_ptr<TLogGroup> TLogGroup::new_group(const QString &id, const TLogEvent &event)
{
    const std::lock_guard lock(tree_->mutex);
    // An id in use is not looked up: a second group is made, and find_group() gives the newer one
    // from then on.
    return append_group(id.isEmpty() ? QUuid::createUuid().toString().toUpper() : id, event);
}

void TLogGroup::register_observer(LogObserver *observer) const
{
    const std::lock_guard lock(tree_->mutex);
    // The observer is not owned and must be unregistered before it dies. It hears of the whole
    // tree, whichever group it was registered with.
    tree_->observers.push_back(observer);
}

void TLogGroup::unregister_observer(LogObserver *observer) const
{
    const std::lock_guard lock(tree_->mutex);
    // Waits for a call in progress on another thread, as those run under this lock; afterwards
    // none follows.
    std::erase(tree_->observers, observer);
}

void TLogGroup::append(const std::shared_ptr<TLogEvent> &event)
{
    if (event->uid == 0)
        event->uid = ++tree_->last_uid;
    // What the log fills in must be set before the event is shared and told of. Children of the
    // root, whose depth is 0, get 1.
    event->parent_group = weak_from_this();
    event->depth = depth + 1;
    event->layout_ = layout_;
    children_.append(event);
    // Kinds above LK_UNDEFINED are counted as that one, which keeps the index in range.
    ++kind_counts_[std::size_t(std::min(event->kind, LK_UNDEFINED))];
    tree_->tell([&](LogObserver &observer) { observer.added(event); });
}

void TLogGroup::replace(LogEventPtr &child, const std::shared_ptr<TLogEvent> &event)
{
    // `child` is the place in children_ itself, so the new event stands where the old one stood.
    child = event;
    tree_->tell([&](LogObserver &observer) { observer.changed(child); });
}

std::shared_ptr<TLogGroup> TLogGroup::append_group(const QString &id, const TLogEvent &event)
{
    const std::shared_ptr<TLogGroup> group(new TLogGroup(id, event, tree_));
    // Entered before append() tells the observers, so the group is already known by its id when
    // they hear of it.
    groups_.insert(id, group);
    append(group);
    return group;
}

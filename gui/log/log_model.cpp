/*
 * Shows a tree of log events as a flat list, in which the children of an open group follow it. The
 * log may report changes on any thread; they are gathered for a moment, then refresh() lists the
 * wanted rows anew and turns the shown ones into them with as few removals and insertions as it
 * can. Which groups are open is kept by uid, apart from the rows, so opening, closing and
 * revealing only change that table and refresh.
 */
#include "gui/log/log_model.h"

#include <QSet>

#include <algorithm>

namespace {

constexpr std::chrono::milliseconds gathering(100);
constexpr qsizetype rows_behind_revealed = 20; // what came of it

quint32 uid_of(const LogModel::Row &row)
{
    return row.event->uid;
}

// Whether rows were only added. That is the rule, and quickly seen.
bool holds_in_order(const std::vector<LogModel::Row> &all, const std::vector<LogModel::Row> &some)
{
    // One walk through both lists: 1 3 is found in 1 2 3 4, but 3 1 isn't, as no 1 comes after the
    // 3.
    auto next = some.begin();
    for (const LogModel::Row &row : all) {
        if (next != some.end() && uid_of(*next) == uid_of(row))
            ++next;
    }
    return next == some.end();
}

} // namespace

LogModel::LogModel(QObject *parent) : QAbstractListModel(parent)
{
    refresh_timer_.setSingleShot(true);
    refresh_timer_.setInterval(gathering);
    connect(&refresh_timer_, &QTimer::timeout, this, &LogModel::refresh);
}

LogModel::~LogModel()
{
    // The log would otherwise go on calling an observer that is gone.
    if (root_)
        root_->unregister_observer(this);
}

void LogModel::set_display_root(const LogGroupPtr &root)
{
    if (root == root_)
        return;
    beginResetModel();
    if (root_)
        root_->unregister_observer(this);
    root_ = root;
    if (root_)
        root_->register_observer(this);
    rows_ = {};
    open_groups_.clear();
    endResetModel();
    refresh();
}

void LogModel::set_translated(bool value)
{
    // No row moves, but other texts may need other heights, so views are made to lay out
    // everything again.
    emit layoutAboutToBeChanged();
    translated_ = value;
    emit layoutChanged();
}

void LogModel::set_events_display_limit(qsizetype value)
{
    events_display_limit_ = value;
    refresh();
}

void LogModel::set_open(int index, bool is_open)
{
    const TLogEvent &event = *rows_[index].event;
    if (event.kind != LK_GROUP || is_open == rows_[index].is_open)
        return;
    // Zero asks for no more rows than the display limit; reveal() may raise it.
    if (is_open)
        open_groups_.insert(event.uid, 0);
    else
        open_groups_.remove(event.uid);
    refresh();
}

QModelIndex LogModel::reveal(const LogEventPtr &event)
{
    LogEventPtr inner = event;
    while (const LogGroupPtr group = inner->parent_group.lock()) {
        const QList<LogEventPtr> events = group->child_list();
        const qsizetype place = std::ranges::find(events, inner->uid, &TLogEvent::uid) - events.begin();
        qsizetype &shown = open_groups_[group->uid];
        // Raises the number of rows shown in this group far enough to include the event. At place
        // 150 it becomes 150 + 1 + 20 = 171, and a higher number from before stays.
        shown = std::max(shown, place + 1 + rows_behind_revealed);
        inner = group;
    }
    refresh();
    // An event that isn't below the displayed root is not found; the number is then one past the
    // last row, which gives an invalid index.
    return index(int(std::ranges::find(rows_, event->uid, uid_of) - rows_.begin()));
}

int LogModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(rows_.size());
}

QVariant LogModel::data(const QModelIndex &index, int role) const
{
    const TLogEvent &event = *rows_[index.row()].event;
    if (role == Qt::DisplayRole)
        return event.text_list(translated_).join(u'\n');
    if (role == Qt::ToolTipRole || role == Qt::AccessibleDescriptionRole)
        return log_kind_caption(event.kind);
    return {};
}

// On any thread, while the log is locked.
void LogModel::refresh_soon()
{
    // Only the first call since the last refresh starts the timer, so a flood of events posts one
    // message. It is queued because a timer has to be started on its own thread.
    if (!is_stale_.exchange(true))
        QMetaObject::invokeMethod(&refresh_timer_, qOverload<>(&QTimer::start), Qt::QueuedConnection);
}

// The log is read anew, so nothing can be missed or come twice. Rows that stay keep their selection.
void LogModel::refresh()
{
    // Cleared before the log is read: an event that comes in during the reading then asks for
    // another refresh.
    is_stale_ = false;
    std::vector<Row> wanted;
    wanted.reserve(rows_.size());
    if (root_)
        list_rows(root_->child_list(), std::numeric_limits<qsizetype>::max(), wanted);
    // take_rows() only inserts in passing and cuts off the end, so rows that are gone have to be
    // removed first.
    if (!holds_in_order(wanted, rows_))
        remove_all_but(wanted);
    take_rows(wanted);
}

void LogModel::list_rows(const QList<LogEventPtr> &events, qsizetype most, std::vector<Row> &rows) const
{
    for (qsizetype i = 0; i < std::min(events.size(), most); ++i) {
        const LogEventPtr &event = events[i];
        if (event->kind != LK_GROUP) {
            rows.push_back({event});
            continue;
        }
        const QList<LogEventPtr> children = event->child_list();
        const auto open = open_groups_.constFind(event->uid);
        rows.push_back({event, children.size(), open != open_groups_.cend()});
        // A limit below 1 shows all children. With a limit of 100, a group revealed up to 171
        // shows 171, another one 100. The root's own children aren't limited.
        if (open != open_groups_.cend())
            list_rows(children,
                      events_display_limit_ < 1 ? children.size() : std::max(events_display_limit_, *open),
                      rows);
    }
}

void LogModel::remove_all_but(const std::vector<Row> &wanted)
{
    QSet<quint32> staying;
    staying.reserve(qsizetype(wanted.size()));
    for (const Row &row : wanted)
        staying.insert(uid_of(row));
    // Backwards, so that a removal doesn't shift the rows still to be looked at, and in runs: of A
    // B C D E with A and D staying, E goes first, then B and C together.
    for (int end = rowCount(); end > 0; --end) {
        int first = end;
        while (first > 0 && !staying.contains(uid_of(rows_[first - 1])))
            --first;
        remove_rows(first, end);
        end = first;
    }
}

void LogModel::take_rows(const std::vector<Row> &wanted)
{
    const int count = int(wanted.size());
    for (int first = 0; first < count;) {
        int end = first;
        // All rows before first already match. This finds the run of wanted rows that comes before
        // the next shown one: with A C shown and A B C wanted, B goes in at 1. Past the last shown
        // row, all the rest is one run.
        while (end < count && (first == rowCount() || uid_of(wanted[end]) != uid_of(rows_[first])))
            ++end;
        if (end > first) {
            beginInsertRows({}, first, end - 1);
            rows_.insert(rows_.begin() + first, wanted.begin() + first, wanted.begin() + end);
            endInsertRows();
        }
        // The same event, but its row has changed, as when a group was opened or got more
        // children.
        if (end < count && rows_[end] != wanted[end]) {
            rows_[end] = wanted[end];
            emit dataChanged(index(end), index(end));
        }
        first = end + 1;
    }
    // With A B shown and B A wanted, B is inserted in front, which makes B A B, and the last one
    // is cut off here.
    remove_rows(count, rowCount()); // there are some where the log was sorted
}

void LogModel::remove_rows(int first, int end)
{
    // The callers also pass empty ranges, for which beginRemoveRows() must not be called.
    if (first >= end)
        return;
    beginRemoveRows({}, first, end - 1);
    rows_.erase(rows_.begin() + first, rows_.begin() + end);
    endRemoveRows();
}

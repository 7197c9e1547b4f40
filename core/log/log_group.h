#pragma once

#include "core/log/log_event.h"

#include <QHash>

#include <array>
#include <atomic>
#include <mutex>
#include <vector>

// Told of every change of a log, in order. The thread that logs calls it while all others wait, so it takes
// note and returns; it can't look into the log from here.
class LogObserver {
public:
    virtual ~LogObserver() = default;
    virtual void added(const LogEventPtr &event) = 0;
    virtual void changed(const LogEventPtr &event) = 0; // it replaces the one with its uid
    virtual void removed(const LogEventPtr &event) = 0; // with all that stands in it
};

// An event with others below it. Objects log through ObjectLog.
class TLogGroup final : public TLogEvent, public std::enable_shared_from_this<TLogGroup> {
public:
    // The root of a log of its own.
    explicit TLogGroup(const QString &id, const TLogEvent &event = {});

    const QString &group_id() const { return group_id_; }
    QString path() const; // "root.engine"
    QList<LogEventPtr> child_list() const override;
    QList<std::shared_ptr<TLogGroup>> group_list();
    int kind_count(Tlog_kind log_type) const; // of all children that it ever got; a repeat is none

    // Kinds that it leaves out.
    std::atomic<Tlog_kinds> discard = Tlog_kinds{LK_DEBUG};
    bool can_add(Tlog_kind log_type) const
    {
        return log_type != LK_UNDEFINED && !discard.load().contains(log_type);
    }

    // Templates of its first and its last line; see ObjectLog::start.
    struct Frame {
        QString header;
        QString footer;
    };
    Frame frame() const;
    void set_frame(const Frame &frame);
    std::atomic<bool> started = false;

    // What all groups of a log share.
    using TLogEvent::layout;
    LogLayout &layout() { return *layout_; }
    TLogContextDictionary &context_dictionary() const { return tree_->contexts; }

    // Without its secrets, and very long texts cut short. What says the same as the last event only counts
    // there. Gives the child that stands for it.
    LogEventPtr AddLog(const std::shared_ptr<TLogEvent> &event);
    // A changed copy of a child takes that child's place. False where it is gone, or a group.
    bool event_update(const std::shared_ptr<TLogEvent> &event);
    // The group with that id, made if there is none.
    std::shared_ptr<TLogGroup> find_group(const QString &id, const QString &title);
    void event_remove(const TLogEvent &event);
    void clear();
    void sort(bool recursive); // by time, of which observers are not told

    // As they are: for what comes from a file. A group without an id gets a GUID.
    void item_add(const std::shared_ptr<TLogEvent> &event);
    std::shared_ptr<TLogGroup> new_group(const QString &id, const TLogEvent &event);

    void register_observer(LogObserver *observer) const;
    void unregister_observer(LogObserver *observer) const; // it is called no more once this returns

private:
    // The lock covers the children and frames of all groups too, and is held for a few instructions.
    struct Tree {
        template <class Tell>
        void tell(const Tell &tell);

        std::mutex mutex;
        quint32 last_uid = 0;
        std::vector<LogObserver *> observers;
        TLogContextDictionary contexts;
    };

    TLogGroup(const QString &id, const TLogEvent &event, std::shared_ptr<Tree> tree);
    void append(const std::shared_ptr<TLogEvent> &event);
    void replace(LogEventPtr &child, const std::shared_ptr<TLogEvent> &event);
    std::shared_ptr<TLogGroup> append_group(const QString &id, const TLogEvent &event);

    const QString group_id_;
    const std::shared_ptr<Tree> tree_;
    Frame frame_;
    QList<LogEventPtr> children_;
    std::array<int, std::size_t(LK_UNDEFINED) + 1> kind_counts_{};
    QHash<QString, std::shared_ptr<TLogGroup>> groups_; // those among the children
};

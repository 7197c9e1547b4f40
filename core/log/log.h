#pragma once

#include "core/log/log_group.h"

// Where one object logs, held as a member; several objects may share a group. Any thread may log at any time
// and waits for no disk.
//
//     class Updater {
//         const ObjectLog log_{u"auto_update"_s, u"Updater module"_s};
//     };
//     log_.AddLog(LK_INFO, u"Update needed %s -> %s"_s, local, latest);
//
// Formats are those of core/text/format.h; a text alone may hold any sign. Passwords, cookies and other
// secrets are hidden before an event enters the log.
class ObjectLog {
public:
    ObjectLog() = default; // logs nothing
    explicit ObjectLog(std::shared_ptr<TLogGroup> group) : group_(std::move(group)) {}
    // A group below the program's log or below another one, made if there is none with that id.
    explicit ObjectLog(const QString &group_id, const QString &title = {});
    ObjectLog(const ObjectLog &parent, const QString &group_id, const QString &title = {});

    template <class... Arguments>
    void AddLog(Tlog_kind kind, const QString &format, Arguments &&...arguments) const
    {
        if (group_ && group_->can_add(kind))
            add(std::make_shared<TLogEvent>(kind, format, std::forward<Arguments>(arguments)...));
    }
    void AddLog(const TLogEvent &event) const
    {
        if (group_ && group_->can_add(event.kind))
            add(std::make_shared<TLogEvent>(event));
    }
    // The same, but gives the event as it stands in the log, or null. A changed copy of that one, committed
    // again, takes its place.
    LogEventPtr commit(const TLogEvent &event) const;
    // What happened earlier, perhaps several times up to `last`, and on another thread (0 is this one).
    void AddLogDefered(TLogEvent event, THRTimeStamp when, quint64 thread_id = 0, quint32 repeat_count = 0,
                       THRTimeStamp last = {}) const;
    // "%s : SUCCESS", or "%s : FAILED" and what the system says of the error, unless that is 0.
    void AddResultLog(const QString &text, bool success, int error = errno, Tlog_kind success_kind = LK_INFO,
                      Tlog_kind failed_kind = LK_ERROR) const;
    // Commits an event, new or logged already, with one more line for the result.
    void AddResultLog(TLogEvent event, bool success, int error = errno, Tlog_kind success_kind = LK_INFO,
                      Tlog_kind failed_kind = LK_ERROR) const;

    // Kinds that this group leaves out: at first only LK_DEBUG.
    void set_discard(Tlog_kinds kinds) const
    {
        if (group_)
            group_->discard = kinds;
    }

    // The lines that `start` and `stop` add, as templates of log_printer.h about the group. Both go on to the
    // groups in it; the first event starts a group by itself, also after a new frame.
    void set_frame(const TLogGroup::Frame &frame) const;
    void start() const;
    void stop() const;

    // Empties the group.
    void clear() const
    {
        if (group_)
            group_->clear();
    }

    LogGroupPtr log_group() const { return group_; }
    QString log_generate_report(bool html) const;

private:
    void add(const std::shared_ptr<TLogEvent> &event) const;

    std::shared_ptr<TLogGroup> group_;
};

// The log of the whole program, for whoever has none of their own.
const ObjectLog &program_log();

template <class... Arguments>
void log_event(Tlog_kind kind, const QString &format, Arguments &&...arguments)
{
    program_log().AddLog(kind, format, std::forward<Arguments>(arguments)...);
}
void log_exception(const std::exception &error, const QString &text = {});

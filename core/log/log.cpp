/*
 * Gives objects a handle on a shared TLogGroup and passes their events to it. An ObjectLog made
 * with an id finds or makes its group below a parent, or below the program's log. On logging, the
 * group's can_add is asked first, then start() puts the header in front of the first event, and
 * only then does the group take it. The group's `started` flag is shared by all handles on it, and
 * stop() clears it, so the next event opens the group again.
 */
#include "core/log/log.h"

#include "core/locale/retranslation.h"
#include "core/log/log_printer.h"
#include "core/log/secrets.h"
#include "core/text/html.h"

using namespace Qt::StringLiterals;

namespace {

// A group as it is now, for its header and footer.
struct GroupNow : TLogEvent {
    // Slices the group to a plain event and takes its children once, so the template is filled
    // from a snapshot that other threads can't alter.
    explicit GroupNow(const TLogGroup &group) : TLogEvent(group), children(group.child_list())
    {
        last_ticks = THRTimeStamp::Now();
    }
    QList<LogEventPtr> child_list() const override { return children; }

    const QList<LogEventPtr> children;
};

// The finished line is a format without arguments, so a percent sign in it stays. It goes straight
// to the group: by way of ObjectLog::add, a footer would start the group that stop() has just
// ended.
void decorate(TLogGroup &group, const QString &line)
{
    if (!line.isEmpty())
        group.AddLog(std::make_shared<TLogEvent>(LK_DECORATION, preprocess(GroupNow(group), line, false)));
}

} // namespace

const ObjectLog &program_log()
{
    // Never destroyed: the last objects of the program still log.
    static const auto &log = *new ObjectLog(std::make_shared<TLogGroup>(u"root"_s));
    return log;
}

ObjectLog::ObjectLog(const QString &group_id, const QString &title)
    : ObjectLog(program_log(), group_id, title)
{
}

ObjectLog::ObjectLog(const ObjectLog &parent, const QString &group_id, const QString &title)
{
    const QString id = without_secrets(group_id);
    // A parent that discards LK_GROUP leaves group_ null, and this object then logs nothing.
    if (!parent.group_ || !parent.group_->can_add(LK_GROUP))
        return;
    // The parent's header has to stand before the new group among its children.
    parent.start();
    group_ = parent.group_->find_group(id, title.isEmpty() ? id : title);
}

void ObjectLog::add(const std::shared_ptr<TLogEvent> &event) const
{
    // Callers have tested group_ already; it is not tested here.
    start();
    group_->AddLog(event);
}

LogEventPtr ObjectLog::commit(const TLogEvent &event) const
{
    if (!group_ || !group_->can_add(event.kind))
        return {};
    const auto copy = std::make_shared<TLogEvent>(event);
    // Tried before start(), since a replacement needs no header. It fails for an event that this
    // group doesn't hold, which is then logged as a new one.
    if (group_->event_update(copy))
        return copy;
    start();
    return group_->AddLog(copy);
}

void ObjectLog::AddLogDefered(TLogEvent event, THRTimeStamp when, quint64 thread_id, quint32 repeat_count,
                              THRTimeStamp last) const
{
    // The shift is measured from the event's old ticks, so it must come before the next line
    // overwrites them.
    event.when = event.when.addMSecs((when - event.when_ticks).AsMilliseconds());
    event.when_ticks = when;
    event.last_ticks = std::max(when, last);
    event.repeat_count = repeat_count;
    if (thread_id != 0)
        event.thread_id = thread_id;
    AddLog(event);
}

void ObjectLog::set_frame(const TLogGroup::Frame &frame) const
{
    if (!group_)
        return;
    group_->set_frame(frame);
    // Makes the next event write the new header, even in a group that was running.
    group_->started = false;
}

void ObjectLog::start() const
{
    // The plain read spares running groups the exchange; the exchange lets just one of several
    // threads write the header.
    if (!group_ || group_->started || group_->started.exchange(true))
        return;
    decorate(*group_, group_->frame().header);
    for (const std::shared_ptr<TLogGroup> &group : group_->group_list())
        ObjectLog(group).start();
}

void ObjectLog::stop() const
{
    if (!group_ || !group_->started.exchange(false))
        return;
    // Inner groups end first, so their footers come before that of the group around them.
    for (const std::shared_ptr<TLogGroup> &group : group_->group_list())
        ObjectLog(group).stop();
    decorate(*group_, group_->frame().footer);
}

void ObjectLog::AddResultLog(const QString &text, bool success, int error, Tlog_kind success_kind,
                             Tlog_kind failed_kind) const
{
    // The text goes in as an argument, so signs in it are not read as placeholders.
    TLogEvent event(success ? success_kind : failed_kind, success ? u"%s : SUCCESS"_s : u"%s : FAILED"_s,
                    text);
    if (!success && error != 0)
        event.add_oserror(error);
    AddLog(event);
}

void ObjectLog::AddResultLog(TLogEvent event, bool success, int error, Tlog_kind success_kind,
                             Tlog_kind failed_kind) const
{
    event.kind = success ? success_kind : failed_kind;
    if (success)
        event.AddLogText(ECheckValue::cv_thumb_up, u"Result: SUCCESS"_s);
    else
        event.AddLogText(ECheckValue::cv_thumb_down, u"Result: FAILED"_s);
    if (!success && error != 0)
        event.add_oserror(error);
    // An event taken from this group is replaced by the one with the result line, not logged
    // twice.
    commit(event);
}

QString ObjectLog::log_generate_report(bool html) const
{
    if (!group_)
        return {};
    // The lambda shares ownership of the group, so it doesn't depend on this ObjectLog living on.
    return compose([group = group_, html] {
        const QString report = print(*group, {.header = {}, .translated = true});
        return html ? html_encode(report).replace(u'\n', "<br>"_L1) : report;
    });
}

void log_exception(const std::exception &error, const QString &text)
{
    TLogEvent event;
    event.kind = LK_EXCEPTION;
    event.add_exception(error, text);
    program_log().AddLog(event);
}

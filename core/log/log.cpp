#include "core/log/log.h"

#include "core/locale/retranslation.h"
#include "core/log/log_printer.h"
#include "core/log/secrets.h"
#include "core/text/html.h"

using namespace Qt::StringLiterals;

namespace {

// A group as it is now, for its header and footer.
struct GroupNow : TLogEvent {
    explicit GroupNow(const TLogGroup &group) : TLogEvent(group), children(group.child_list())
    {
        last_ticks = THRTimeStamp::Now();
    }
    QList<LogEventPtr> child_list() const override { return children; }

    const QList<LogEventPtr> children;
};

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
    if (!parent.group_)
        return;
    parent.start();
    group_ = parent.group_->find_group(id, title.isEmpty() ? id : title);
}

void ObjectLog::add(const std::shared_ptr<TLogEvent> &event) const
{
    start();
    group_->AddLog(event);
}

void ObjectLog::AddLogDefered(TLogEvent event, THRTimeStamp when, quint64 thread_id, quint32 repeat_count,
                              THRTimeStamp last) const
{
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
    group_->started = false;
}

void ObjectLog::start() const
{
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
    for (const std::shared_ptr<TLogGroup> &group : group_->group_list())
        ObjectLog(group).stop();
    decorate(*group_, group_->frame().footer);
}

void ObjectLog::AddResultLog(const QString &text, bool success, int error) const
{
    TLogEvent event(success ? LK_INFO : LK_ERROR, success ? u"%s : SUCCESS"_s : u"%s : FAILED"_s, text);
    if (!success)
        event.add_oserror(error);
    AddLog(event);
}

QString ObjectLog::log_generate_report(bool html) const
{
    if (!group_)
        return {};
    return compose([group = group_, html] {
        const QString report = print(*group, {.header = {}, .translated = true});
        return html ? html_encode(report).replace(u'\n', "<br>"_L1) : report;
    });
}

void log_exception(const std::exception &error, const QString &text)
{
    TLogEvent event(LK_EXCEPTION, text);
    event.add_exception(error);
    program_log().AddLog(event);
}

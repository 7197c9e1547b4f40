#include "core/log/log.h"

#include "core/log/log_printer.h"
#include "core/log/secrets.h"
#include "core/text/html.h"

using namespace Qt::StringLiterals;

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
    if (parent.group_)
        group_ = parent.group_->find_group(id, title.isEmpty() ? id : title);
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
    const QString report = print(*group_, {.header = {}, .translated = true});
    return html ? html_encode(report).replace(u'\n', "<br>"_L1) : report;
}

void log_exception(const std::exception &error, const QString &text)
{
    TLogEvent event(LK_EXCEPTION, text);
    event.add_exception(error);
    program_log().AddLog(event);
}

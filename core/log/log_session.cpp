#include "core/log/log_session.h"

#include "core/log/log.h"
#include "core/os/machine/program_path.h"
#include "core/paths/path_parts.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

QtMessageHandler print_message = nullptr;

void log_message(QtMsgType type, const QMessageLogContext &context, const QString &text)
{
    constexpr Tlog_kind kinds[] = {LK_DEBUG, LK_WARNING, LK_CRITICAL, LK_SHOWSTOPPER, LK_INFO};
    log_event(kinds[type], text);
    print_message(type, context, text);
}

QString log_folder()
{
    const QString state = qEnvironmentVariable("XDG_STATE_HOME");
    return (QDir::isAbsolutePath(state) ? state : QDir::homePath() + "/.local/state"_L1) + "/ZEM/"_L1;
}

QString name_of_run(const QString &name)
{
    const QString stamp = QDateTime::currentDateTime().toString(u".yyyyMMdd.HHmmss.zzz");
    const QString given = name.isEmpty() ? QFileInfo(program_path()).completeBaseName() + ".log"_L1 : name;
    return log_folder() + TPath::PostfixFileName(given, stamp, TPath::Dot::Last);
}

} // namespace

LogSession::LogSession(const QString &name, QStringConverter::Encoding encoding)
    : file_name_(name_of_run(name)), file_(program_log().log_group(), file_name_, encoding)
{
    program_log().set_frame({u"{module}:{pid} Log session start {date_short} at {time_short}"_s,
                             u"{module}:{pid} Log session stop after {duration}"_s});
    program_log().start();
    print_message = qInstallMessageHandler(log_message);
}

LogSession::~LogSession()
{
    qInstallMessageHandler(print_message);
    program_log().stop();
}

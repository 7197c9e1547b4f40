#include "core/os/process/process_group.h"

#include <QFileInfo>
#include <QStandardPaths>

#include <cerrno>
#include <csignal>

using namespace Qt::StringLiterals;

namespace {

// This shell becomes the program, but first leaves a guard in the group: it reads from the pipe that only we
// hold open, and when that closes, with the run or with us, it kills the group. While it waits, the group's
// number can't be given to another process. It is an orphan, as a program may wait for all its children.
//
// A QProcess::setChildProcessModifier could do the same, but makes QProcess copy our whole address space for
// each start, which stops the main thread for tens of milliseconds.
constexpr char16_t start_guarded[] = uR"(
exec 3<&0 </dev/null
(trap "" HUP INT QUIT TERM; /bin/sh -c "read -r end; kill -KILL 0" <&3 >/dev/null 2>&1 &)
exec 3<&- "$@"
)";

} // namespace

ProcessGroup::~ProcessGroup()
{
    end_group();
    waitForFinished(); // killed, so at once
}

void ProcessGroup::start_group(const QString &program, const QStringList &arguments)
{
    const QString path = QStandardPaths::findExecutable(program);
    if (path.isEmpty()) {
        setErrorString(qt_error_string(QFileInfo::exists(program) ? EACCES : ENOENT));
        emit errorOccurred(FailedToStart);
        return;
    }
    // Started in the background, we may have been told to ignore these signals, and programs would inherit
    // that.
    start(u"/usr/bin/env"_s, QStringList{u"--default-signal=INT,QUIT"_s, u"/usr/bin/setsid"_s, u"/bin/sh"_s,
                                         u"-c"_s, QString::fromUtf16(start_guarded), u"sh"_s, path} +
                                 arguments);
    group_ = pid_t(processId());
}

bool ProcessGroup::send_signal(int signal)
{
    if (group_ <= 0)
        return false;
    if (::kill(-group_, signal) == 0)
        return true;
    // Right after the start there may be a process but no group yet.
    return processId() > 0 && ::kill(pid_t(processId()), signal) == 0;
}

void ProcessGroup::end_group()
{
    send_signal(SIGKILL);
    group_ = 0;
}

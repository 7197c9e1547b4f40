#include "core/os/process/run_wait.h"

#include "core/files/file_content.h"
#include "core/os/process/command_line.h"
#include "core/os/process/process_table.h"
#include "core/os/process/spawn.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTimer>

#include <poll.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <utility>

extern "C" { // which the header of glibc 2.36 forgets
#include <sys/pidfd.h>
}

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum eProcessTermState;

namespace {

// How pkexec ends when its window is closed, and when the password is wrong or nobody can ask for it.
constexpr int dismissed = 126;
constexpr int not_authorized = 127;

QStringList as_administrator(const QStringList &args, bool keep_folder)
{
    return (keep_folder ? QStringList{u"pkexec"_s, u"--keep-cwd"_s} : QStringList{u"pkexec"_s}) + args;
}

// Files in memory rather than pipes: the program never waits for us to read, and writes on when we are gone.
Descriptor new_capture()
{
    return Descriptor(::memfd_create("output", MFD_CLOEXEC));
}

std::optional<QString> captured(const Descriptor &file)
{
    return file ? TFile::ReadAllText(u"/proc/self/fd/%1"_s.arg(file.get())) : std::nullopt;
}

// Empty where the system doesn't tell.
QByteArray process_name(int pid)
{
    return TFile::ReadRawByteStringFile(u"/proc/%1/comm"_s.arg(pid)).value_or(QByteArray()).trimmed();
}

} // namespace

TRunWait::TRunWait(int pid, Descriptor process)
    : QObject(QCoreApplication::instance()), pid_(pid), process_(std::move(process))
{
    auto *notifier = new QSocketNotifier(process_.get(), QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [this, notifier] {
        notifier->setEnabled(false);
        take_end();
    });
}

// pkexec says nothing when the administrator agrees: it turns into the program, and so changes its name.
void TRunWait::await_authorization()
{
    elevated_ = is_asking_ = true;
    auto *look = new QTimer(this);
    connect(look, &QTimer::timeout, this, [this, look] {
        const QByteArray name = process_name(pid_);
        if (name.isEmpty() || name == "pkexec" || name == process_name(::getpid())) // ours at the very start
            return;
        look->stop();
        if (std::exchange(is_asking_, false))
            emit on_authorization(true);
    });
    look->start(100ms);
}

void TRunWait::take_end()
{
    if (!running())
        return;
    state_ = ptsExited;
    siginfo_t status = {};
    if (::waitid(P_PIDFD, id_t(process_.get()), &status, WEXITED) == 0) {
        exit_code_ = status.si_code == CLD_EXITED ? status.si_status : 128 + status.si_status;
        if (status.si_code != CLD_EXITED)
            state_ = status.si_code == CLD_DUMPED ? ptsDumped : ptsKilled;
    }
    if (std::exchange(is_asking_, false)) {
        if (state_ != ptsExited || exit_code_ == dismissed || exit_code_ == not_authorized)
            state_ = ptsError;
        emit on_authorization(state_ != ptsError);
    }
    emit on_process_ended(this);
    deleteLater();
}

eProcessTermState TRunWait::state() const
{
    siginfo_t status = {};
    const bool is_stopped =
        running() && ::waitid(P_PIDFD, id_t(process_.get()), &status, WSTOPPED | WNOHANG | WNOWAIT) == 0 &&
        status.si_pid != 0;
    return is_stopped ? ptsStopped : state_;
}

QString TRunWait::command_line() const
{
    return join_command_line(args_);
}

std::optional<QString> TRunWait::read_stdout() const
{
    return captured(stdout_);
}

std::optional<QString> TRunWait::read_stderr() const
{
    return captured(stderr_);
}

bool TRunWait::wait_end(std::chrono::milliseconds timeout)
{
    pollfd end{process_.get(), POLLIN, 0};
    if (TEMP_FAILURE_RETRY(::poll(&end, 1, int(timeout.count()))) > 0)
        take_end();
    return !running();
}

bool TRunWait::send_signal(int signal)
{
    return ::pidfd_send_signal(process_.get(), signal, nullptr, 0) == 0;
}

bool TRunWait::terminate()
{
    return send_signal(SIGTERM);
}

TRunWait *wait_for_process(int pid)
{
    Descriptor process(::pidfd_open(pid, 0));
    return process ? new TRunWait(pid, std::move(process)) : nullptr;
}

TRunWait *wait_for_process_by_name(const QString &name)
{
    const std::optional<int> pid = find_process_id_by_name(name, false);
    return pid ? wait_for_process(*pid) : nullptr;
}

TRunWait *run_args_detached(const QStringList &args, const QString &folder, bool elevated,
                            bool capture_output)
{
    Descriptor out = capture_output ? new_capture() : Descriptor();
    Descriptor err = capture_output ? new_capture() : Descriptor();
    if (capture_output && !(out && err))
        return nullptr;
    // No QProcess: it would end the program with us, and pkexec serves only a living parent.
    const bool asks = elevated && !args.isEmpty();
    const int pid = spawn({.args = asks ? as_administrator(args, !folder.isEmpty()) : args,
                           .folder = folder,
                           .output = out.get(),
                           .errors = err.get()});
    TRunWait *wait = pid != 0 ? wait_for_process(pid) : nullptr;
    if (!wait)
        return nullptr;
    wait->args_ = args;
    wait->folder_ = folder;
    wait->stdout_ = std::move(out);
    wait->stderr_ = std::move(err);
    if (elevated)
        wait->await_authorization();
    return wait;
}

TRunWait *run_command_line_detached(const QString &command_line, const QString &folder, bool elevated,
                                    bool capture_output)
{
    return run_args_detached(split_command_line(command_line), folder, elevated, capture_output);
}

bool is_running_as_root()
{
    return ::geteuid() == 0 || ::getuid() == 0;
}

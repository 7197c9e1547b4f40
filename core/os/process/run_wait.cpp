#include "core/os/process/run_wait.h"

#include <QCoreApplication>
#include <QFile>
#include <QSocketNotifier>

#include <spawn.h>
#include <sys/wait.h>

#include <cerrno>
#include <csignal>
#include <vector>

extern "C" { // which the header of glibc 2.36 forgets
#include <sys/pidfd.h>
}

using namespace Qt::StringLiterals;

TRunWait::TRunWait(int pid, Descriptor process)
    : QObject(QCoreApplication::instance()), pid_(pid), process_(std::move(process))
{
    auto *notifier = new QSocketNotifier(process_.get(), QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [this, notifier] {
        notifier->setEnabled(false);
        take_end();
    });
}

void TRunWait::take_end()
{
    siginfo_t status = {};
    if (::waitid(P_PIDFD, id_t(process_.get()), &status, WEXITED) == 0)
        exit_code_ = status.si_code == CLD_EXITED ? status.si_status : 128 + status.si_status;
    emit on_process_ended(this);
    deleteLater();
}

bool TRunWait::send_signal(int signal)
{
    return ::pidfd_send_signal(process_.get(), signal, nullptr, 0) == 0;
}

TRunWait *wait_for_process(int pid)
{
    Descriptor process(::pidfd_open(pid, 0));
    return process ? new TRunWait(pid, std::move(process)) : nullptr;
}

TRunWait *run_args_detached(const QStringList &args, const QString &folder, bool elevated)
{
    QByteArrayList texts;
    for (const QString &arg : elevated ? QStringList{u"pkexec"_s} + args : args)
        texts.append(QFile::encodeName(arg));
    std::vector<char *> arguments;
    for (QByteArray &text : texts)
        arguments.push_back(text.data());
    arguments.push_back(nullptr);

    // No QProcess: it would end the program with us, and pkexec serves only a living parent.
    posix_spawnattr_t attributes;
    ::posix_spawnattr_init(&attributes);
    sigset_t defaults;
    ::sigemptyset(&defaults);
    for (int signal : {SIGPIPE, SIGINT, SIGQUIT})
        ::sigaddset(&defaults, signal);
    ::posix_spawnattr_setsigdefault(&attributes, &defaults);
    ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF);
    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init(&actions);
    if (!folder.isEmpty())
        ::posix_spawn_file_actions_addchdir_np(&actions, QFile::encodeName(folder).constData());

    pid_t pid = 0;
    const int error =
        args.isEmpty() ? EINVAL
                       : ::posix_spawnp(&pid, arguments[0], &actions, &attributes, arguments.data(), environ);
    ::posix_spawn_file_actions_destroy(&actions);
    ::posix_spawnattr_destroy(&attributes);
    return error == 0 ? wait_for_process(pid) : nullptr;
}

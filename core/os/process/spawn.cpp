#include "core/os/process/spawn.h"

#include <QFile>
#include <QStandardPaths>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <csignal>
#include <vector>

namespace {

QByteArrayList encoded(const QStringList &texts)
{
    QByteArrayList bytes;
    for (const QString &text : texts)
        bytes.append(QFile::encodeName(text));
    return bytes;
}

// Ours pass as the bytes that they are.
QByteArrayList environment_of(const Spawn &what)
{
    QByteArrayList entries = encoded(what.variables.toStringList());
    for (char **ours = environ; what.merge_env && *ours; ++ours) {
        const QByteArray entry(*ours);
        if (!what.variables.contains(QFile::decodeName(entry.left(entry.indexOf('=')))))
            entries.append(entry);
    }
    return entries;
}

std::vector<char *> pointers_to(QByteArrayList &texts)
{
    std::vector<char *> pointers;
    for (QByteArray &text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

// All that the new process needs: it shares our memory, so it may call nothing but the system.
struct Launch {
    const Spawn &what;
    const char *path;
    const char *folder;
    char *const *args;
    char *const *shell_args; // for a script that doesn't name its shell
    char *const *environment;
    sigset_t our_mask = {};
    volatile int error = 0;
};

bool announce(int socket)
{
    char line[16];
    char *end = std::to_chars(line, line + sizeof(line) - 1, ::getpid()).ptr;
    *end++ = '\n';
    return ::send(socket, line, end - line, MSG_NOSIGNAL) >= 0;
}

// No handler of ours may run here. Nor may programs inherit that we ignore the three named signals, as we are
// told to when started in the background.
void restore_signals(const sigset_t &mask)
{
    const struct sigaction by_default = {};
    for (int signal = 1; signal < NSIG; ++signal) {
        struct sigaction action = {};
        ::sigaction(signal, nullptr, &action);
        const bool is_named = signal == SIGPIPE || signal == SIGINT || signal == SIGQUIT;
        if (action.sa_handler != SIG_DFL && (action.sa_handler != SIG_IGN || is_named))
            ::sigaction(signal, &by_default, nullptr);
    }
    ::sigprocmask(SIG_SETMASK, &mask, nullptr);
}

// Comes back only after a failure.
void become_program(const Launch &launch)
{
    const Spawn &what = launch.what;
    if (::setsid() < 0 || (what.announcement >= 0 && !announce(what.announcement)))
        return;
    if (*launch.folder && ::chdir(launch.folder) != 0)
        return;
    const int files[] = {what.input, what.output, what.errors};
    for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        if (files[stream] >= 0 && (::dup2(files[stream], stream) < 0 || ::fcntl(stream, F_SETFD, 0) != 0))
            return;
    restore_signals(launch.our_mask);
    ::execve(launch.path, launch.args, launch.environment);
    if (errno == ENOEXEC)
        ::execve(launch.shell_args[0], launch.shell_args, launch.environment);
}

// As posix_spawn does, which has no way to let the process announce itself.
[[gnu::noinline]] pid_t start_process(Launch &launch)
{
    sigset_t all;
    ::sigfillset(&all);
    ::pthread_sigmask(SIG_SETMASK, &all, &launch.our_mask);
    const pid_t pid = ::vfork();
    if (pid == 0) {
        become_program(launch);
        launch.error = errno;
        ::_exit(127);
    }
    if (pid < 0)
        launch.error = errno;
    else if (launch.error != 0)
        ::waitpid(pid, nullptr, 0);
    ::pthread_sigmask(SIG_SETMASK, &launch.our_mask, nullptr);
    return pid;
}

} // namespace

int spawn(const Spawn &what)
{
    if (what.args.isEmpty()) {
        errno = EINVAL;
        return 0;
    }
    const QString &name = what.args.first();
    const QByteArray path =
        QFile::encodeName(name.contains(u'/') ? name : QStandardPaths::findExecutable(name));
    const QByteArray folder = QFile::encodeName(what.folder);
    QByteArrayList args = encoded(what.args);
    QByteArrayList shell_args = QByteArrayList{"/bin/sh", path} + args.sliced(1);
    QByteArrayList environment = environment_of(what);
    const std::vector<char *> arg_pointers = pointers_to(args);
    const std::vector<char *> shell_pointers = pointers_to(shell_args);
    const std::vector<char *> variable_pointers = pointers_to(environment);

    Launch launch{what,
                  path.constData(),
                  folder.constData(),
                  arg_pointers.data(),
                  shell_pointers.data(),
                  variable_pointers.data()};
    const pid_t pid = start_process(launch);
    errno = launch.error;
    return launch.error == 0 ? pid : 0;
}

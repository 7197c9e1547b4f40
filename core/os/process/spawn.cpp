#include "core/os/process/spawn.h"

#include <QFile>

#include <spawn.h>
#include <unistd.h>

#include <cerrno>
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

} // namespace

int spawn(const Spawn &what)
{
    if (what.args.isEmpty()) {
        errno = EINVAL;
        return 0;
    }
    QByteArrayList args = encoded(what.args);
    QByteArrayList environment = environment_of(what);

    // We may ignore these, or have been told to when started in the background; programs would inherit that.
    sigset_t defaults;
    ::sigemptyset(&defaults);
    for (int signal : {SIGPIPE, SIGINT, SIGQUIT})
        ::sigaddset(&defaults, signal);
    posix_spawnattr_t attributes;
    ::posix_spawnattr_init(&attributes);
    ::posix_spawnattr_setsigdefault(&attributes, &defaults);
    ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF);

    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init(&actions);
    if (!what.folder.isEmpty())
        ::posix_spawn_file_actions_addchdir_np(&actions, QFile::encodeName(what.folder).constData());
    const int files[] = {what.input, what.output, what.errors};
    for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        if (files[stream] >= 0)
            ::posix_spawn_file_actions_adddup2(&actions, files[stream], stream);

    pid_t pid = 0;
    const int error = ::posix_spawnp(&pid, args.first().constData(), &actions, &attributes,
                                     pointers_to(args).data(), pointers_to(environment).data());
    ::posix_spawn_file_actions_destroy(&actions);
    ::posix_spawnattr_destroy(&attributes);
    errno = error;
    return error == 0 ? pid : 0;
}

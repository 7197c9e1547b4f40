/*
 * Helpers for tests that start real programs: they build runs, wait for their end, write scripts
 * and look for processes by their arguments in /proc.
 */
#pragma once

#include "core/os/process/run_app.h"
#include "tests/core/wait_for.h"
#include "tests/files.h"

#include <QDir>

inline std::shared_ptr<TRunApp> new_shell(const QString &script)
{
    return new_runapp_from_args({QStringLiteral("/bin/sh"), QStringLiteral("-c"), script});
}

inline bool run_to_end(TRunApp &run)
{
    // A run that refuses to start gives false at once, without waiting.
    return run.run() && wait_for([&run] { return run.is_finished(); });
}

// How many living processes have the text in their arguments.
inline int processes_with(const QByteArray &text)
{
    int count = 0;
    for (const QString &entry : QDir(QStringLiteral("/proc")).entryList(QDir::Dirs))
        count += content(QStringLiteral("/proc/%1/cmdline").arg(entry)).contains(text);
    return count;
}

inline void write_program(const QString &path, const QByteArray &script)
{
    put(path, "#!/bin/sh\n" + script + '\n');
    QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner);
}

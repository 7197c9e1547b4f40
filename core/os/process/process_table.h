#pragma once

#include <QDateTime>
#include <QStringList>

#include <optional>

struct RunningProcess {
    int pid;
    int parent;
    QStringList args; // the path of its program first
};

// The processes of this user that run a program, given by its path or by the name of its file alone.
QList<RunningProcess> find_processes(const QString &program);

// What the system tells of any process. Sizes are in bytes.
struct TprocessInfo {
    int ProcessId = 0;
    int ParentProcessID = 0;
    QString Name;           // its first 15 bytes
    QString ExecutablePath; // empty for those of other users
    QString CommandLine;
    QString Status; // "S (sleeping)"
    QDateTime CreationDate;
    int Priority = 0;
    int ThreadCount = 0;
    quint64 VirtualSize = 0;
    quint64 WorkingSetSize = 0;
    quint64 PeakVirtualSize = 0;
    quint64 PeakWorkingSetSize = 0;
};

QList<TprocessInfo> get_running_processes();
std::optional<TprocessInfo> find_process_info(int pid);

// What a process and all that descend from it hold in the memory, in bytes. What is only reserved doesn't
// count.
quint64 memory_of_family(int pid);

// The first process that is named as this file is without its extension; unless `exact`, else the first whose
// name contains that. Without a name it is our own.
std::optional<int> find_process_id_by_name(const QString &name, bool exact);

#pragma once

#include <QList>
#include <QStringList>

struct RunningProcess {
    int pid;
    int parent;
    QStringList args; // the path of its program first
};

// The processes of this user that run a program, given by its path or by the name of its file alone.
QList<RunningProcess> find_processes(const QString &program);

#pragma once

#include <QProcessEnvironment>
#include <QStringList>

// How a program starts: in a session of its own, so without a terminal and at the head of a process group.
struct Spawn {
    QStringList args; // the program, by its path or by a name in PATH, then its arguments
    QString folder = {};
    QProcessEnvironment variables = {};
    bool merge_env = true; // whether ours join these
    // Open files for its standard streams; with -1 it shares ours.
    int input = -1;
    int output = -1;
    int errors = -1;
    // A socket on which the process itself tells its id, as a line, before it becomes the program.
    int announcement = -1;
};

// The id of the process, which then runs the program; else 0, and errno tells why. Costs no copy of our
// memory, as a QProcess that sets up its child would.
int spawn(const Spawn &what);

#pragma once

#include <QProcess>

// A program that heads a process group of its own. The group holds all that the program starts, and ends with
// the program, with this object, and with us, even when we are killed.
class ProcessGroup : public QProcess {
public:
    ~ProcessGroup() override;

    // The program finds nothing to read: one that asks a question fails instead of waiting.
    void start_group(const QString &program, const QStringList &arguments);

    // To every process of the group.
    bool send_signal(int signal);

    // Also ends what the program has left behind.
    void end_group();

private:
    pid_t group_ = 0;
};

#pragma once

#include "core/files/descriptor.h"

#include <QObject>
#include <QStringList>

// The end of a process that outlives us: one that we started detached, or one that was there.
//
// It belongs to the application and deletes itself after on_process_ended. Whoever keeps it takes a QPointer.
class TRunWait : public QObject {
    Q_OBJECT

public:
    int handle() const { return pid_; }
    int exit_code() const { return exit_code_; } // known only of processes that we started
    bool send_signal(int signal);

signals:
    void on_process_ended(TRunWait *wait);

private:
    TRunWait(int pid, Descriptor process);
    friend TRunWait *wait_for_process(int pid);
    void take_end();

    int pid_;
    int exit_code_ = 0;
    Descriptor process_;
};

// Nothing when there is no such process.
TRunWait *wait_for_process(int pid);

// Starts a program that outlives us, on request as administrator: the desktop asks for the password. Nothing
// when it can't be started.
TRunWait *run_args_detached(const QStringList &args, const QString &folder = {}, bool elevated = false);

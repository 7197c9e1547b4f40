#pragma once

#include "core/files/descriptor.h"

#include <QObject>
#include <QStringList>

#include <chrono>
#include <optional>

enum class eProcessTermState {
    ptsRunning,
    ptsExited,
    ptsKilled,
    ptsDumped,
    ptsStopped, // by a signal; it may go on
    ptsError,   // the administrator's rights were refused, so it never ran
};

// The end of a process that outlives us: one that we started detached, or one that was there.
//
// It belongs to the application and deletes itself after on_process_ended. Whoever keeps it takes a QPointer.
class TRunWait : public QObject {
    Q_OBJECT

public:
    int handle() const { return pid_; }
    eProcessTermState state() const;
    bool running() const { return state_ == eProcessTermState::ptsRunning; }

    // Known only of processes that we started.
    int exit_code() const { return exit_code_; } // 128 and more: the number of the signal that ended it
    const QStringList &Args() const { return args_; }
    QString command_line() const;
    const QString &working_folder() const { return folder_; }
    bool elevated() const { return elevated_; }

    // All that it has written so far; nothing unless it was captured.
    std::optional<QString> read_stdout() const;
    std::optional<QString> read_stderr() const;

    // False when it still runs after that time. This one waits, so it is not for programs with a window.
    bool wait_end(std::chrono::milliseconds timeout);

    // What runs as administrator takes none from a user.
    bool send_signal(int signal);
    bool terminate();

signals:
    // Once for an elevated run, before its end: whether the administrator has agreed.
    void on_authorization(bool agreed);
    void on_process_ended(TRunWait *wait);

private:
    TRunWait(int pid, Descriptor process);
    friend TRunWait *wait_for_process(int pid);
    friend TRunWait *run_args_detached(const QStringList &, const QString &, bool, bool);
    void await_authorization();
    void take_end();

    int pid_;
    Descriptor process_;
    eProcessTermState state_ = eProcessTermState::ptsRunning;
    int exit_code_ = 0;
    QStringList args_;
    QString folder_;
    bool elevated_ = false;
    bool is_asking_ = false; // for the password
    Descriptor stdout_;
    Descriptor stderr_;
};

// Nothing when there is no such process.
TRunWait *wait_for_process(int pid);
TRunWait *wait_for_process_by_name(const QString &name); // or one whose name contains that

// Starts a program that outlives us, on request as administrator: the desktop asks for the password. Nothing
// when it can't be started, and errno tells why.
TRunWait *run_args_detached(const QStringList &args, const QString &folder = {}, bool elevated = false,
                            bool capture_output = false);
TRunWait *run_command_line_detached(const QString &command_line, const QString &folder = {},
                                    bool elevated = false, bool capture_output = false);

bool is_running_as_root();

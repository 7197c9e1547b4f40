#pragma once

#include "core/os/process/run_wait.h"
#include "core/os/process/spawn.h"

#include <QPointer>

class QSocketNotifier;

// Where a program's error output goes.
enum class ErrorOutput {
    Apart,
    Joined, // to its output, in the order written
    Alone,  // in the place of its output, which goes where ours goes
};

// A program that heads a process group of its own. The group holds all that the program starts, and ends with
// the program, with this object, and with us, even when we are killed. Lives on the main thread.
class ProcessGroup : public QObject {
    Q_OBJECT

public:
    ~ProcessGroup() override;

    // Gives the program its streams. Unless it `reads`, its input is empty: one that asks a question fails
    // instead of waiting. The id of the process; else 0, and errno tells why.
    int start(Spawn program, ErrorOutput errors, bool reads);

    // For a program that starts what we have no right to kill, as sudo does: it can pass a request on, but
    // not its own death. So it is asked to end first, and has that long. Set before the start.
    void set_patience(std::chrono::seconds patience) { patience_ = patience; }
    void kill(); // the whole group

    // What waits in its streams, ahead of the event loop.
    void read_all();

    // Never waits: false unless there is room for all of it.
    bool write(QByteArrayView data);
    void close_input();
    // To every process of the group.
    bool send_signal(int signal);

signals:
    void output(const QByteArray &piece);
    void error_output(const QByteArray &piece);
    // After its last output. If a signal ended it, the code is 128 and that signal's number.
    void ended(int exit_code, bool by_signal);

private:
    struct Source {
        void (ProcessGroup::*signal)(const QByteArray &);
        Descriptor pipe = Descriptor();
        QSocketNotifier *notifier = nullptr;
    };

    Descriptor listen(Source &source);
    void read(Source &source);
    bool start_guard();
    void end_group();

    int group_ = 0;
    std::chrono::seconds patience_ = {};
    QPointer<TRunWait> leader_;
    QPointer<TRunWait> guard_;
    Descriptor lifeline_;
    Descriptor input_;
    Source out_{&ProcessGroup::output};
    Source err_{&ProcessGroup::error_output};
};

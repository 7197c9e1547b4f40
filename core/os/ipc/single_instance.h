#pragma once

#include "core/os/ipc/pipe.h"

#include <QStringList>

// Lets one copy of a program run. Later ones hand their command line over to it and end.
class TAppInstanceControl {
public:
    // The uid names the program. The lock file lies beside what only one copy may work on, wherever the
    // copies are started. That many later copies end with the exit code 0, further ones with 1.
    TAppInstanceControl(const QString &uid, const QString &lock_file, int max_instances = 1);

    // Nothing in the copy that may run. Any other has to end, with this exit code. Where the running copy
    // stays silent for so long, `tries_again` is asked whether to go on.
    std::optional<int> start(const std::function<bool()> &tries_again = {},
                             std::chrono::milliseconds patience = std::chrono::seconds(5));
    void stop(); // from now on another copy may run

    const QString &uid() const { return uid_; }
    int max_instances() const { return max_instances_; }

    // Gets the command line of a later copy, its program first, and may answer another exit code for it.
    using Receiver = std::function<int(const QStringList &params, int exit_code)>;
    void set_receiver(const Receiver &receiver) { receiver_ = receiver; }

    // Starts the program anew: the new copy runs as soon as this one has ended.
    bool restart();
    // At the end of this copy: who starts the program now waits for that and isn't turned away.
    void make_way() { awaits_successor_ = true; }

private:
    bool may_run();
    QByteArray answer(const QByteArray &request);

    QString uid_;
    QString lock_file_;
    int max_instances_;
    int instance_count_ = 0;
    int instance_id_ = 0;
    Receiver receiver_;
    bool awaits_successor_ = false;
    ProcessLock lock_;
    TPipeServer server_;
};

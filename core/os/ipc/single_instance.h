#pragma once

#include "core/os/ipc/pipe.h"

#include <QStringList>

// Lets one copy of a program run. Later ones hand their command line over to it and end.
class TAppInstanceControl {
public:
    // The uid names the program. That many later copies end with the exit code 0, further ones with 1.
    explicit TAppInstanceControl(const QString &uid, int max_instances = 1);

    // Nothing in the copy that may run. Any other has to end, with this exit code.
    std::optional<int> start();
    void stop() { server_.stop(); } // from now on another copy may run

    const QString &uid() const { return uid_; }
    int max_instances() const { return max_instances_; }

    // Gets the command line of a later copy, its program first, and may answer another exit code for it.
    using Receiver = std::function<int(const QStringList &params, int exit_code)>;
    void set_receiver(const Receiver &receiver) { receiver_ = receiver; }

    // Starts the program anew: the new copy runs as soon as this one has ended.
    bool restart();

private:
    QByteArray answer(const QByteArray &request);

    QString uid_;
    int max_instances_;
    int instance_count_ = 0;
    int instance_id_ = 0;
    Receiver receiver_;
    bool restarting_ = false;
    TPipeServer server_;
};

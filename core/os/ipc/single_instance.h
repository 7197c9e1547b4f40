#pragma once

#include "core/os/ipc/pipe.h"

#include <QStringList>

// Lets one copy of a program run. Later ones hand their command line over to it and end.
class TAppInstanceControl {
public:
    explicit TAppInstanceControl(const QString &uid); // names the program

    // Nothing in the copy that may run. Any other has to end, with this exit code.
    std::optional<int> start();

    // Gets the command line of a later copy, its program first, and answers the exit code that it ends with.
    // That is 1 while nobody wants to know.
    using Receiver = std::function<int(const QStringList &params)>;
    void set_receiver(const Receiver &receiver) { receiver_ = receiver; }

    // Starts the program anew: the new copy runs as soon as this one has ended.
    bool restart();

private:
    QByteArray answer(const QByteArray &request);

    QString uid_;
    Receiver receiver_;
    bool restarting_ = false;
    TPipeServer server_;
};

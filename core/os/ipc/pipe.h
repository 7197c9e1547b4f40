#pragma once

#include "core/os/ipc/process_lock.h"

#include <QLocalServer>
#include <QLocalSocket>
#include <QTimer>

#include <chrono>
#include <functional>
#include <optional>

// A named line between programs of one user: messages go to the server, and a reply may come back for each.
// Processes of other users don't get through.

class TPipeServer : public QObject {
public:
    // Makes the reply to a message; an empty one is not sent.
    using MessageHandler = std::function<QByteArray(const QByteArray &message)>;

    TPipeServer(const QString &name, const MessageHandler &handler);

    // 0, or the number of the error: EAGAIN while another process serves that name.
    int start();

private:
    void take_connections();

    QString name_;
    MessageHandler handler_;
    ProcessLock lock_;
    QLocalServer server_;
};

class TPipeClient : public QObject {
public:
    // What came back, or nothing when the server is gone or silent.
    using ReplyHandler = std::function<void(const std::optional<QByteArray> &reply)>;

    explicit TPipeClient(const QString &name);
    ~TPipeClient() override { handler_ = nullptr; } // calls nobody any more

    // One message at a time. False when it can't be sent; else `handler` is called once, later.
    bool send_message(const QByteArray &message, std::chrono::milliseconds timeout,
                      const ReplyHandler &handler);

private:
    bool connect_to_server();
    void finish(const std::optional<QByteArray> &reply);

    QString name_;
    ReplyHandler handler_;
    QTimer timeout_;
    QLocalSocket socket_;
};

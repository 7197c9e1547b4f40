#pragma once

#include "core/os/ipc/process_lock.h"

#include <QLocalServer>
#include <QLocalSocket>
#include <QTimer>

#include <chrono>
#include <functional>
#include <optional>

// A named line between programs: messages go to the server, and a reply may come back for each. Both belong
// to one user, or the server works for that user as root. Nobody else gets through.
struct PipeOptions {
    // Where the socket lies; where the programs of this user meet, unless told otherwise.
    QString socket_dir = {};

    // Nothing but the messages goes over the line, and the system may deliver them in pieces or joined. This
    // tells the length of the one that the bytes begin with, or 0 while it is not whole. Without it, a
    // message is what arrives at once.
    std::function<qsizetype(const QByteArray &bytes)> message_length = {};
};

struct PipeMessage {
    QByteArray bytes;
    int client_id; // as the server's signals tell it
    int index;     // among this client's messages, from 0
};

enum class EPipeServerWaitResult { WrServerNotStarted, WrServerStopped, WrServerNoClient };

class TPipeServer : public QObject {
    Q_OBJECT

public:
    // Makes the reply to a message; an empty one is not sent. Without a reply, and after an exception, that
    // client's connection is closed.
    using MessageHandler = std::function<std::optional<QByteArray>(const PipeMessage &message)>;

    // Without a name it gets a new one. Its clients are of its own user, or of the one who owns its folder.
    TPipeServer(const QString &name, const MessageHandler &handler, const PipeOptions &options = {});
    ~TPipeServer() override;

    // 0, or the number of the error: EAGAIN while another process serves that name.
    int start();
    // Gives up the name; clients that are there are served until they leave. False when it didn't run.
    bool stop();

    // Calls `done` once: when the server stops, or when it has had no client for that long. Unless
    // `expects_more`, also as soon as its last client leaves.
    void wait(std::chrono::milliseconds inactivity_timeout,
              const std::function<void(EPipeServerWaitResult)> &done, bool expects_more = true);

    const QString &name() const { return name_; }
    bool running() const { return server_.isListening(); }
    int nb_instances() const { return clients_; }

signals:
    void started();
    void stopped();
    void client_connected(int client_id);
    void client_disconnected(int client_id);

private:
    void take_connections();
    void serve(QLocalSocket &client, int client_id, int &next_index);

    const QString name_;
    const MessageHandler handler_;
    const PipeOptions options_;
    ProcessLock lock_;
    int clients_ = 0;
    int next_client_id_ = 0;
    QLocalServer server_;
};

class TPipeClient {
public:
    // What came back, or nothing when the server is gone or silent.
    using ReplyHandler = std::function<void(const std::optional<QByteArray> &reply)>;

    explicit TPipeClient(const QString &name, const PipeOptions &options = {});
    ~TPipeClient() { handler_ = nullptr; } // calls nobody any more

    const QString &name() const { return name_; }
    bool find_server() const; // whether its socket is there

    // Tries again and again while nobody listens, for that long. `done` is called once, perhaps at once; a
    // second call takes the place of one that still tries.
    void connect(std::chrono::milliseconds timeout, const std::function<void(bool connected)> &done);
    bool connected() const { return socket_.state() == QLocalSocket::ConnectedState; }
    bool disconnect(); // false when it wasn't connected
    bool server_is_root() const { return server_is_root_; }
    int last_error() const { return last_error_; } // the system's number

    // One message at a time, over a new connection if there is none. False when it can't be sent; else
    // `handler` is called once, later.
    bool send_message(const QByteArray &message, std::chrono::milliseconds timeout,
                      const ReplyHandler &handler);
    // The same, and waits for the reply. Not for a thread that has windows.
    std::optional<QByteArray> send_message(const QByteArray &message, std::chrono::milliseconds timeout);

private:
    bool connect_once();
    void finish(const std::optional<QByteArray> &reply);

    const QString name_;
    const PipeOptions options_;
    bool server_is_root_ = false;
    int last_error_ = 0;
    ReplyHandler handler_;
    QTimer retry_;
    QTimer timeout_;
    QLocalSocket socket_;
};

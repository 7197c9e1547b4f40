#include "core/os/ipc/pipe.h"

#include "core/os/ipc/runtime_path.h"

#include <QDataStream>

#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

QString socket_path(const QString &name)
{
    return runtime_path(name + ".sock"_L1);
}

bool is_same_user(const QLocalSocket &peer)
{
    ucred credentials = {};
    socklen_t size = sizeof(credentials);
    return ::getsockopt(int(peer.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &credentials, &size) == 0 &&
           credentials.uid == ::geteuid();
}

// The length goes ahead of the message, since the system may deliver it in pieces.
void send(QLocalSocket &socket, const QByteArray &message)
{
    QDataStream stream(&socket);
    stream << message;
    socket.flush(); // the program may end before its event loop gets to it
}

// Nothing until the whole message is there.
std::optional<QByteArray> receive(QLocalSocket &socket)
{
    QDataStream stream(&socket);
    QByteArray message;
    stream.startTransaction();
    stream >> message;
    return stream.commitTransaction() ? std::optional(message) : std::nullopt;
}

} // namespace

TPipeServer::TPipeServer(const QString &name, const MessageHandler &handler) : name_(name), handler_(handler)
{
    server_.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&server_, &QLocalServer::newConnection, this, &TPipeServer::take_connections);
}

int TPipeServer::start()
{
    if (server_.isListening())
        return 0;
    if (const int error = lock_.take(object_name(u"sem_"_s + name_)))
        return error;
    const QString path = socket_path(name_);
    QLocalServer::removeServer(path); // of a process that was killed
    if (server_.listen(path))
        return 0;
    lock_.release();
    return EADDRNOTAVAIL;
}

void TPipeServer::take_connections()
{
    while (QLocalSocket *client = server_.nextPendingConnection()) {
        connect(client, &QLocalSocket::disconnected, client, &QObject::deleteLater);
        connect(client, &QLocalSocket::readyRead, this, [this, client] {
            if (const auto message = receive(*client))
                if (const QByteArray reply = handler_(*message); !reply.isEmpty())
                    send(*client, reply);
        });
        if (!is_same_user(*client))
            client->abort();
    }
}

TPipeClient::TPipeClient(const QString &name) : name_(name)
{
    timeout_.setSingleShot(true);
    // A reply that comes too late must not pass for that to the next message.
    connect(&timeout_, &QTimer::timeout, &socket_, &QLocalSocket::abort);
    connect(&socket_, &QLocalSocket::disconnected, this, [this] { finish(std::nullopt); });
    connect(&socket_, &QLocalSocket::readyRead, this, [this] {
        if (const auto reply = receive(socket_))
            finish(reply);
    });
}

bool TPipeClient::connect_to_server()
{
    if (socket_.state() == QLocalSocket::UnconnectedState) {
        socket_.connectToServer(socket_path(name_));
        if (!is_same_user(socket_))
            socket_.abort();
    }
    return socket_.state() == QLocalSocket::ConnectedState;
}

bool TPipeClient::send_message(const QByteArray &message, std::chrono::milliseconds timeout,
                               const ReplyHandler &handler)
{
    if (handler_ || !connect_to_server())
        return false;
    send(socket_, message);
    if (socket_.state() != QLocalSocket::ConnectedState) // the server has just gone
        return false;
    handler_ = handler;
    timeout_.start(timeout);
    return true;
}

void TPipeClient::finish(const std::optional<QByteArray> &reply)
{
    timeout_.stop();
    if (const ReplyHandler handler = std::exchange(handler_, nullptr))
        handler(reply);
}

#include "core/os/ipc/pipe.h"

#include "core/os/ipc/runtime_path.h"

#include <QDeadlineTimer>
#include <QEventLoop>
#include <QFileInfo>
#include <QUuid>

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr qint64 longest_message = 16 << 20;

QString socket_path(const QString &name, const PipeOptions &options)
{
    const QString file_name = QFileInfo(name).completeBaseName() + ".sock"_L1;
    return options.socket_dir.isEmpty() ? runtime_path(file_name) : options.socket_dir + u'/' + file_name;
}

std::optional<uid_t> user_of(const QLocalSocket &peer)
{
    ucred credentials = {};
    socklen_t size = sizeof(credentials);
    if (::getsockopt(int(peer.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &credentials, &size) != 0)
        return std::nullopt;
    return credentials.uid;
}

void send(QLocalSocket &socket, const QByteArray &message)
{
    socket.write(message);
    socket.flush(); // the program may end before its event loop gets to it
}

// Nothing until a whole message is there.
std::optional<QByteArray> receive(QLocalSocket &socket, const PipeOptions &options)
{
    if (socket.bytesAvailable() == 0)
        return std::nullopt;
    const QByteArray bytes = socket.peek(socket.bytesAvailable());
    if (const qsizetype length = options.message_length ? options.message_length(bytes) : bytes.size())
        return socket.read(length);
    if (bytes.size() > longest_message)
        socket.abort();
    return std::nullopt;
}

int error_number(QLocalSocket::LocalSocketError error)
{
    switch (error) {
    case QLocalSocket::ServerNotFoundError:
        return ENOENT;
    case QLocalSocket::ConnectionRefusedError:
        return ECONNREFUSED;
    case QLocalSocket::SocketAccessError:
        return EACCES;
    default:
        return EIO;
    }
}

} // namespace

TPipeServer::TPipeServer(const QString &name, const MessageHandler &handler, const PipeOptions &options)
    : name_(name.isEmpty() ? QUuid::createUuid().toString().toUpper() : name),
      handler_(handler),
      options_(options)
{
    // The owner of a folder that was named has to reach the socket too; who connects is looked at anyway.
    server_.setSocketOptions(options.socket_dir.isEmpty() ? QLocalServer::UserAccessOption
                                                          : QLocalServer::WorldAccessOption);
    connect(&server_, &QLocalServer::newConnection, this, &TPipeServer::take_connections);
}

TPipeServer::~TPipeServer()
{
    blockSignals(true); // its clients are about to be disconnected
}

int TPipeServer::start()
{
    if (running())
        return 0;
    const QString path = socket_path(name_, options_);
    if (QFile::encodeName(path).size() >= qsizetype(sizeof(sockaddr_un::sun_path)))
        return ENAMETOOLONG;
    if (const int error = lock_.take(object_name(u"sem_"_s + name_)))
        return error;
    QLocalServer::removeServer(path); // of a process that was killed
    if (!server_.listen(path)) {
        lock_.release();
        return EADDRNOTAVAIL;
    }
    emit started();
    return 0;
}

bool TPipeServer::stop()
{
    if (!running())
        return false;
    server_.close();
    lock_.release();
    emit stopped();
    return true;
}

void TPipeServer::wait(std::chrono::milliseconds inactivity_timeout,
                       const std::function<void(EPipeServerWaitResult)> &done, bool expects_more)
{
    if (!running())
        return done(EPipeServerWaitResult::WrServerNotStarted);
    auto *idle = new QTimer(this);
    idle->setSingleShot(true);
    const auto end = [this, idle, done](EPipeServerWaitResult result) {
        disconnect(idle);
        idle->stop();
        idle->deleteLater();
        done(result);
    };
    connect(this, &TPipeServer::stopped, idle, [end] { end(EPipeServerWaitResult::WrServerStopped); });
    connect(this, &TPipeServer::client_connected, idle, &QTimer::stop);
    connect(this, &TPipeServer::client_disconnected, idle, [=, this] {
        if (clients_ == 0)
            idle->start(expects_more ? inactivity_timeout : 0ms);
    });
    connect(idle, &QTimer::timeout, this, [end] { end(EPipeServerWaitResult::WrServerNoClient); });
    if (clients_ == 0)
        idle->start(inactivity_timeout);
}

void TPipeServer::take_connections()
{
    while (QLocalSocket *client = server_.nextPendingConnection()) {
        connect(client, &QLocalSocket::disconnected, client, &QObject::deleteLater);
        const std::optional<uid_t> user = user_of(*client);
        const bool owns_folder =
            !options_.socket_dir.isEmpty() && user == QFileInfo(options_.socket_dir).ownerId();
        if (user != ::geteuid() && !owns_folder) {
            client->abort();
            continue;
        }
        const int id = next_client_id_++;
        connect(client, &QLocalSocket::readyRead, this,
                [this, client, id, next_index = 0]() mutable { serve(*client, id, next_index); });
        connect(client, &QLocalSocket::disconnected, this, [this, id] {
            --clients_;
            emit client_disconnected(id);
        });
        ++clients_;
        emit client_connected(id);
    }
}

void TPipeServer::serve(QLocalSocket &client, int client_id, int &next_index)
{
    while (const std::optional<QByteArray> message = receive(client, options_)) {
        std::optional<QByteArray> reply;
        try {
            reply = handler_({*message, client_id, next_index++});
        } catch (const std::exception &error) {
            qWarning("A message to %s was not served: %s", qPrintable(name_), error.what());
        }
        if (!reply)
            return client.abort();
        send(client, *reply);
    }
}

TPipeClient::TPipeClient(const QString &name, const PipeOptions &options) : name_(name), options_(options)
{
    timeout_.setSingleShot(true);
    QObject::connect(&timeout_, &QTimer::timeout, [this] {
        last_error_ = ETIMEDOUT;
        socket_.abort(); // a reply that comes too late must not pass for that to the next message
    });
    QObject::connect(&socket_, &QLocalSocket::disconnected, [this] { finish(std::nullopt); });
    QObject::connect(&socket_, &QLocalSocket::readyRead, [this] {
        if (const auto reply = receive(socket_, options_))
            finish(reply);
    });
}

bool TPipeClient::find_server() const
{
    struct stat status = {};
    return ::stat(QFile::encodeName(socket_path(name_, options_)), &status) == 0 && S_ISSOCK(status.st_mode);
}

bool TPipeClient::connect_once()
{
    if (connected())
        return true;
    socket_.connectToServer(socket_path(name_, options_));
    if (!connected()) {
        const bool is_busy = socket_.state() == QLocalSocket::ConnectingState;
        last_error_ = is_busy ? ECONNREFUSED : error_number(socket_.error());
        socket_.abort();
        return false;
    }
    const std::optional<uid_t> user = user_of(socket_);
    server_is_root_ = user == uid_t(0);
    last_error_ = server_is_root_ || user == ::geteuid() ? 0 : EACCES;
    if (last_error_ != 0)
        socket_.abort();
    return connected();
}

void TPipeClient::connect(std::chrono::milliseconds timeout, const std::function<void(bool connected)> &done)
{
    const auto attempt = [this, done, deadline = QDeadlineTimer(timeout)] {
        const bool may_come = !connect_once() && (last_error_ == ENOENT || last_error_ == ECONNREFUSED);
        if (may_come && !deadline.hasExpired())
            return;
        retry_.stop();
        done(connected());
    };
    retry_.disconnect();
    retry_.callOnTimeout(attempt);
    retry_.start(32ms);
    attempt();
}

bool TPipeClient::disconnect()
{
    const bool was_connected = connected();
    socket_.abort();
    return was_connected;
}

bool TPipeClient::send_message(const QByteArray &message, std::chrono::milliseconds timeout,
                               const ReplyHandler &handler)
{
    if (message.isEmpty() || handler_ || !connect_once())
        return false;
    socket_.readAll();   // nobody asked for that
    last_error_ = EPIPE; // unless a reply comes
    send(socket_, message);
    if (!connected()) // the server has just gone
        return false;
    handler_ = handler;
    timeout_.start(timeout);
    return true;
}

std::optional<QByteArray> TPipeClient::send_message(const QByteArray &message,
                                                    std::chrono::milliseconds timeout)
{
    std::optional<QByteArray> answer;
    QEventLoop loop;
    const auto take_answer = [&](const std::optional<QByteArray> &reply) {
        answer = reply;
        loop.quit();
    };
    if (send_message(message, timeout, take_answer))
        loop.exec();
    return answer;
}

void TPipeClient::finish(const std::optional<QByteArray> &reply)
{
    timeout_.stop();
    if (reply)
        last_error_ = 0;
    if (const ReplyHandler handler = std::exchange(handler_, nullptr))
        handler(reply);
}

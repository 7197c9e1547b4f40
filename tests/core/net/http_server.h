/*
 * A small HTTP server for tests that answers from the event loop of the thread it lives in, so it
 * works only while that loop turns. Incoming bytes are collected for each connection until a
 * request is whole; the request is then recorded and given to the handler, whose bytes go out
 * unchanged.
 */
#pragma once

#include <QMap>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

#include <functional>
#include <optional>

struct HttpRequest {
    QByteArray method;
    QByteArray path;
    QMap<QByteArray, QByteArray> headers; // names in lower case
    QByteArray body = {};
};

// What the server writes, byte by byte, so that it can lie, stop short and keep the client waiting.
struct HttpAnswer {
    QByteArray bytes;
    // If false, the connection stays open after the bytes, which leaves the client waiting for
    // more.
    bool close = true;
};

// The headers are inserted as they are, so each has to end with its own "\r\n". No length is
// added: a test that wants a Content-Length, true or false, has to give it.
inline HttpAnswer http_answer(const QByteArray &status, const QByteArray &headers, const QByteArray &body,
                              bool close = true)
{
    return {"HTTP/1.1 " + status + "\r\nConnection: close\r\n" + headers + "\r\n" + body, close};
}

inline HttpAnswer http_ok(const QByteArray &body)
{
    return http_answer("200 OK", "Content-Length: " + QByteArray::number(body.size()) + "\r\n", body);
}

// A server on this machine that lives in the test's event loop.
class HttpServer : public QTcpServer {
public:
    explicit HttpServer(const std::function<HttpAnswer(const HttpRequest &)> &answer)
    {
        // Without a port the system picks a free one, so several servers can run side by side;
        // url() tells which.
        listen(QHostAddress::LocalHost);
        // The handler is copied, so a temporary one will do, but what it captures by reference has
        // to outlive the server.
        connect(this, &QTcpServer::newConnection, this, [this, answer] {
            while (QTcpSocket *socket = nextPendingConnection())
                connect(socket, &QTcpSocket::readyRead, this,
                        [this, socket, answer] { take(*socket, answer); });
        });
    }

    QUrl url(const QString &path = QStringLiteral("/")) const
    {
        return QUrl(QStringLiteral("http://127.0.0.1:%1%2").arg(serverPort()).arg(path));
    }

    QList<HttpRequest> requests;

private:
    void take(QTcpSocket &socket, const std::function<HttpAnswer(const HttpRequest &)> &answer)
    {
        QByteArray &received = received_[&socket];
        received += socket.readAll();
        // One read may bring half a request or several, so this goes on until no whole one is
        // left.
        while (const std::optional<HttpRequest> request = take_request(received)) {
            requests.append(*request);
            const HttpAnswer reply = answer(*request);
            socket.write(reply.bytes);
            // Bytes still waiting are sent before the connection closes.
            if (reply.close)
                socket.disconnectFromHost();
        }
    }

    // Nothing until it is whole.
    static std::optional<HttpRequest> take_request(QByteArray &received)
    {
        const qsizetype head_size = received.indexOf("\r\n\r\n");
        if (head_size < 0)
            return {};
        // Splitting at '\n' leaves a '\r' at the end of each line, which trimmed() takes off the
        // header values.
        const QByteArrayList head = received.first(head_size).split('\n');
        HttpRequest request{head.value(0).split(' ').value(0), head.value(0).split(' ').value(1), {}};
        for (const QByteArray &header : head.mid(1)) {
            const qsizetype colon = header.indexOf(':');
            // A header that comes twice keeps its last value.
            request.headers.insert(header.left(colon).toLower(), header.mid(colon + 1).trimmed());
        }
        // The 4 is the empty line behind the head. Without a Content-Length the value is 0, and
        // the request ends there.
        const qsizetype end = head_size + 4 + request.headers.value("content-length").toLongLong();
        if (received.size() < end)
            return {};
        request.body = received.first(end).sliced(head_size + 4);
        // Removes just this request, so the bytes of a following one stay for the next turn.
        received.remove(0, end);
        return request;
    }

    QMap<QTcpSocket *, QByteArray> received_;
};

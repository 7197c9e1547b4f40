#pragma once

#include <QMap>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

#include <functional>

struct HttpRequest {
    QByteArray method;
    QByteArray path;
    QMap<QByteArray, QByteArray> headers; // names in lower case
};

// What the server writes, byte by byte, so that it can lie, stop short and keep the client waiting.
struct HttpAnswer {
    QByteArray bytes;
    bool close = true;
};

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
        listen(QHostAddress::LocalHost);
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
        while (socket.canReadLine()) {
            const QByteArray line = socket.readLine().trimmed();
            if (!line.isEmpty()) {
                heads_[&socket].append(line);
                continue;
            }
            const QByteArrayList head = heads_.take(&socket);
            HttpRequest request{head.value(0).split(' ').value(0), head.value(0).split(' ').value(1), {}};
            for (const QByteArray &header : head.mid(1)) {
                const qsizetype colon = header.indexOf(':');
                request.headers.insert(header.left(colon).toLower(), header.mid(colon + 1).trimmed());
            }
            requests.append(request);
            const HttpAnswer reply = answer(request);
            socket.write(reply.bytes);
            if (reply.close)
                socket.disconnectFromHost();
        }
    }

    QMap<QTcpSocket *, QByteArrayList> heads_;
};

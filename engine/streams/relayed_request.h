#pragma once

#include "core/net/home_network.h"

#include <QElapsedTimer>
#include <QNetworkRequest>
#include <QTimer>

class DashTrack;
class QNetworkAccessManager;
class QNetworkReply;
class QTcpSocket;
class RelayedStream;

// A whole answer, which ends the connection.
void send_answer(QTcpSocket &client, int status, const QByteArray &fields = {}, const QByteArray &body = {});

// Fetches one address for ffmpeg. A playlist or a piece is passed on only once it is whole, so it can be
// asked for again and again while ffmpeg waits. A stream without an end flows through.
class RelayedRequest : public QObject {
    Q_OBJECT

public:
    // It belongs to the client's connection. Where the answer is a manifest, the client gets `track` of it.
    RelayedRequest(RelayedStream &stream, QNetworkAccessManager &network, const ServerRule &may_ask,
                   const QNetworkRequest &request, QTcpSocket &client, DashTrack *track);

    void stop_waiting(); // unless the server goes on at once

private:
    void ask();
    void take_bytes();
    void take_end();
    void pass_whole();
    void pass_playlist(const QDateTime &server_time);
    void ask_clock(const QUrl &clock, const QDateTime &server_time);
    void begin_flow();
    void flow();
    void fail(int status, const QString &error);
    void drop_reply();
    void watch_silence();
    int status() const;
    int status_of_break() const;
    QByteArray field(const char *name) const;

    RelayedStream &stream_;
    QNetworkAccessManager &network_;
    const ServerRule may_ask_;
    QNetworkRequest request_;
    QTcpSocket &client_;
    DashTrack *track_;
    QNetworkReply *reply_ = nullptr; // null between two tries
    QByteArray held_;
    bool is_flowing_ = false;
    QElapsedTimer since_first_try_;
    QTimer silence_;
};

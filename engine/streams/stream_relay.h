#pragma once

#include "engine/model/site_secrets.h"
#include "engine/streams/dash_track.h"
#include "engine/streams/relayed_stream.h"

#include <QNetworkAccessManager>
#include <QTcpServer>

#include <map>

// Fetches a stream for the ffmpeg that records or copies it, as its proxy on this machine. By itself ffmpeg
// ends at the first playlist that it can't get, skips pieces, and takes addresses, headers and cookies only
// on its command line, which every user of the machine can read.
class StreamRelay : public QObject {
    Q_OBJECT

public:
    // `cookies` is the text of a Netscape cookies file.
    StreamRelay(RelayedStream::Kind kind, const QList<StreamSource> &sources, const QByteArray &cookies,
                const SiteSecrets &secrets, const ObjectLog &log);

    bool listen();
    QList<StreamSource> inputs() const;         // for ffmpeg's command line; they tell nothing
    QMap<QString, QString> environment() const; // for ffmpeg; with the key that lets it in

    void stop_waiting(); // for the end: ffmpeg heeds no signal while it waits for an answer
    const RelayedStream &stream() const { return stream_; }

signals:
    void away(); // as of RelayedStream
    void lost();

private:
    void take_connection(QTcpSocket &socket);
    void read_request(QTcpSocket &socket);
    void answer(QTcpSocket &socket, const QByteArray &head);
    QNetworkRequest request_for(const QUrl &url) const;

    RelayedStream stream_;
    const QList<StreamSource> sources_;
    const SiteSecrets secrets_;
    const QByteArray key_;
    std::map<QByteArray, DashTrack> dash_tracks_; // by the number of the input
    QNetworkAccessManager network_;
    QTcpServer server_; // owns the connections, and they their requests
};

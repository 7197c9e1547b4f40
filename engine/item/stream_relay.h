#pragma once

#include "core/log/log.h"
#include "engine/commands/stream_source.h"
#include "engine/item/dash_track.h"
#include "engine/item/relayed_request.h"

#include <QNetworkAccessManager>
#include <QSet>
#include <QTcpServer>

#include <map>
#include <optional>

// Fetches a stream for the ffmpeg that records or copies it, as its proxy on this machine. By itself ffmpeg
// ends at the first playlist that it can't get, skips pieces, and takes addresses, headers and cookies only
// on its command line, which every user of the machine can read.
class StreamRelay : public QObject, private RelayHost {
    Q_OBJECT

public:
    // A live stream goes on without a piece that stays away; one that has an end is whole or lost.
    enum class Kind { live, whole };
    struct Failure {
        int status = 0; // none where the server has not answered, or not to the end
        QString error;
    };

    // `cookies` is the text of a Netscape cookies file.
    StreamRelay(Kind kind, const QList<StreamSource> &sources, const QByteArray &cookies,
                const ObjectLog &log);

    bool listen();
    QList<StreamSource> inputs() const;         // for ffmpeg's command line; they tell nothing
    QMap<QString, QString> environment() const; // for ffmpeg; with the key that lets it in

    // For the end: ffmpeg heeds no signal while it waits for an answer.
    void stop_waiting();
    const std::optional<Failure> &failure() const { return failure_; } // the last request that was given up
    bool was_refused() const { return was_refused_; }                  // for want of a right

signals:
    void lost(); // the stream is given up

private:
    void read_request(QTcpSocket &socket);
    void answer(QTcpSocket &socket, const QByteArray &head);
    QUrl real_address(const QByteArray &local) const;
    QNetworkRequest request_for(const QUrl &url) const;
    bool is_indispensable(const QUrl &url) const;
    QUrl before_redirects(const QUrl &url) const { return redirected_from_.value(url, url); }

    QByteArray local_addresses(const QByteArray &text, const QUrl &base) override;
    bool was_playlist(const QUrl &url) const override { return playlists_.contains(before_redirects(url)); }
    bool may_be_endless(const QUrl &url) const override;
    std::chrono::milliseconds patience(const QUrl &url, int status) const override;
    void take_redirect(const QUrl &from, const QUrl &to) override;
    void take_success(const QUrl &url, bool is_playlist) override;
    void take_failure(const QUrl &url, int status, const QString &error) override;

    const Kind kind_;
    const QList<StreamSource> sources_;
    const ObjectLog log_;
    const QByteArray key_;
    std::map<QByteArray, DashTrack> dash_tracks_; // by the number of the input
    QNetworkAccessManager network_;
    QTcpServer server_; // owns the connections, and they their requests
    // ffmpeg is given "http://host:443" for "https://host", or it would ask for a tunnel.
    QHash<QByteArray, QByteArray> real_origins_;
    QHash<QUrl, QUrl> redirected_from_; // until the request has ended: each may lead to another address
    QSet<QUrl> entries_;                // the sources
    QSet<QUrl> playlists_;
    QList<QUrl> fetched_lately_; // but for playlists
    std::optional<Failure> failure_;
    bool has_begun_ = false; // more than playlists has come
    bool is_ending_ = false;
    bool was_refused_ = false;
    QElapsedTimer without_pieces_; // since the first of those that were given up in a row
};

#pragma once

#include "core/log/log.h"
#include "engine/commands/stream_source.h"

#include <QCache>
#include <QElapsedTimer>
#include <QSet>
#include <QUrl>

#include <chrono>
#include <optional>

bool is_secure(const QUrl &url);

// A text with addresses that ffmpeg can ask for. It is given "http://host:443" for "https://host", or it
// would ask for a tunnel.
struct LocalText {
    QByteArray text = {};
    QHash<QByteArray, QByteArray> real_origins = {};
};
LocalText with_local_addresses(const QByteArray &text, const QUrl &base);

// What is known of a stream while it is fetched for ffmpeg: by which addresses ffmpeg asks for it, what they
// hold, and for how long each may stay away. A status of 0 is that of a server that has not answered, or not
// to the end; that of `nobody` says that there was none to ask.
class RelayedStream : public QObject {
    Q_OBJECT

public:
    // A live stream goes on without a piece that stays away; one that has an end is whole or lost.
    enum class Kind : quint8 { live, whole };
    static constexpr int nobody = -1;
    struct Failure {
        int status = 0;
        QString error;
    };

    RelayedStream(Kind kind, const QList<StreamSource> &sources, const ObjectLog &log);

    QByteArray take_addresses(const LocalText &local); // gives back the text
    QByteArray local_address(const QUrl &url)
    {
        return take_addresses(with_local_addresses(url.toEncoded(), url));
    }
    QUrl real_address(const QByteArray &local);

    bool was_playlist(const QUrl &url) const { return playlists_.contains(before_redirects(url)); }
    bool may_be_endless(const QUrl &url) const;
    bool may_be_file(const QUrl &url) const { return kind_ == Kind::whole && may_be_endless(url); }
    std::chrono::milliseconds patience(const QUrl &url, int status) const;

    void take_redirect(const QUrl &from, const QUrl &to);
    void take_success(const QUrl &url, bool is_playlist);
    void take_failure(const QUrl &url, int status, const QString &error); // the last one
    void take_end() { is_ending_ = true; }                                // nothing is waited for any more
    bool is_ending() const { return is_ending_; }

    const std::optional<Failure> &failure() const { return failure_; } // the last request that was given up
    bool was_refused() const { return was_refused_; }                  // for want of a right

signals:
    void away(); // a server that has served this; the stream waits for it
    void lost(); // the stream is given up

private:
    bool is_indispensable(const QUrl &url) const;
    QUrl before_redirects(const QUrl &url) const { return redirected_from_.value(url, url); }

    const Kind kind_;
    const ObjectLog log_;
    bool has_dash_ = false;
    QCache<QByteArray, QByteArray> real_origins_; // a live playlist may name new ones each time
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

#pragma once

#include <QCache>
#include <QNetworkCookie>
#include <QSet>

// What the playlists that the browser has got name, and which cookies it has sent for that, as another host
// may have a stream's key. Those count for these very addresses, and for streams that the same site has asked
// for: any page may name the addresses of another.
class Streams {
public:
    // Its parts by their keys; the length in seconds, 0 where the list doesn't tell it.
    void take_playlist(const QString &playlist, const QStringList &parts, double length = 0);
    void take_sent(const QString &site, const QString &address, const QString &cookies); // as in the header
    QList<QNetworkCookie> sent_for(const QString &site, const QString &playlist) const;
    // By the hashes of their keys. What names the others comes last.
    QList<size_t> playlists_around(const QString &address) const;
    double length_of(const QString &playlist) const;

private:
    struct Playlist {
        QSet<size_t> parts; // the hashes of their keys
        double length;
    };
    struct Sent {
        QString site; // that has asked
        QString address;
        QString cookies;
    };
    QCache<size_t, Playlist> playlists_{1'000'000}; // by the hashes of their keys
    QCache<size_t, Sent> sent_{10'000};
};

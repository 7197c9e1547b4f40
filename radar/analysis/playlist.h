#pragma once

#include <QStringList>

// What a list of media names, in full addresses.
struct MediaList {
    QStringList media = {}; // its pieces, or its variants
    QStringList parts = {}; // these, keys and all else that is no medium of its own
    bool is_live = false;   // what it names moves on
    double length = 0;      // in seconds; endless where it is live, 0 where it names no pieces itself
};

MediaList read_hls(const QString &url, const QByteArray &body);
// The lists of a film's qualities that a site hands to its player within the answer to a script, so that they
// have no address.
QStringList playlists_within(const QByteArray &json);
// To which of the playlists the piece belongs, as far as addresses tell that. Empty in doubt.
QString playlist_of_piece(const QString &piece, const QStringList &playlists);
MediaList read_dash(const QString &url, const QByteArray &body); // the patterns of its pieces, but no parts

#pragma once

#include <QStringList>

// All that an HLS playlist names: pieces, keys and further playlists, each as its `address_key`.
QStringList playlist_entries(const QString &playlist_url, const QByteArray &body);

#pragma once

#include <QDateTime>
#include <QList>
#include <QUrl>

// One track of a DASH manifest, told as an HLS playlist. ffmpeg's own reader loses its place in a live
// manifest: it leaves out every second piece, or fetches the same ones again and again.
class DashTrack {
public:
    explicit DashTrack(int number) : number_(number) {} // as yt-dlp counts them

    // For the manifest as it is now. A piece keeps its number from one playlist to the next. The time is that
    // of the server, if it tells one, as this computer's clock may be wrong.
    QByteArray playlist(const QByteArray &manifest, const QUrl &url, const QDateTime &server_time);

private:
    struct Piece {
        double end = 0; // in the presentation, in seconds
        double length = 0;
        QByteArray lines = {};
    };

    int number_;
    QString id_; // of its representation, once that was seen: the number changes with the periods
    QList<Piece> pieces_;
    qint64 dropped_ = 0;
};

#pragma once

#include <QDateTime>
#include <QList>
#include <QUrl>

#include <chrono>
#include <optional>

// One track of a DASH manifest, told as an HLS playlist. ffmpeg's own reader loses its place in a live
// manifest: it leaves out every second piece, or fetches the same ones again and again.
class DashTrack {
public:
    explicit DashTrack(int number) : number_(number) {} // as yt-dlp counts them

    // For the manifest as it is now. A piece keeps its number from one playlist to the next. The time is that
    // of the server, if it tells one, as this computer's clock may be wrong.
    QByteArray playlist(const QByteArray &manifest, const QUrl &url, const QDateTime &server_time);

    // A manifest may name a server that knows the time best: its address, out of the first manifest alone.
    QUrl clock_to_ask(const QByteArray &manifest, const QUrl &url);
    void take_clock(const QDateTime &time); // invalid where it doesn't answer

private:
    struct Piece {
        double end = 0; // in the presentation, in seconds
        double length = 0;
        QByteArray lines = {};
    };

    int number_;
    bool knows_clock_ = false;
    std::optional<std::chrono::milliseconds> clock_lead_; // before this computer's
    QString id_; // of its representation, once that was seen: the number changes with the periods
    QList<Piece> pieces_;
    qint64 dropped_ = 0;
};

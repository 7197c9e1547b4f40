#pragma once

#include "core/os/machine/binary.h"
#include "engine/programs/handshake.h"

#include <QDeadlineTimer>

// The version of yt-dlp to name to whoever has none that can be used.
inline const QString good_ydl_version = QStringLiteral("2026.12.12");

// yt-dlp and ffmpeg, as this machine has them.
class Engines : public QObject {
public:
    // With a file that keeps what yt-dlp has told of itself, so that it isn't asked at each start.
    explicit Engines(const QString &memory = {});

    using Found = std::function<void(bool found)>;
    // Looks again each time, as one may have been installed meanwhile. What was found before stays in use
    // until the search is over.
    void find_engines(bool log, const Found &done = {});
    bool is_searching() const { return is_searching_; }
    // False while they are looked for the first time, and once somebody has changed yt-dlp since.
    bool are_known() const;
    // At once, or after a search. As yt-dlp has some thousand files, and as many downloads may begin
    // together, one look serves for a moment; whoever runs it looks again.
    void when_known(const std::function<void()> &go_on);

    const TBinary &download_engine() const { return *found_.download; }
    const TBinary &conversion_engine() const { return *found_.conversion; }
    QString probe() const; // the path of ffprobe, which comes with ffmpeg; empty where it is missing
    bool engines_available(bool with_conversion) const;
    const EngineAbilities &abilities() const { return found_.abilities; }
    QJsonArray known_sites() const { return found_.handshake->known_sites(); }

private:
    struct Programs {
        std::shared_ptr<Handshake> handshake;
        std::shared_ptr<TBinary> download;
        std::shared_ptr<TBinary> conversion;
        EngineAbilities abilities = {};
    };
    Programs programs() const;
    void ask_for_encoders();
    void take_answer();

    const QString memory_;
    Programs found_;
    Programs search_;
    std::shared_ptr<TRunApp> encoders_;
    int open_questions_ = 0;
    bool is_searching_ = false;
    mutable QDeadlineTimer known_until_;
    bool log_ = false;
    QList<Found> waiting_;
};

#pragma once

#include "core/os/machine/binary.h"
#include "engine/commands/engine_abilities.h"

// yt-dlp and ffmpeg, as this machine has them.
class Engines : public QObject {
public:
    Engines();

    using Found = std::function<void(bool found)>;
    // Looks again each time, as one may have been installed meanwhile. What was found before stays in use
    // until the search is over. The first pair is told of at once, while the search goes on to its abilities.
    void find_engines(bool log, const Found &done = {});
    bool is_searching() const { return is_searching_; }

    const TBinary &download_engine() const { return *found_.download; }
    const TBinary &conversion_engine() const { return *found_.conversion; }
    QString probe() const; // the path of ffprobe, which comes with ffmpeg; empty where it is missing
    bool engines_available(bool with_conversion) const;
    const EngineAbilities &abilities() const { return found_.abilities; }

private:
    struct Programs {
        std::shared_ptr<TBinary> download;
        std::shared_ptr<TBinary> conversion;
        EngineAbilities abilities = {};
    };
    static Programs programs();
    void take_program();
    void ask(const TBinary &program, const QStringList &arguments, QString &answer);
    void take_answer();
    void tell(const QList<Found> &waiting) const;

    Programs found_ = programs();
    Programs search_;
    int open_questions_ = 0;
    QString ydl_help_;
    QString ffmpeg_encoders_;
    std::vector<std::shared_ptr<TRunApp>> runs_;
    bool is_searching_ = false;
    bool log_ = false;
    QList<Found> waiting_;
};

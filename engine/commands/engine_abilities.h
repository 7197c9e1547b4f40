#pragma once

#include <QStringList>

// What the installed yt-dlp and ffmpeg can do. An option that they don't know would end every run.
struct EngineAbilities {
    QStringList ydl_options = {}; // "--progress-delta"
    QStringList encoders = {};    // "libx264"

    bool are_known() const { return !ydl_options.isEmpty(); }
    bool ydl_knows(const QString &option) const { return ydl_options.contains(option); }
};

// Out of what `yt-dlp --help` and `ffmpeg -hide_banner -encoders` print.
EngineAbilities parse_abilities(const QString &ydl_help, const QString &ffmpeg_encoders);

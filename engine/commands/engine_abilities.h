#pragma once

#include <QStringList>

// What the installed yt-dlp and ffmpeg can do. An option that they don't know would end every run.
struct EngineAbilities {
    QStringList ydl_options = {}; // "--progress-delta"
    QStringList encoders = {};    // "libx264"
    QString ydl_version = {};     // "2026.12.12"

    bool ydl_knows(const QString &option) const { return ydl_options.contains(option); }
    // Older ones send the login of an address on to each host that the site redirects to.
    bool ydl_keeps_logins() const { return ydl_version >= QLatin1StringView("2026.12.12"); }
};

// Out of what `yt-dlp --help` and `ffmpeg -hide_banner -encoders` print.
EngineAbilities parse_abilities(const QString &ydl_help, const QString &ffmpeg_encoders);

#pragma once

#include <QStringList>

// How a yt-dlp is told where our plugins are. One that is packed with a Python of its own heeds no
// environment.
enum class PluginWay : quint8 { environment, option };

// What the installed yt-dlp and ffmpeg can do. An option that they don't know would end every run.
struct EngineAbilities {
    QStringList ydl_options = {}; // "--progress-delta"
    PluginWay plugin_way = PluginWay::environment;
    QString script_runner = {}; // the path of what runs a site's scripts for yt-dlp, or empty
    QStringList encoders = {};  // "libx264"

    bool ydl_knows(const QString &option) const { return ydl_options.contains(option); }
};

#pragma once

#include <QString>

#include <optional>

// What one status line of ffmpeg tells; each value only where the line has it.
struct Tffmpeg_conversion_progress {
    std::optional<int> frame = {};
    std::optional<double> fps = {};
    std::optional<double> q = {};
    std::optional<double> Lsize = {}; // in Lsize_unit
    QString Lsize_unit = {};
    std::optional<QString> time = {};   // the position, as printed
    std::optional<double> bitrate = {}; // in bitrate_unit
    QString bitrate_unit = {};
    std::optional<double> speed = {};
    std::optional<int> drop = {};
    std::optional<int> dup = {};
    std::optional<double> percent = {};
    std::optional<double> remaining_sec = {}; // for whoever estimates it

    // A line about sound alone counts no frames.
    bool is_progress() const { return frame || time; }

    std::optional<double> time_seconds() const;
    qint64 size_byte() const;
    int bitrate_kbps() const;
    QString progress_text() const; // for people
};

// Reads a line of ffmpeg's output; any other line gives an empty record. The duration of the media, in
// seconds, makes the percentage.
Tffmpeg_conversion_progress parse_ffmpeg_progress(QStringView line, double duration);

// Where the duration is not known yet, takes it from the line in which ffmpeg tells that of an input.
void learn_duration(const QString &line, double &duration);

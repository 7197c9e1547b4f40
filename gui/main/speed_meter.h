#pragma once

#include "engine/model/ydl_progress.h"

#include <QList>

#include <chrono>

// How fast one download is now. Its reports alone don't tell: a stalled one sends none, and a recording's
// have no speed.
class SpeedMeter {
public:
    // Bytes a second. To be asked every now and then, with the last report.
    double speed(const TYdlProgressParser &report, std::chrono::steady_clock::time_point now);

private:
    struct Sample {
        std::chrono::steady_clock::time_point time;
        qint64 bytes;
    };
    QList<Sample> samples_; // the oldest first
};

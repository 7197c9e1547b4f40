#pragma once

#include "engine/model/ydl_progress.h"

#include <QList>

#include <chrono>
#include <optional>

// How fast one download is now. Its reports alone don't tell: a stalled one sends none, and a recording's
// have no speed.
class SpeedMeter {
public:
    // Bytes a second. To be asked every now and then, with the last report. Nothing while the next one is
    // overdue: the download may have stalled, or only be slower than before, with megabytes to the next.
    std::optional<double> speed(const TYdlProgressParser &report, std::chrono::steady_clock::time_point now);

private:
    struct Sample {
        std::chrono::steady_clock::time_point time;
        qint64 bytes;
    };
    QList<Sample> samples_; // when it has grown, the oldest first
};

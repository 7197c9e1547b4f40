#pragma once

#include "core/time/time_stamp.h"

#include <deque>

// Estimates how long a task still takes from how fast its percentage grew lately.
class TETA {
public:
    // The speed is measured over the window; at most `max_samples` (4 to 4096) are kept.
    TETA(quint32 window_ms, int max_samples, THRTimeStamp now = THRTimeStamp::Now());

    // Takes in the percentage reached by now. Nothing until enough is known, or while nothing moves.
    std::optional<THRTimeStamp> Remaining(double percent, THRTimeStamp now = THRTimeStamp::Now());
    std::optional<QDateTime> ETA(double percent, THRTimeStamp now = THRTimeStamp::Now());

    // Whether samples reach back far enough for an estimate.
    bool have_estimation(THRTimeStamp now = THRTimeStamp::Now()) const;
    // The time since the percentage last changed.
    THRTimeStamp last_sample_timestamp(THRTimeStamp now = THRTimeStamp::Now()) const;
    bool is_stalled(quint32 since_ms, THRTimeStamp now = THRTimeStamp::Now()) const;

private:
    struct Sample {
        double percent;
        THRTimeStamp time;
    };

    THRTimeStamp window_;
    std::size_t max_samples_;
    std::deque<Sample> samples_;
    Sample last_change_;
};

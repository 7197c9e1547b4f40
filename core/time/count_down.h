#pragma once

#include "core/time/time_stamp.h"

// Counts down to a moment, once it was started.
class THRCountDown {
public:
    void Start(THRTimeStamp end) { end_ = end; }
    void Start(const QDateTime &end, THRTimeStamp now = THRTimeStamp::Now())
    {
        StartSeconds(double(QDateTime::currentDateTimeUtc().msecsTo(end)) / 1000, now);
    }
    void StartSeconds(double seconds, THRTimeStamp now = THRTimeStamp::Now())
    {
        end_ = now + THRTimeStamp::InitSeconds(seconds);
    }
    void Reset() { end_.reset(); }

    bool Finished(THRTimeStamp now = THRTimeStamp::Now()) const { return end_ && *end_ < now; }
    // With `auto_reset` the end is told only once.
    bool is_finished(bool auto_reset, THRTimeStamp now = THRTimeStamp::Now())
    {
        const bool finished = Finished(now);
        if (finished && auto_reset)
            Reset();
        return finished;
    }
    // Max() until it is started.
    THRTimeStamp RemainingTicks(THRTimeStamp now = THRTimeStamp::Now()) const
    {
        return end_ ? qMax(*end_ - now, THRTimeStamp{}) : THRTimeStamp::Max();
    }

private:
    std::optional<THRTimeStamp> end_;
};

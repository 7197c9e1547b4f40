#pragma once

#include "core/time/time_stamp.h"

#include <functional>

// Bounds how long something may take. It starts when it is made.
class THRTimeout {
public:
    static constexpr quint32 Infinite = 0xFFFFFFFF;

    // 0 has expired from the start.
    explicit THRTimeout(quint32 milliseconds, THRTimeStamp now = THRTimeStamp::Now())
        : start_(now), milliseconds_(milliseconds)
    {
    }

    THRTimeStamp Elapsed(THRTimeStamp now = THRTimeStamp::Now()) const { return now - start_; }
    quint32 RemainingMs(THRTimeStamp now = THRTimeStamp::Now()) const;
    bool Expired(THRTimeStamp now = THRTimeStamp::Now()) const;

    // Sleeps before another try, so for worker threads only.
    void WaitNextTry() const;
    static constexpr quint32 retry_delay(quint32 remaining_ms) { return qBound(10u, remaining_ms / 4, 500u); }

    // Calls `attempt` with the elapsed milliseconds, at once and then every `interval_ms`, until it gives
    // something else than 0: that is the result. 0 when the time ran out, -1 when the attempt threw.
    // Sleeps too.
    static int poll(quint32 timeout_ms, quint32 interval_ms,
                    const std::function<int(quint32 elapsed_ms)> &attempt);

private:
    THRTimeStamp start_;
    quint32 milliseconds_;
};

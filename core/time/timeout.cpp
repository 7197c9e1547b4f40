/*
 * Measures the time since a start on the monotonic clock, and spaces out repeated tries until one
 * gives a result or the time is up.
 */
#include "core/time/timeout.h"

#include <chrono>
#include <thread>

using std::chrono::milliseconds;

quint32 THRTimeout::RemainingMs(THRTimeStamp now) const
{
    if (milliseconds_ == Infinite)
        return Infinite;
    // The smaller of the two is subtracted, so an overrun gives 0 instead of wrapping around.
    return milliseconds_ - qMin(milliseconds_, Elapsed(now).AsTimeoutMs());
}

bool THRTimeout::Expired(THRTimeStamp now) const
{
    if (milliseconds_ == Infinite)
        return false;
    return milliseconds_ == 0 || Elapsed(now).AsTimeoutMs() > milliseconds_;
}

void THRTimeout::WaitNextTry() const
{
    std::this_thread::sleep_for(milliseconds(retry_delay(RemainingMs())));
}

int THRTimeout::poll(quint32 timeout_ms, quint32 interval_ms,
                     const std::function<int(quint32 elapsed_ms)> &attempt)
try {
    const THRTimeout timeout(timeout_ms);
    for (qint64 count = 1;; ++count) {
        if (const int result = attempt(timeout.Elapsed().AsTimeoutMs()))
            return result;
        // Tries are due at multiples of the interval from the start: with 100 ms and a second try
        // that ends at 130 ms, the wait is 2 * 100 - 130 = 70 ms. A late try makes this negative,
        // and sleep_for returns at once.
        std::this_thread::sleep_for(milliseconds(count * interval_ms - timeout.Elapsed().AsMilliseconds()));
        if (timeout.RemainingMs() == 0)
            return 0;
    }
} catch (...) {
    return -1;
}

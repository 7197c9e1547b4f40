/*
 * Measures time over several runs and estimates from it when a task ends. Stopping folds the
 * current run into the total, and Elapsed adds a run that still goes on.
 */
#include "core/time/chronometer.h"

void THRChrono::start(THRTimeStamp now)
{
    if (running)
        return;
    running = true;
    start_time = now;
}

THRTimeStamp THRChrono::stop(THRTimeStamp now)
{
    if (!running)
        return {};
    // Must come before the flag is cleared, or Elapsed would leave out this run.
    total_time = Elapsed(now);
    running = false;
    return total_time;
}

void THRChrono::stop(THRChrono &other, THRTimeStamp now)
{
    const THRTimeStamp before = total_time;
    stop(now);
    // Adds just the growth, which is 0 if nothing ran.
    other = {start_time, other.total_time + (total_time - before), false};
}

THRTimeStamp THRChrono::Elapsed(THRTimeStamp now) const
{
    return running ? total_time + (now - start_time) : total_time;
}

THRTimeStamp THRChrono::Remaining(double completion_percent, THRTimeStamp now) const
{
    // Put this way round, the test catches NaN too.
    if (!(completion_percent > 0))
        return THRTimeStamp::Max();
    const double elapsed = Elapsed(now).AsSeconds();
    // 30 s at 25 percent make 120 s in all, so 90 s remain.
    return THRTimeStamp::InitSeconds(elapsed * 100 / qMin(completion_percent, 100.0) - elapsed);
}

THRTimeStamp THRChrono::ETA(double completion_percent, THRTimeStamp now) const
{
    const THRTimeStamp remaining = Remaining(completion_percent, now);
    return remaining == THRTimeStamp::Max() ? remaining : now + remaining;
}

/*
 * Waits for several things, and counts down the reports of other threads. wait_for_all passes the
 * same deadline to each object in turn, so the waits do not add up, while wait_for_any polls them
 * with a deadline of zero and sleeps between the rounds. In TInterfacedCountdown, mutex_ guards
 * the count and the outcome, and the answer of Signal tells a reporter whether the matter is
 * settled.
 */
#include "core/tasks/wait_for_multiple.h"

#include <algorithm>
#include <thread>

using namespace std::chrono_literals;
using enum TWaitResult;

namespace {

constexpr std::chrono::nanoseconds doze_time = 50ms;

WaitOutcome wait_for_all(const QList<Waitable> &objects, QDeadlineTimer deadline)
{
    WaitOutcome outcome{wrSignaled};
    for (qsizetype index = 0; index < objects.size(); ++index) {
        outcome.result = objects[index](deadline);
        if (outcome.result != wrSignaled)
            break;
        // Where the third of three times out, the outcome is wrTimeout with 1 here, the last place
        // that was signaled.
        outcome.signaled = index;
    }
    return outcome;
}

// They have nothing in common to wait on, so they are asked in turn.
WaitOutcome wait_for_any(const QList<Waitable> &objects, QDeadlineTimer deadline)
{
    for (;;) {
        for (qsizetype index = 0; index < objects.size(); ++index) {
            const TWaitResult result = objects[index](QDeadlineTimer(0));
            if (result != wrTimeout)
                return {result, result == wrSignaled ? std::optional(index) : std::nullopt};
        }
        // Asked after the round, so an expired deadline still checks the objects once.
        if (deadline.hasExpired())
            return {wrTimeout};
        std::this_thread::sleep_for(std::min(doze_time, deadline.remainingTimeAsDuration()));
    }
}

} // namespace

WaitOutcome wait_for_multiple(const QList<Waitable> &objects, QDeadlineTimer deadline, bool all)
{
    if (objects.isEmpty())
        return {wrError};
    return all ? wait_for_all(objects, deadline) : wait_for_any(objects, deadline);
}

bool TInterfacedCountdown::Signal(qsizetype who, TWaitResult result)
{
    const QMutexLocker lock(&mutex_);
    if (result == wrTimeout)
        return outcome_.has_value();
    // A later report counts down but leaves the first outcome as it is.
    outcome_ = outcome_.value_or(WaitOutcome{result, who});
    if (count_ > 0 && --count_ == 0)
        at_zero_.wakeAll();
    return true;
}

WaitOutcome TInterfacedCountdown::Wait(QDeadlineTimer deadline)
{
    const QMutexLocker lock(&mutex_);
    while (count_ > 0 && !deadline.hasExpired())
        at_zero_.wait(&mutex_, deadline);
    if (count_ == 0)
        return outcome_.value_or(WaitOutcome{wrSignaled});
    outcome_ = outcome_.value_or(WaitOutcome{wrTimeout}); // so that the others may stop
    return {wrTimeout};
}

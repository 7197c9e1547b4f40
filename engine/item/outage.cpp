/*
 * Those who wait share one single-shot timer and one trial at a time; when a trial ends without
 * end(), the next pause begins.
 */
#include "engine/item/outage.h"

#include <algorithm>
#include <ranges>

Outage::Outage(std::chrono::milliseconds shortest_pause, std::chrono::milliseconds longest_pause)
    : shortest_pause_(shortest_pause), longest_pause_(longest_pause)
{
    timer_.setSingleShot(true);
    timer_.callOnTimeout(this, &Outage::let_one_try);
}

void Outage::await_end(const GoOn &go_on)
{
    waiting_ += go_on;
    try_later();
}

void Outage::end()
{
    timer_.stop();
    pause_ = shortest_pause_;
    // The last first: each goes to the head of the queue.
    for (const GoOn &go_on : std::exchange(waiting_, {}) | std::views::reverse)
        go_on({});
}

void Outage::try_later()
{
    if (!waiting_.isEmpty() && trial_.expired() && !timer_.isActive())
        timer_.start(pause_);
}

void Outage::let_one_try()
{
    // With the defaults the pauses are 1, 2, 4, 8, 16 and then 30 seconds.
    pause_ = std::min(2 * pause_, longest_pause_);
    // The deleter runs when the last holder lets go of the trial, so nobody has to report a
    // failure.
    const Trial trial(this, [outage = QPointer(this)](void *) {
        if (outage)
            outage->try_later();
    });
    trial_ = trial;
    while (!waiting_.isEmpty())
        if (const GoOn go_on = waiting_.takeFirst(); go_on(trial))
            return;
}

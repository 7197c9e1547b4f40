/*
 * Runs on_timer_ after each interval, directly on thread_ or by a queued call to receiver_. The
 * pause is cut short by the stop token, which the destructor of thread_ triggers; as the last
 * member, it is joined before the others go.
 */
#include "core/tasks/thread_timer.h"

#include "core/tasks/threaded_queue.h"

#include <memory>

TThreadTimer::TThreadTimer(std::chrono::milliseconds interval, TTimerEventMode mode,
                           std::function<void()> on_timer)
    : interval_(interval),
      mode_(mode),
      on_timer_(std::move(on_timer)),
      thread_([this](const std::stop_token &stop) { tick(stop); })
{
}

void TThreadTimer::tick(const std::stop_token &stop)
{
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any pause;
    // The interval counts from the end of a call: 100 ms and a direct call of 30 make 130 from
    // tick to tick.
    while (!pause.wait_for(lock, stop, interval_, [&stop] { return stop.stop_requested(); })) {
        try {
            call(stop);
        } catch (const std::exception &error) {
            return qWarning("A timer has stopped: %s", error.what());
        }
    }
}

void TThreadTimer::call(const std::stop_token &stop)
{
    if (mode_ == TTimerEventMode::tem_direct)
        return on_timer_();
    // No blocking connection: the main thread may be waiting for our end.
    const auto done = std::make_shared<TRecordThreadedQueue<bool>>();
    const auto on_main_thread = [this, done] {
        on_timer_();
        done->Enqueue(true);
    };
    QMetaObject::invokeMethod(&receiver_, on_main_thread, Qt::QueuedConnection);
    if (mode_ == TTimerEventMode::tem_synchronize)
        done->cancelable_Dequeue(stop);
}

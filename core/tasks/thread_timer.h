#pragma once

#include <QObject>

#include <chrono>
#include <functional>
#include <thread>

enum class TTimerEventMode {
    tem_direct,      // on the timer's own thread; an exception ends the ticks
    tem_synchronize, // on the main thread, and the next interval begins after that
    tem_queue,       // on the main thread, whenever it gets to it
};

// Ticks on a thread of its own for as long as it lives, however busy the main thread is. Made and destroyed
// on the main thread, but not by its own call.
class TThreadTimer {
public:
    TThreadTimer(std::chrono::milliseconds interval, TTimerEventMode mode, std::function<void()> on_timer);

private:
    void tick(const std::stop_token &stop);
    void call(const std::stop_token &stop);

    const std::chrono::milliseconds interval_;
    const TTimerEventMode mode_;
    const std::function<void()> on_timer_;
    QObject receiver_; // takes along the calls that still wait
    std::jthread thread_;
};

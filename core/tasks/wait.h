#pragma once

#include <QDeadlineTimer>

#include <functional>
#include <memory>
#include <optional>

enum class TWaitResult : quint8 { wrSignaled, wrTimeout, wrAbandoned, wrError };

// The end of some work: one side tells it, from any thread, and others wait for it. Copies share it.
class TGenericWait {
public:
    TGenericWait();

    void complete(bool success) const;
    void set_result(int value) const; // doesn't complete
    void complete_with_result(bool success, int value) const;

    bool completed() const;
    bool success() const;
    std::optional<int> get_result() const;

    TWaitResult Wait(QDeadlineTimer deadline = QDeadlineTimer::Forever) const; // blocks the thread
    // On the main thread, whose events go on meanwhile. Abandoned when the program ends.
    TWaitResult GuiReactiveWait(QDeadlineTimer deadline = QDeadlineTimer::Forever) const;

    // Called once, also where it is over already: queued to the main thread, or else on the thread that
    // completes it.
    void InstallCompletionCallback(const std::function<void(const TGenericWait &)> &call,
                                   bool in_main_thread) const;

private:
    struct State;
    std::shared_ptr<State> state_;
};

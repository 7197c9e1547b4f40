/*
 * Lets others wait for a completion, by blocking in Wait, by running an event loop in
 * GuiReactiveWait, or by a callback. Copies share one State, whose mutex guards its fields.
 * complete stores the success, wakes the blocked threads and then delivers the waiting calls;
 * GuiReactiveWait is itself built on such a call, which quits its loop.
 */
#include "core/tasks/wait.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QMutex>
#include <QTimer>
#include <QWaitCondition>

#include <climits>
#include <utility>

using enum TWaitResult;

struct TGenericWait::State {
    QMutex mutex;
    QWaitCondition signal;
    std::optional<bool> success; // once it is completed
    std::optional<int> result;
    QList<std::function<void(const TGenericWait &)>> calls;
};

TGenericWait::TGenericWait() : state_(std::make_shared<State>()) {}

void TGenericWait::complete(bool success) const
{
    QMutexLocker lock(&state_->mutex);
    state_->success = success;
    const auto calls = std::exchange(state_->calls, {});
    const TGenericWait self = *this; // whoever is woken may destroy this copy
    state_->signal.wakeAll();
    // The calls may query this same state, which takes the mutex again, so they run without it.
    lock.unlock();
    for (const auto &call : calls)
        call(self);
}

void TGenericWait::set_result(int value) const
{
    const QMutexLocker lock(&state_->mutex);
    state_->result = value;
}

void TGenericWait::complete_with_result(bool success, int value) const
{
    // Set first, so that whoever the completion wakes finds the result.
    set_result(value);
    complete(success);
}

bool TGenericWait::completed() const
{
    const QMutexLocker lock(&state_->mutex);
    return state_->success.has_value();
}

bool TGenericWait::success() const
{
    const QMutexLocker lock(&state_->mutex);
    return state_->success.value_or(false);
}

std::optional<int> TGenericWait::get_result() const
{
    const QMutexLocker lock(&state_->mutex);
    return state_->result;
}

TWaitResult TGenericWait::Wait(QDeadlineTimer deadline) const
{
    const QMutexLocker lock(&state_->mutex);
    // A wake-up alone proves nothing, hence the loop. With an expired deadline this just asks for
    // the state.
    while (!state_->success && !deadline.hasExpired())
        state_->signal.wait(&state_->mutex, deadline);
    return state_->success ? wrSignaled : wrTimeout;
}

TWaitResult TGenericWait::GuiReactiveWait(QDeadlineTimer deadline) const
{
    if (completed())
        return wrSignaled;
    const auto loop = std::make_shared<QEventLoop>();
    TWaitResult result = wrAbandoned; // the end of the program leaves every loop
    QTimer timeout;
    timeout.callOnTimeout([&] {
        result = wrTimeout;
        loop->quit();
    });
    if (!deadline.isForever())
        timeout.start(int(qMin<qint64>(deadline.remainingTime(), INT_MAX)));
    // A completion since the check above is not lost, as the call is then delivered at once. It
    // must be queued: a quit before exec would have no effect. The weak pointer covers a
    // completion after the timeout, when the loop is gone.
    InstallCompletionCallback(
        [waiting = std::weak_ptr(loop)](const TGenericWait &) {
            if (const auto still_waiting = waiting.lock())
                still_waiting->quit();
        },
        true);
    loop->exec();
    return completed() ? wrSignaled : result;
}

void TGenericWait::InstallCompletionCallback(const std::function<void(const TGenericWait &)> &call,
                                             bool in_main_thread) const
{
    const auto deliver = [call, in_main_thread](const TGenericWait &wait) {
        if (in_main_thread)
            QMetaObject::invokeMethod(
                QCoreApplication::instance(), [call, wait] { call(wait); }, Qt::QueuedConnection);
        else
            call(wait);
    };
    // Checked and appended under one lock, else a completion in between would leave the call
    // waiting for good.
    QMutexLocker lock(&state_->mutex);
    if (!state_->success)
        return state_->calls.append(deliver);
    lock.unlock();
    deliver(*this);
}

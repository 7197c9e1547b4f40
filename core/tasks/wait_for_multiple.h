#pragma once

#include "core/tasks/wait.h"

#include <QList>
#include <QMutex>
#include <QWaitCondition>

// Waits for one thing until the deadline: a TGenericWait, a semaphore, a process.
using Waitable = std::function<TWaitResult(QDeadlineTimer deadline)>;

struct WaitOutcome {
    TWaitResult result;
    std::optional<qsizetype> signaled = {}; // its place in the list

    bool operator==(const WaitOutcome &) const = default;
};

// Blocks the thread until the first of them in the list is signaled, or with `all` each in its turn. A failed
// wait ends it at once, and so does an empty list.
WaitOutcome wait_for_multiple(const QList<Waitable> &objects, QDeadlineTimer deadline, bool all);

// Lets a thread wait until so many others have reported; the first report is the outcome.
class TInterfacedCountdown {
public:
    explicit TInterfacedCountdown(int count) : count_(count) {}

    // A timeout is no report. True once there is an outcome.
    bool Signal(qsizetype who, TWaitResult result);
    WaitOutcome Wait(QDeadlineTimer deadline = QDeadlineTimer::Forever);

private:
    QMutex mutex_;
    QWaitCondition at_zero_;
    int count_;
    std::optional<WaitOutcome> outcome_;
};

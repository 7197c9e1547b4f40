#pragma once

#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>

// Calls `step` until it answers false, with a pause for the event loop whenever a moment has passed. It ends
// with its owner.
template <class Step>
void run_in_slices(QObject *owner, Step step)
{
    constexpr qint64 slice_ms = 15;
    QElapsedTimer elapsed;
    elapsed.start();
    while (step())
        if (elapsed.hasExpired(slice_ms))
            return QTimer::singleShot(0, owner, [owner, step = std::move(step)]() mutable {
                run_in_slices(owner, std::move(step));
            });
}

// The same for each of many objects; some may be gone when their turn comes.
template <class Object, class Action>
void for_each_in_slices(QObject *owner, const QList<Object *> &objects, Action action)
{
    QList<QPointer<Object>> left(objects.begin(), objects.end());
    run_in_slices(owner, [left = std::move(left), action]() mutable {
        if (left.isEmpty())
            return false;
        if (const QPointer<Object> object = left.takeFirst())
            action(*object);
        return true;
    });
}

#pragma once

#include <QFutureWatcher>
#include <QtConcurrent>

// Does `work` on another thread and hands its result to `done`, unless the owner is gone by then.
template <class Work, class Done>
void run_on_worker(QObject *owner, Work work, Done done, QThreadPool *worker = QThreadPool::globalInstance())
{
    auto *watcher = new QFutureWatcher<std::invoke_result_t<Work>>(owner);
    QObject::connect(watcher, &QFutureWatcherBase::finished, watcher, [watcher, done = std::move(done)] {
        watcher->deleteLater();
        done(watcher->result());
    });
    watcher->setFuture(QtConcurrent::run(worker, std::move(work)));
}

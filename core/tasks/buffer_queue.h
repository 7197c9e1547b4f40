#pragma once

#include <QByteArray>

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

enum class TBufferingStatus {
    bstatus_ready,
    bstatus_queuing_started,
    bstatus_buffering,
    bstatus_starving, // all that was read is taken
    bstatus_queuing_finished,
    bstatus_finished_success,
    bstatus_queuing_failed,
    bstatus_dequeuing_failed,
    bstatus_canceled,
};

// Reads data ahead on one thread, up to a size, and hands it on from another.
class TBufferQueue {
public:
    // The piece at that place of the data: an empty one at the end, nothing after a failure.
    using OnEnQueue = std::function<std::optional<QByteArray>(qint64 data_index)>;
    using OnDeQueue = std::function<bool(qint64 data_index, const QByteArray &piece)>; // false is a failure

    TBufferQueue(OnEnQueue enqueue, OnDeQueue dequeue, qsizetype max_buffer_size);
    ~TBufferQueue() { cancel(true); }

    // Ready for another start. Both throw std::logic_error out of their turn.
    void init();
    void start();
    bool cancel(bool wait); // false when it was over already
    // Reading goes on from there. With `flush`, what was read ahead is dropped.
    void seek(qint64 data_index, bool flush);

    TBufferingStatus status() const;

private:
    struct Node {
        qint64 data_index;
        QByteArray piece;
    };

    bool is_over() const { return status_ >= TBufferingStatus::bstatus_finished_success; }
    void set_status(TBufferingStatus status);
    void fill();
    void drain();

    const OnEnQueue enqueue_;
    const OnDeQueue dequeue_;
    const qsizetype max_buffer_size_;

    mutable std::mutex mutex_;
    std::condition_variable changed_;
    TBufferingStatus status_ = TBufferingStatus::bstatus_ready;
    std::deque<Node> nodes_;
    qsizetype buffered_size_ = 0;
    qint64 data_index_ = 0;
    std::jthread filler_;
    std::jthread drainer_;
};

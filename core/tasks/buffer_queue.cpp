/*
 * Moves data through nodes_ with two threads: fill asks enqueue_ for the piece at data_index_ and
 * appends it, drain takes from the front and gives it to dequeue_. They share the state under
 * mutex_ and wake each other through changed_, but call out with the mutex released. The order of
 * TBufferingStatus matters, since whatever comes from bstatus_finished_success on is an end. After
 * an end, init must come before the next start.
 */
#include "core/tasks/buffer_queue.h"

#include <stdexcept>

using enum TBufferingStatus;

namespace {

// An exception is a failure like any other; it must not end the program with its thread.
template <class Call>
auto result_of(Call call) -> decltype(call())
{
    try {
        return call();
    } catch (const std::exception &error) {
        qWarning("Buffering has failed: %s", error.what());
        return {};
    }
}

} // namespace

TBufferQueue::TBufferQueue(OnEnQueue enqueue, OnDeQueue dequeue, qsizetype max_buffer_size)
    : enqueue_(std::move(enqueue)), dequeue_(std::move(dequeue)), max_buffer_size_(max_buffer_size)
{
}

void TBufferQueue::init()
{
    if (const TBufferingStatus now = status(); now != bstatus_ready && now < bstatus_finished_success)
        throw std::logic_error("Cannot init buffering while it is already running.");
    // The old threads must be gone before the status is ready again, or they would no longer see
    // an end and go on.
    cancel(true);
    const std::lock_guard lock(mutex_);
    status_ = bstatus_ready;
    nodes_.clear();
    buffered_size_ = data_index_ = 0;
}

void TBufferQueue::start()
{
    const std::lock_guard lock(mutex_);
    if (status_ != bstatus_ready || !enqueue_ || !dequeue_)
        throw std::logic_error(
            "Cannot start buffering if it is not initialized or enqueue/dequeue events are not set");
    status_ = bstatus_queuing_started;
    filler_ = std::jthread(&TBufferQueue::fill, this);
    drainer_ = std::jthread(&TBufferQueue::drain, this);
}

bool TBufferQueue::cancel(bool wait)
{
    std::unique_lock lock(mutex_);
    const bool cancels = !is_over();
    set_status(bstatus_canceled);
    lock.unlock();
    // The threads need the mutex to finish, so it is released before they are joined. Neither
    // callback may ask for this wait: its thread would wait for itself.
    if (wait) {
        filler_ = {};
        drainer_ = {};
    }
    return cancels;
}

void TBufferQueue::seek(qint64 data_index, bool flush)
{
    const std::lock_guard lock(mutex_);
    data_index_ = data_index;
    if (flush) {
        nodes_.clear();
        buffered_size_ = 0;
    }
    // Before the start just the place is set; another status would make start throw.
    if (status_ != bstatus_ready)
        set_status(bstatus_buffering);
}

TBufferingStatus TBufferQueue::status() const
{
    const std::lock_guard lock(mutex_);
    return status_ == bstatus_buffering && nodes_.empty() ? bstatus_starving : status_;
}

// The first end is the one that counts.
void TBufferQueue::set_status(TBufferingStatus status)
{
    if (!is_over())
        status_ = status;
    changed_.notify_all();
}

void TBufferQueue::fill()
{
    std::unique_lock lock(mutex_);
    // An empty queue takes a piece of any size, and a piece may pass the limit: with 90 of 100
    // buffered, one of 50 makes 140.
    const auto has_room = [this] { return nodes_.empty() || buffered_size_ < max_buffer_size_; };
    for (;;) {
        changed_.wait(lock, [&] { return is_over() || (status_ != bstatus_queuing_finished && has_room()); });
        if (is_over())
            return;
        const qint64 index = data_index_;
        lock.unlock();
        const std::optional<QByteArray> piece = result_of([&] { return enqueue_(index); });
        lock.lock();
        if (index != data_index_) // a seek came between
            continue;
        if (!piece || piece->isEmpty()) {
            // After the end of the data the thread stays, as a seek may set it reading again.
            set_status(piece ? bstatus_queuing_finished : bstatus_queuing_failed);
            continue;
        }
        nodes_.push_back({index, *piece});
        buffered_size_ += piece->size();
        data_index_ += piece->size();
        set_status(bstatus_buffering);
    }
}

void TBufferQueue::drain()
{
    std::unique_lock lock(mutex_);
    for (;;) {
        changed_.wait(lock, [this] { return !nodes_.empty() || status_ >= bstatus_queuing_finished; });
        // After bstatus_queuing_finished the rest is still handed on; after a failure or a cancel
        // it is not, and set_status keeps that earlier end.
        if (is_over() || nodes_.empty())
            return set_status(bstatus_finished_success);
        const Node node = std::move(nodes_.front());
        nodes_.pop_front();
        buffered_size_ -= node.piece.size();
        changed_.notify_all();
        lock.unlock();
        const bool taken = result_of([&] { return dequeue_(node.data_index, node.piece); });
        lock.lock();
        if (!taken)
            set_status(bstatus_dequeuing_failed);
    }
}

#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <stop_token>

// Hands items from some threads to others, in the order they came.
template <class Item>
class TRecordThreadedQueue {
public:
    void Enqueue(Item item)
    {
        const std::lock_guard lock(mutex_);
        items_.push_back(std::move(item));
        filled_.notify_one();
    }

    // Nothing when none comes in that time.
    std::optional<Item> Dequeue(std::chrono::milliseconds timeout)
    {
        std::unique_lock lock(mutex_);
        return filled_.wait_for(lock, timeout, [this] { return !items_.empty(); }) ? take() : std::nullopt;
    }

    // Nothing once it is cancelled, even where items wait.
    std::optional<Item> cancelable_Dequeue(const std::stop_token &cancel)
    {
        std::unique_lock lock(mutex_);
        filled_.wait(lock, cancel, [this] { return !items_.empty(); });
        if (!cancel.stop_requested())
            return take();
        filled_.notify_one(); // we may have been woken in the place of another
        return std::nullopt;
    }

    void Clear()
    {
        const std::lock_guard lock(mutex_);
        items_.clear();
    }

private:
    std::optional<Item> take()
    {
        std::optional<Item> item = std::move(items_.front());
        items_.pop_front();
        return item;
    }

    std::mutex mutex_;
    std::condition_variable_any filled_;
    std::deque<Item> items_;
};

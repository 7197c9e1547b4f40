#include "core/tasks/buffer_queue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>

using enum TBufferingStatus;

namespace {

TBufferingStatus end_of(const TBufferQueue &queue)
{
    while (queue.status() < bstatus_finished_success)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return queue.status();
}

TEST(BufferQueue, ReadsAheadNoFurtherThanItsSizeAndASeekDropsThat)
{
    const QByteArray data = "0123456789abcdef";
    std::latch has_sought(1);
    std::atomic<qint64> read_to = 0;
    QByteArray taken;
    TBufferQueue queue(
        [&](qint64 index) {
            read_to = index + 2;
            return data.mid(index, 2);
        },
        [&](qint64, const QByteArray &piece) {
            has_sought.wait();
            taken += piece;
            return true;
        },
        4);
    queue.start();
    EXPECT_THROW(queue.init(), std::logic_error);
    while (read_to < 6)
        std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(read_to, 6);
    queue.seek(12, true);
    has_sought.count_down();
    EXPECT_EQ(end_of(queue), bstatus_finished_success);
    EXPECT_EQ(taken, "01cdef");
    EXPECT_FALSE(queue.cancel(true));
}

TEST(BufferQueue, EachSideCanFailAndAnEndlessSourceCanBeCancelled)
{
    std::optional<QByteArray> piece;
    bool takes = false;
    TBufferQueue queue([&](qint64) { return piece; }, [&](qint64, const QByteArray &) { return takes; }, 4);
    queue.start();
    EXPECT_EQ(end_of(queue), bstatus_queuing_failed);
    queue.init();
    piece = "x";
    queue.start();
    EXPECT_EQ(end_of(queue), bstatus_dequeuing_failed);
    queue.init();
    takes = true;
    queue.start();
    EXPECT_TRUE(queue.cancel(true));
    EXPECT_EQ(queue.status(), bstatus_canceled);
}

TEST(BufferQueue, AnExceptionIsAFailure)
{
    TBufferQueue queue([](qint64) -> QByteArray { throw std::runtime_error("as the test wants"); },
                       [](qint64, const QByteArray &) { return true; }, 4);
    queue.start();
    EXPECT_EQ(end_of(queue), bstatus_queuing_failed);
}

} // namespace

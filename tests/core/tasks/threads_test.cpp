#include "core/tasks/thread_timer.h"
#include "core/tasks/threaded_queue.h"
#include "core/tasks/wait_for_multiple.h"
#include "tests/core/wait_for.h"

#include <QCoreApplication>

#include <gtest/gtest.h>

#include <atomic>

using namespace std::chrono_literals;
using enum TTimerEventMode;
using enum TWaitResult;

namespace {

TEST(WaitForMultiple, TheOrderOfTheListDecides)
{
    const auto answers = [](TWaitResult result) { return [result](QDeadlineTimer) { return result; }; };
    const Waitable yes = answers(wrSignaled), no = answers(wrTimeout), broken = answers(wrAbandoned);
    const struct {
        QList<Waitable> objects;
        WaitOutcome any;
        WaitOutcome all;
    } cases[] = {
        {{}, {wrError}, {wrError}},
        {{no, no}, {wrTimeout}, {wrTimeout}},
        {{yes, yes}, {wrSignaled, 0}, {wrSignaled, 1}},
        {{no, yes}, {wrSignaled, 1}, {wrTimeout}},
        {{broken, yes}, {wrAbandoned}, {wrAbandoned}},
    };
    for (const auto &[objects, any, all] : cases) {
        EXPECT_EQ(wait_for_multiple(objects, 0ms, false), any);
        EXPECT_EQ(wait_for_multiple(objects, 0ms, true), all);
    }

    int asked = 0;
    const Waitable late = [&](QDeadlineTimer) { return ++asked == 3 ? wrSignaled : wrTimeout; };
    EXPECT_EQ(wait_for_multiple({no, late}, QDeadlineTimer::Forever, false), (WaitOutcome{wrSignaled, 1}));
}

TEST(Countdown, WaitsForAllAndKeepsTheFirstReport)
{
    TInterfacedCountdown countdown(2);
    EXPECT_FALSE(countdown.Signal(0, wrTimeout));
    EXPECT_TRUE(countdown.Signal(1, wrAbandoned));
    EXPECT_EQ(countdown.Wait(1ms).result, wrTimeout);
    const std::jthread last([&] { countdown.Signal(0, wrSignaled); });
    EXPECT_EQ(countdown.Wait(), (WaitOutcome{wrAbandoned, 1}));
}

TEST(ThreadedQueue, KeepsTheOrderAndACancelComesFirst)
{
    TRecordThreadedQueue<int> queue;
    EXPECT_EQ(queue.Dequeue(1ms), std::nullopt);
    std::stop_source cancel;
    const std::jthread giver([&] {
        for (const int item : {1, 2, 3})
            queue.Enqueue(item);
    });
    EXPECT_EQ(queue.cancelable_Dequeue(cancel.get_token()), 1);
    cancel.request_stop();
    EXPECT_EQ(queue.cancelable_Dequeue(cancel.get_token()), std::nullopt);
    EXPECT_EQ(queue.Dequeue(20s), 2);
}

TEST(ThreadTimer, TicksWhileTheMainThreadIsBusyAndEndsWithoutIt)
{
    int count = 1;
    char name[] = "test";
    char *arguments[] = {name, nullptr};
    const QCoreApplication application(count, arguments);

    std::atomic<int> direct = 0;
    int in_step = 0;
    {
        const TThreadTimer first(1ms, tem_synchronize, [&] { ++in_step; });
        const TThreadTimer second(1ms, tem_direct, [&] {
            if (++direct == 20)
                throw std::runtime_error("as the test wants");
        });
        while (direct < 20)
            std::this_thread::yield();
        EXPECT_EQ(in_step, 0);
        EXPECT_TRUE(wait_for([&] { return in_step >= 3; }));
        std::this_thread::sleep_for(20ms); // a call waits for us now
        in_step = 0;
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(in_step, 0);
    EXPECT_EQ(direct, 20);
}

} // namespace

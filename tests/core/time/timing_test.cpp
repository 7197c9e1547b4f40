/*
 * Pins down the timing classes at their boundaries. Nearly every call gets its present moment as
 * an argument from at(), so results are exact and don't depend on the machine's speed. Spans from
 * seconds() are what two such moments differ by. The real clock comes in where waiting, polling or
 * a wall-clock end is tried, and there the expectations are lower bounds or have a tolerance.
 */
#include "core/time/chronometer.h"
#include "core/time/count_down.h"
#include "core/time/remaining_time.h"
#include "core/time/timespec.h"

#include <gmock/gmock.h>

#include <stdexcept>

namespace {

constexpr THRTimeStamp at(int seconds)
{
    return THRTimeStamp::Create(100, 0, 0, seconds);
}

constexpr THRTimeStamp seconds(int count)
{
    return THRTimeStamp::Create(0, 0, 0, count);
}

TEST(THRTimeout, RunsOut)
{
    // The end itself still belongs to the time allowed: 3000 ms from 0 has not expired at 3 s, but
    // has at 4 s.
    const THRTimeout timeout(3000, at(0));
    EXPECT_EQ(timeout.RemainingMs(at(1)), 2000u);
    EXPECT_FALSE(timeout.Expired(at(3)));
    EXPECT_EQ(timeout.RemainingMs(at(4)), 0u);
    EXPECT_TRUE(timeout.Expired(at(4)));
}

TEST(THRTimeout, ZeroHasExpiredAndInfiniteNeverDoes)
{
    // Zero is an exception to that boundary, as it has expired at the very moment it starts.
    EXPECT_TRUE(THRTimeout(0, at(0)).Expired(at(0)));
    EXPECT_EQ(THRTimeout(0, at(0)).RemainingMs(at(0)), 0u);
    const THRTimeout infinite(THRTimeout::Infinite, at(0));
    EXPECT_FALSE(infinite.Expired(THRTimeStamp::Max()));
    EXPECT_EQ(infinite.RemainingMs(THRTimeStamp::Max()), THRTimeout::Infinite);
}

TEST(THRTimeout, TriesAgainAfterAQuarterOfTheRest)
{
    // A quarter of 100 is 25. A quarter of 20 would be 5, which is raised to 10, and an infinite
    // rest gives 500 instead of an endless sleep.
    EXPECT_EQ(THRTimeout::retry_delay(100), 25u);
    EXPECT_EQ(THRTimeout::retry_delay(20), 10u);
    EXPECT_EQ(THRTimeout::retry_delay(THRTimeout::Infinite), 500u);

    const THRTimeStamp before = THRTimeStamp::Now();
    THRTimeout(100).WaitNextTry();
    EXPECT_GE(before.Elapsed().AsMilliseconds(), 20);
}

TEST(THRTimeout, PollsUntilAResultATimeoutOrAFailure)
{
    QList<quint32> calls;
    // Zero means "not yet", and another result ends the polling and is handed on. With 5 ms
    // between calls, the third one comes after at least 10 ms and returns 7.
    const int result = THRTimeout::poll(THRTimeout::Infinite, 5, [&](quint32 elapsed_ms) {
        calls.append(elapsed_ms);
        return calls.size() == 3 ? 7 : 0;
    });
    EXPECT_EQ(result, 7);
    EXPECT_THAT(calls, testing::ElementsAre(testing::_, testing::Ge(5u), testing::Ge(10u)));

    // Running out of time gives 0, while an exception or an empty function gives -1, so the
    // exception does not reach the caller.
    EXPECT_EQ(THRTimeout::poll(10, 5, [](quint32) { return 0; }), 0);
    EXPECT_EQ(THRTimeout::poll(10, 5, [](quint32) -> int { throw std::runtime_error("broken"); }), -1);
    EXPECT_EQ(THRTimeout::poll(10, 5, {}), -1);
}

TEST(THRChrono, AddsUpItsRuns)
{
    THRChrono chrono;
    EXPECT_EQ(chrono.stop(at(0)), THRTimeStamp{});
    // A second start during a run is ignored, so at 10 s the run is 10 s long and not 5. A stop
    // without a run returns zero and leaves the total alone.
    chrono.start(at(0));
    chrono.start(at(5));
    EXPECT_EQ(chrono.Elapsed(at(10)), seconds(10));
    EXPECT_EQ(chrono.stop(at(10)), seconds(10));
    EXPECT_EQ(chrono.stop(at(20)), THRTimeStamp{});
    EXPECT_EQ(chrono.Elapsed(at(20)), seconds(10));

    // Stopping with another chronometer adds the same 5 s run to both totals, 10 + 5 and 100 + 5,
    // and also ends the other's running state.
    THRChrono other{{}, seconds(100), true};
    chrono.start(at(30));
    chrono.stop(other, at(35));
    EXPECT_EQ(chrono.total_time, seconds(15));
    EXPECT_EQ(other.total_time, seconds(105));
    EXPECT_FALSE(other.running);
}

TEST(THRChrono, ForeseesTheEndFromThePercentage)
{
    THRChrono chrono;
    chrono.start(at(0));
    // A quarter done in 10 s makes 40 s in all, so 30 remain. Above 100 percent nothing remains,
    // and at 0 percent no speed is known, hence the maximum.
    EXPECT_EQ(chrono.Remaining(25, at(10)), seconds(30));
    EXPECT_EQ(chrono.ETA(25, at(10)), at(40));
    EXPECT_EQ(chrono.Remaining(120, at(10)), THRTimeStamp{});
    EXPECT_EQ(chrono.ETA(0, at(10)), THRTimeStamp::Max());
}

TEST(THRCountDown, FinishesAfterItsEnd)
{
    THRCountDown count_down;
    EXPECT_FALSE(count_down.Finished(at(0)));
    EXPECT_EQ(count_down.RemainingTicks(at(0)), THRTimeStamp::Max());

    count_down.StartSeconds(5, at(0));
    EXPECT_EQ(count_down.RemainingTicks(at(2)), seconds(3));
    EXPECT_FALSE(count_down.is_finished(true, at(5)));
    EXPECT_EQ(count_down.RemainingTicks(at(6)), THRTimeStamp{});
    // Once this call has reported the end, the count-down no longer counts as finished, as the
    // next line shows.
    EXPECT_TRUE(count_down.is_finished(true, at(6)));
    EXPECT_FALSE(count_down.Finished(at(7)));

    count_down.Start(QDateTime::currentDateTime().addSecs(3600), at(0));
    EXPECT_NEAR(count_down.RemainingTicks(at(0)).AsSeconds(), 3600, 60);
}

TEST(TETA, FollowsTheSpeedWithinTheWindow)
{
    TETA eta(30000, 40, at(0));
    EXPECT_FALSE(eta.Remaining(10, at(0)));
    EXPECT_FALSE(eta.Remaining(15, at(5))) << "less than a third of the window";
    // From 10 to 20 percent in 10 s is 1 percent a second, so the other 80 take 80 s.
    EXPECT_EQ(eta.Remaining(20, at(10)), seconds(80));
    EXPECT_FALSE(eta.have_estimation(at(10)));
    EXPECT_TRUE(eta.have_estimation(at(15)));
    // The oldest sample left is 15 percent at 5 s: 25 percent in 30 s, so the other 60 take 72 s.
    EXPECT_EQ(eta.Remaining(40, at(35)), seconds(72)) << "the sample at 0 has left the window";
    EXPECT_EQ(eta.Remaining(110, at(36)), THRTimeStamp{});
}

TEST(TETA, EstimatesEarlyOnceItsSamplesAreFull)
{
    TETA eta(30000, 4, at(0));
    for (int second = 0; second < 3; ++second)
        EXPECT_FALSE(eta.Remaining(second * 10, at(second)));
    // The fourth sample fills the buffer, and 30 percent in 3 s leaves 7 s. The next one pushes
    // out the first: from 10 to 40 percent in 3 s leaves 6 s.
    EXPECT_EQ(eta.Remaining(30, at(3)), seconds(7));
    EXPECT_EQ(eta.Remaining(40, at(4)), seconds(6));
}

TEST(TETA, NoticesThatNothingMoves)
{
    TETA eta(30000, 40, at(0));
    // Repeating the same percentage does not restart the stall clock. It runs from 0, and 20 s
    // must be exceeded, not just reached.
    for (int second : {0, 2, 4, 20})
        EXPECT_FALSE(eta.Remaining(50, at(second)));
    EXPECT_FALSE(eta.is_stalled(20000, at(20)));
    EXPECT_TRUE(eta.is_stalled(20000, at(21)));
    eta.Remaining(51, at(21));
    EXPECT_FALSE(eta.is_stalled(5000, at(26)));
}

TEST(TimespecHelper, KeepsTheInfiniteTimeout)
{
    const timespec time = Ttimespec_helper::FromMilliseconds(1500);
    EXPECT_EQ(time.tv_sec, 1);
    EXPECT_EQ(time.tv_nsec, 500'000'000);
    EXPECT_EQ(Ttimespec_helper::AsTimeout(time), 1500u);
    EXPECT_EQ(Ttimespec_helper::AsPtimespec(time), &time);

    // The infinite timeout survives the round trip, and as a pointer it becomes null, which calls
    // such as ppoll take as waiting without limit. A finite one yields the address of the timespec
    // itself, which must therefore outlive the call.
    const timespec infinite = Ttimespec_helper::FromMilliseconds(THRTimeout::Infinite);
    EXPECT_EQ(Ttimespec_helper::AsTimeout(infinite), THRTimeout::Infinite);
    EXPECT_EQ(Ttimespec_helper::AsPtimespec(infinite), nullptr);
}

} // namespace

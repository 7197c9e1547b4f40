/*
 * Puts short programs into a TRunQueue and checks order, limits, cancelling and repetition. Jobs
 * start as events are handled, so a test can queue several and rearrange them before it waits. The
 * fixture's queue has room for one running job, which makes the recorded order of ends the order
 * of starts; the first test uses its own queue with four places.
 */
#include "core/os/process/run_queue.h"
#include "tests/core/process/fixture.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum ERunJobState;

namespace {

TEST(RunQueue, TwoHundredJobsNeverExceedTheLimitAndEachEndsOnce)
{
    TRunQueue queue(u"download"_s, 4);
    QList<int> ends(200, 0);
    QSet<int> running;
    qsizetype most = 0;
    QList<std::shared_ptr<TRunjob>> jobs;
    // Job 3 can't start, so jobs 0, 1, 2 and 4 share the four places for a second and the highest
    // count is certain to reach 4.
    for (int number = 0; number < ends.size(); ++number) {
        // Some can't start, and the first stay until the queue is full.
        const auto run = new_runapp_from_args(
            {number % 10 == 3 ? u"/no/such/program"_s : u"sleep"_s, number < 5 ? u"1"_s : u"0"_s});
        QObject::connect(run.get(), &TRunApp::on_job_started, [&, number] {
            running.insert(number);
            most = std::max(most, running.size());
        });
        QObject::connect(run.get(), &TRunApp::on_job_stopped, [&, number] {
            ++ends[number];
            running.remove(number);
            // Each tenth end takes a waiting job along, and one that may be running.
            if (number % 10 == 0) {
                // Job 0 cancels 199 and 1, job 190 cancels 9, which ended long before and must not
                // end again. These numbers end in 9 or 1, so a cancelled job never cancels others
                // in turn.
                jobs[199 - number]->cancel(true);
                jobs[number + 1]->cancel(true);
            }
        });
        jobs.append(queue.queue_job(run));
    }
    EXPECT_TRUE(wait_for([&] { return !ends.contains(0); }));
    // The last end may be reported before the queue has updated its own count.
    EXPECT_TRUE(wait_for([&] { return queue.getcount(rjs_running) == 0; }));
    EXPECT_EQ(ends, QList<int>(200, 1));
    EXPECT_EQ(most, 4);
    EXPECT_TRUE(running.isEmpty());
}

class RunQueueTest : public testing::Test {
protected:
    std::shared_ptr<TRunjob> add(const QString &name, std::chrono::milliseconds delay = 0ms,
                                 bool autoschedule = true)
    {
        const auto run = new_runapp_from_args({u"true"_s});
        QObject::connect(run.get(), &TRunApp::on_job_stopped, [this, name] { ended_.append(name); });
        return queue_.queue_job(run, name, delay, autoschedule);
    }
    bool ends_are(const QStringList &names)
    {
        // Waits for enough ends, then compares order and number, so a surplus end fails too.
        return wait_for([&] { return ended_.size() >= names.size(); }) && ended_ == names;
    }

    QStringList ended_;
    // Declared after the list and so destroyed before it: ends reported during the destruction
    // still find the list.
    TRunQueue queue_{u"info"_s, 1};
};

TEST_F(RunQueueTest, JobsStartInOrderButNoneWaitsForOneWhoseTimeHasNotCome)
{
    // Both stand before the others in the queue, one with an hour to wait and one not scheduled at
    // all, and neither may hold up the rest.
    const auto late = add(u"late"_s, 1h);
    const auto idle = add(u"idle"_s, 0ms, false);
    add(u"first"_s);
    add(u"second"_s);
    add(u"back again"_s)->go_first();
    EXPECT_TRUE(ends_are({u"back again"_s, u"first"_s, u"second"_s}));
    // Starting by hand overrides the delay of an hour.
    EXPECT_TRUE(late->start());
    EXPECT_TRUE(ends_are({u"back again"_s, u"first"_s, u"second"_s, u"late"_s}));
    EXPECT_TRUE(idle->schedule());
    EXPECT_TRUE(ends_are({u"back again"_s, u"first"_s, u"second"_s, u"late"_s, u"idle"_s}));
}

TEST_F(RunQueueTest, AJobThatKeepsItsTurnHasNobodyBeforeItEvenWhileItWaits)
{
    const auto first = add(u"first"_s);
    add(u"other"_s);
    QObject::connect(first->runapp().get(), &TRunApp::on_job_stopped,
                     [this] { add(u"first again"_s, 300ms)->keep_turn(); });
    EXPECT_TRUE(ends_are({u"first"_s, u"first again"_s, u"other"_s}));
}

TEST_F(RunQueueTest, AWaitingJobIsCancelledAtOnceAndARunningOneOnlyByForce)
{
    using enum ERunQueueAction;
    QList<ERunQueueAction> actions;
    // Destroyed before the list of actions, which cuts the connection while the queue lives on.
    const QObject listener;
    QObject::connect(&queue_, &TRunQueue::on_queue_action, &listener,
                     [&](TRunjob *, ERunQueueAction action) { actions += action; });
    const auto waiting = add(u"waiting"_s, 1h);
    EXPECT_TRUE(waiting->schedule());
    EXPECT_TRUE(waiting->cancel(false));
    EXPECT_FALSE(waiting->schedule());
    // Checked without waiting, so the end must be reported within cancel() itself.
    EXPECT_EQ(ended_, QStringList({u"waiting"_s}));
    // Cancelling twice succeeds but reports no second end.
    EXPECT_TRUE(waiting->cancel(false));
    EXPECT_EQ(ended_.size(), 1);

    const auto running = queue_.queue_job(new_shell(u"sleep 1000"_s));
    ASSERT_TRUE(wait_for([&] { return running->runapp()->is_running(); }));
    EXPECT_FALSE(running->cancel(false));
    // Counts the running job alone, since the cancelled one is no longer in the queue's care.
    EXPECT_EQ(queue_.flush_jobs(true), 1);
    ASSERT_TRUE(wait_for([&] { return running->run_state() == rjs_terminated; }));
    EXPECT_TRUE(running->canceled());
    EXPECT_EQ(running->runapp()->term_reason(), ERunAppTerminationReason::termreason_killed);
    // A running job stopped by force is reported as ended, not as cancelled, although canceled()
    // is true for it.
    EXPECT_EQ(actions,
              (QList{rqa_job_added, rqa_job_cancelled, rqa_job_added, rqa_job_started, rqa_job_ended}));
}

TEST_F(RunQueueTest, AReceiverOfTheEndCanRepeatTheJob)
{
    const auto job = add(u"job"_s);
    QObject::connect(job->runapp().get(), &TRunApp::on_job_stopped, [&job](TRunApp *run) {
        // The count is 0 and 1 at the first two ends, which queue the job again, and 2 at the
        // third, which makes three ends.
        if (run->run_count() < 2) {
            EXPECT_TRUE(job->reschedule(10ms));
        }
    });
    EXPECT_TRUE(ends_are({u"job"_s, u"job"_s, u"job"_s}));
    EXPECT_EQ(job->run_state(), rjs_terminated);
}

TEST_F(RunQueueTest, ABlockedQueueStartsNothingUntilItIsFreed)
{
    queue_.set_blocked(true);
    add(u"job"_s);
    // The wait must run out, as an end within 200 ms would mean that the blocked queue started the
    // job.
    EXPECT_FALSE(wait_for([&] { return !ended_.isEmpty(); }, 200ms));
    queue_.set_blocked(false);
    EXPECT_TRUE(ends_are({u"job"_s}));
}

TEST_F(RunQueueTest, StartsKeepTheirDistanceAndKeptJobsCountOnce)
{
    queue_.set_start_rate(300ms);
    queue_.set_keep_finished(true);
    const auto first = add(u"first"_s);
    const auto second = add(u"second"_s);
    // Taken before any event is handled, thus before the first start, so the second start lies a
    // full distance later. The check allows 20 ms for imprecise timers.
    const QDateTime before = QDateTime::currentDateTime();
    ASSERT_TRUE(ends_are({u"first"_s, u"second"_s}));
    EXPECT_GE(before.msecsTo(second->start_dtime()), 280);
    EXPECT_GE(second->end_dtime(), second->start_dtime());

    EXPECT_TRUE(first->reschedule(0ms));
    // The old end time is cleared at once, not when the job starts again.
    EXPECT_FALSE(first->end_dtime().isValid());
    ASSERT_TRUE(ends_are({u"first"_s, u"second"_s, u"first"_s}));
    // Three ends, but the repeated job is kept once, so 2 remain. Queueing it again gave it a new
    // index behind that of the second job.
    EXPECT_EQ(queue_.getcount(rjs_terminated), 2);
    EXPECT_EQ(first->queue_index(), 3);
}

} // namespace

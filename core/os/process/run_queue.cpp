#include "core/os/process/run_queue.h"

#include <algorithm>

using enum ERunJobState;
using enum ERunQueueAction;

namespace {

int next_uid()
{
    static int last = 0;
    return ++last;
}

} // namespace

TRunjob::TRunjob(TRunQueue *queue, const std::shared_ptr<TRunApp> &run, const QString &tag)
    : queue_(queue), runapp_(run), tag_(tag), uid_(next_uid())
{
    connect(run.get(), &TRunApp::state_changed, this, &TRunjob::follow);
}

std::chrono::milliseconds TRunjob::delayed_start() const
{
    return std::chrono::ceil<std::chrono::milliseconds>(due_.remainingTimeAsDuration());
}

QDateTime TRunjob::start_dtime() const
{
    return timing_.start_time.isValid() ? timing_.start_time : timing_.schedule_time;
}

bool TRunjob::schedule()
{
    if (run_state_ > rjs_scheduled || !queue_)
        return false;
    run_state_ = rjs_scheduled;
    queue_->wake();
    return true;
}

bool TRunjob::reschedule(std::chrono::milliseconds delay)
{
    if (run_state_ != rjs_terminated || !queue_)
        return false;
    canceled_ = false;
    queue_->add_job(shared_from_this(), delay);
    return schedule();
}

void TRunjob::go_first()
{
    if (queue_ && queue_->jobs_.removeOne(shared_from_this()))
        queue_->jobs_.prepend(shared_from_this());
}

void TRunjob::keep_turn()
{
    keeps_turn_ = true;
    go_first();
}

bool TRunjob::start()
{
    return run_state_ == rjs_scheduled && runapp_->run();
}

bool TRunjob::cancel(bool terminate)
{
    if (run_state_ == rjs_terminated)
        return canceled_;
    if (run_state_ == rjs_idle || (run_state_ == rjs_running && !terminate))
        return false;
    canceled_ = true;
    return run_state_ == rjs_running ? runapp_->kill(1) : runapp_->cancel();
}

void TRunjob::follow(ERunAppState state)
{
    const auto self = shared_from_this();
    if (state == ERunAppState::runapp_initrun) {
        run_state_ = rjs_running;
        timing_.start_time = QDateTime::currentDateTime();
        if (queue_)
            emit queue_->on_queue_action(this, rqa_job_started);
    } else if (state == ERunAppState::runapp_terminated) {
        run_state_ = rjs_terminated;
        timing_.end_time = QDateTime::currentDateTime();
        if (queue_)
            queue_->remove_job(self, timing_.start_time.isValid() ? rqa_job_ended : rqa_job_cancelled);
    }
}

TRunQueue::TRunQueue(const QString &id, int running_max) : id_(id), running_max_(running_max)
{
    timer_.setSingleShot(true);
    connect(&timer_, &QTimer::timeout, this, &TRunQueue::start_next);
}

TRunQueue::~TRunQueue()
{
    flush_jobs(true);
}

std::shared_ptr<TRunjob> TRunQueue::queue_job(const std::shared_ptr<TRunApp> &run, const QString &tag,
                                              std::chrono::milliseconds delay, bool autoschedule)
{
    std::shared_ptr<TRunjob> job(new TRunjob(this, run, tag));
    add_job(job, delay);
    if (autoschedule)
        job->schedule();
    return job;
}

int TRunQueue::flush_jobs(bool terminate)
{
    const auto jobs = jobs_;
    return int(std::ranges::count_if(jobs, [terminate](const auto &job) { return job->cancel(terminate); }));
}

void TRunQueue::set_running_max(int maximum)
{
    running_max_ = maximum;
    wake();
}

void TRunQueue::set_blocked(bool blocked)
{
    blocked_ = blocked;
    wake();
}

int TRunQueue::getcount(ERunJobState state) const
{
    return int(std::ranges::count_if(jobs_, [state](const auto &job) { return job->run_state() == state; }));
}

void TRunQueue::add_job(const std::shared_ptr<TRunjob> &job, std::chrono::milliseconds delay)
{
    job->runapp_->reset();
    job->run_state_ = rjs_idle;
    job->due_ = QDeadlineTimer(delay);
    job->queue_index_ = ++queued_total_;
    job->timing_ = {.schedule_time = QDateTime::currentDateTime().addMSecs(delay.count())};
    jobs_.removeOne(job); // kept from its last turn
    jobs_.append(job);
    emit on_queue_action(job.get(), rqa_job_added);
}

void TRunQueue::remove_job(const std::shared_ptr<TRunjob> &job, ERunQueueAction action)
{
    if (!keep_finished_)
        jobs_.removeOne(job);
    emit on_queue_action(job.get(), action);
    wake();
}

void TRunQueue::wake()
{
    timer_.start(0);
}

// One job at a time: its receivers may change the queue.
void TRunQueue::start_next()
{
    if (blocked_)
        return; // whatever changes that wakes us
    const auto kept = std::ranges::count_if(
        jobs_, [](const auto &job) { return job->run_state() == rjs_scheduled && job->keeps_turn_; });
    const bool is_full = running_max_ > 0 && getcount(rjs_running) + kept >= running_max_;
    if (!next_start_.hasExpired())
        return timer_.start(int(next_start_.remainingTime()));
    auto wait = std::chrono::milliseconds::max();
    for (const auto &job : jobs_) {
        if (job->run_state() != rjs_scheduled || (is_full && !job->keeps_turn_))
            continue;
        const auto delay = job->delayed_start();
        if (delay == delay.zero()) {
            wake();
            next_start_ = QDeadlineTimer(start_rate_);
            const auto next = job;
            next->start();
            return;
        }
        wait = std::min(wait, delay);
    }
    if (wait != wait.max())
        timer_.start(wait);
}

#pragma once

#include "core/os/process/run_app.h"

#include <QDateTime>
#include <QDeadlineTimer>
#include <QPointer>

enum class ERunJobState { rjs_idle, rjs_scheduled, rjs_running, rjs_terminated };

// A job that has started has an end, even if it is cancelled.
enum class ERunQueueAction { rqa_job_added, rqa_job_started, rqa_job_ended, rqa_job_cancelled };

// One turn of a job. What has not happened has no valid time.
struct TRunJobTiming {
    QDateTime schedule_time = {};
    QDateTime start_time = {};
    QDateTime end_time = {};
};

class TRunQueue;

// A run that waits in a queue for its time and its turn. Its state always follows the run, and is up to date
// when the run's receivers hear of a start or an end.
class TRunjob : public QObject, public std::enable_shared_from_this<TRunjob> {
    Q_OBJECT

public:
    ERunJobState run_state() const { return run_state_; }
    bool canceled() const { return canceled_; }
    const QString &tag() const { return tag_; }
    const std::shared_ptr<TRunApp> &runapp() const { return runapp_; }
    std::chrono::milliseconds delayed_start() const; // how long it still has to wait for its time
    int uid() const { return uid_; }                 // among all jobs, from 1
    int queue_index() const { return queue_index_; } // the queue's total when it last came in
    const TRunJobTiming &last_timing() const { return timing_; }
    QDateTime start_dtime() const; // until it starts, the time that it is due
    QDateTime end_dtime() const { return timing_.end_time; }

    bool schedule();
    // Once more, after its end.
    bool reschedule(std::chrono::milliseconds delay);
    void go_first();  // of those that wait
    void keep_turn(); // of a job that has just ended: nobody else takes its place, even before it is due
    // Now, whatever its time and the queue's other jobs.
    bool start();
    // A waiting job ends at once; a running one only with `terminate`.
    bool cancel(bool terminate);

private:
    friend TRunQueue;
    TRunjob(TRunQueue *queue, const std::shared_ptr<TRunApp> &run, const QString &tag);
    void follow(ERunAppState state);

    QPointer<TRunQueue> queue_;
    std::shared_ptr<TRunApp> runapp_;
    QString tag_;
    ERunJobState run_state_ = ERunJobState::rjs_idle;
    bool canceled_ = false;
    bool keeps_turn_ = false;
    QDeadlineTimer due_;
    const int uid_;
    int queue_index_ = 0;
    TRunJobTiming timing_;
};

// Starts its jobs in the order they came, each when its time has come, and no more at once than running_max.
class TRunQueue : public QObject {
    Q_OBJECT

public:
    TRunQueue(const QString &id, int running_max);
    ~TRunQueue() override; // cancels every job

    std::shared_ptr<TRunjob> queue_job(const std::shared_ptr<TRunApp> &run, const QString &tag = {},
                                       std::chrono::milliseconds delay = {}, bool autoschedule = true);
    int flush_jobs(bool terminate); // how many were cancelled

    const QString &id() const { return id_; }
    int running_max() const { return running_max_; }
    void set_running_max(int maximum); // 0 is no limit
    bool blocked() const { return blocked_; }
    void set_blocked(bool blocked); // starts nothing for now
    // The least time between two starts.
    void set_start_rate(std::chrono::milliseconds pause) { start_rate_ = pause; }
    void set_keep_finished(bool keep) { keep_finished_ = keep; } // so that they still count
    int getcount(ERunJobState state) const;
    int queued_total() const { return queued_total_; } // how often a job came in

signals:
    void on_queue_action(TRunjob *job, ERunQueueAction action);

private:
    friend TRunjob;
    void add_job(const std::shared_ptr<TRunjob> &job, std::chrono::milliseconds delay);
    void remove_job(const std::shared_ptr<TRunjob> &job, ERunQueueAction action);
    void wake();
    void start_next();

    QString id_;
    int running_max_;
    bool blocked_ = false;
    bool keep_finished_ = false;
    int queued_total_ = 0;
    std::chrono::milliseconds start_rate_ = {};
    QDeadlineTimer next_start_;
    QList<std::shared_ptr<TRunjob>> jobs_;
    QTimer timer_;
};

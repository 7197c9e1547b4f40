#pragma once

#include "engine/diagnosis/retry.h"
#include "engine/item/item_context.h"
#include "engine/programs/engine_run.h"

#include <QDeadlineTimer>

// Runs yt-dlp or ffmpeg for a download, one job at a time: tries again where that may help, stops it, and
// tells why it ended.
class ItemRunner : public QObject {
    Q_OBJECT

public:
    explicit ItemRunner(ItemContext &context) : context_(context) {}

    // Gives the user time to think better of it, and a site a rest.
    static constexpr std::chrono::seconds start_delay{1};

    struct Order {
        TRunQueue *queue = nullptr;
        EngineRun::Job job = {};
        std::function<bool()> may_try_again = {};
        bool may_have_moved = false; // the list of the title is asked for a newer address
        std::function<void(EngineRunEnd end)> ended = {}; // unless it is `interrupted`
    };
    void start(Order order);
    // At once, or for whoever is quicker than the start of the program when the engines are found.
    void with_engines(const std::function<void()> &go_on);
    // For Job::launch.
    std::optional<PrivateRequest> make_request(Handover handover = Handover::allowed) const;
    // What the end of the last run means; a failure is logged.
    StepResult judge(EngineRunEnd end);

    // yt-dlp uses a login only where it knows a site's own way to log in. True once, if one that has refused
    // the last run wants it as HTTP itself has it, and there is one: the next run takes it along.
    bool try_basic();
    // What follows the last run, which has failed.
    Retry choose_retry(FailedRun run) const; // where `has_rival` is told
    void log_retry(int run_count) const;
    // Gives the job up for new information, with which the download goes on.
    void refresh_information();
    // The server that this download uses: others may have to wait there until it is left.
    void use_site(const QString &host) { place_ = context_.surroundings.sites.use(host); }
    void leave_site(bool was_served = false);
    bool has_rival(const QString &host) const { return context_.surroundings.sites.has_others(host, place_); }
    // When another download from that server has ended, and a little later.
    void await_rival(const QString &host, std::chrono::milliseconds delay,
                     const std::function<void()> &go_on);

    // Without a job, what waits through unless_stopped() is dropped, as if it had left its queue.
    void stop(std::chrono::milliseconds kill_timeout, const std::function<void(eydl_stop_result)> &done);
    void drop(); // kills, and tells nobody
    bool is_stopping() const { return run_ && is_stopping_; }

    // For what goes on between jobs.
    template <class Function>
    auto unless_stopped(Function function) const
    {
        return [ticket = std::weak_ptr(ticket_), function](const auto &...arguments) {
            if (!ticket.expired())
                function(arguments...);
        };
    }

    void count_restart() { ++retry_count_; }
    int restarts() const { return retry_count_; }
    void forget_restarts() { retry_count_ = wait_count_ = 0; }
    bool has_said(bool (*is_meant)(QStringView message)) const; // the last run
    const QList<TrawLogEntry> &raw_log() const { return run_ ? run_->raw_log() : raw_log_; }

signals:
    void started();
    void stopping(); // the job has been asked to end
    void progressed();
    void interrupted(const StepResult &result);

private:
    void refuse(ItemEvent event, const ItemError &error);
    void take_report();
    void take_end(EngineRunEnd end);
    bool try_again();
    void release_run();

    ItemContext &context_;
    Order order_;
    std::unique_ptr<EngineRun> run_;
    std::shared_ptr<bool> ticket_ = std::make_shared<bool>();
    SitesInUse::Place place_;
    QList<TrawLogEntry> raw_log_; // of the last run, and its command
    QStringList command_;
    int retry_count_ = 0;
    int wait_count_ = 0;       // for other downloads
    QDeadlineTimer list_rest_; // before a title's list is asked again
    float told_percent_ = 0;
    bool is_stopping_ = false;
};

#pragma once

#include "engine/diagnosis/retry.h"
#include "engine/item/item_context.h"
#include "engine/programs/engine_run.h"

// Runs yt-dlp or ffmpeg for a download, one job at a time: tries again where that may help, stops it, and
// tells why it ended.
class ItemRunner : public QObject {
    Q_OBJECT

public:
    explicit ItemRunner(ItemContext &context) : context_(context) {}

    // The pause before a first job or another try: the user may think better of it, and a site gets a rest.
    static constexpr std::chrono::seconds start_delay{1};

    struct Order {
        TRunQueue *queue = nullptr;
        EngineRun::Job job = {};
        std::function<FailedRun()> failed_run = {}; // what its owner knows of it; without, nothing follows
        std::function<void(EngineRunEnd end)> ended = {}; // unless it is `interrupted`
    };
    void start(Order order);
    // At once, or for whoever is quicker than the start of the program when the engines are found.
    void with_engines(const std::function<void()> &go_on);
    // For Job::launch.
    std::optional<PrivateRequest> make_request(Handover handover = Handover::allowed);
    // What the end of the last run means; a failure is logged.
    StepResult judge(EngineRunEnd end);

    // What follows the last run, which has failed at that server. It counts as tried.
    Retry take_failure(FailedRun run, const QString &host);
    using Again = std::function<void(std::chrono::seconds delay)>; // the next run
    void try_again(const Retry &retry, const QString &host, const Again &again);
    Awaited awaited() const { return awaited_; }
    void tell_outage(); // that the present run waits out by itself
    // At once, though nobody knows whether the site answers by now. False where it doesn't wait for that.
    bool go_on_now(const Outage::Trial &trial = {});
    using TakeList = std::function<void(const ListAnswer &answer)>;
    // What the list of the title has of it now, or the page that plays a film of radar's.
    void ask_list(const std::function<void(const QString &newest)> &go_on);
    // The server that this download uses: others may have to wait there until it is left.
    void use_site(const QString &host) { place_ = context_.surroundings.sites.use(host); }
    void leave_site(bool was_served = false);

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

    bool has_said(bool (*is_meant)(QStringView message)) const; // the last run
    const QList<TrawLogEntry> &raw_log() const { return run_ ? run_->raw_log() : raw_log_; }

signals:
    void started();
    void stopping(); // the job has been asked to end
    void progressed();
    void interrupted(const StepResult &result);
    void list_needed(const TakeList &take); // that the title stands in, or the film's page

private:
    void refuse(ItemEvent event, const ItemError &error);
    void take_report();
    void take_end(EngineRunEnd end);
    void finish(EngineRunEnd end);
    void await(Awaited awaited);
    void take_answer();
    void forget_wait();
    void await_site(Awaited awaited, const QString &host, const Again &again);
    void await_rival(const QString &host, std::chrono::milliseconds delay, const Again &again);
    void follow_list(const QString &newest, const Again &again);
    void ask_browser(const Again &again);

    ItemContext &context_;
    Order order_;
    std::unique_ptr<EngineRun> run_;
    std::shared_ptr<bool> ticket_ = std::make_shared<bool>();
    SitesInUse::Place place_;
    Awaited awaited_ = Awaited::nothing; // until a later run gets an answer
    std::function<void()> go_on_;        // once the site answers
    Outage *outage_ = nullptr;           // that it was in last
    Outage::Trial trial_;                // whether it is
    QList<TrawLogEntry> raw_log_;        // of the last run, and its command
    QStringList command_;
    float told_percent_ = 0;
    bool is_stopping_ = false;
    bool had_login_ = false; // the last run
};

#pragma once

#include "engine/item/item_context.h"
#include "engine/item/placement.h"

#include <atomic>

// Brings the finished file of a download to its place, and writes down that it has. The target folder may lie
// behind a network or on a disk that sleeps, so it works there on other threads.
class Delivery : public QObject {
    Q_OBJECT

public:
    explicit Delivery(ItemContext &context) : context_(context) {}
    ~Delivery() override { cancel(); }

    struct Place {
        QString path = {}; // empty for the final path
        std::optional<StandingFile> replaced = {};
    };
    void aim_at(const Place &place) { place_ = place; } // for the next start
    void start();
    void cancel(); // it ends with ECANCELED, unless it has arrived

    // Nothing unless the file is being copied, as to another disk; moving it takes no time.
    std::optional<int> copied_percent() const { return copied_percent_; }

    // For a file that has arrived, one after the other.
    void look_again(const std::function<void()> &done); // the record then tells whether it is there
    // `error` is one of the system, or 0: then the record has the new name, too.
    void rename(const QString &name, const std::function<void(int error)> &done);

    // What to ask the user; nothing after a try at a place of their own, as they are still being asked.
    std::optional<TargetProblem> problem() const;

signals:
    void progressed(int percent); // of a copy
    void ended(const StepResult &result, int error);

private:
    struct Result {
        int error = 0;
        QString free_path = {}; // beside a place that was taken
        std::optional<StandingFile> standing = {};
        DeliveredFile arrived = {};
    };
    void move(const Placement &placement);
    void take_end(const QString &target, const Result &result);
    void look(const std::function<void()> &done);
    void take_look(const DeliveredFile &known, const DeliveredFile &found);
    void move_to_name(const QString &name, const std::function<void(int error)> &done);
    void in_turn(const std::function<void()> &work);
    void go_on();
    void end_turn();

    ItemContext &context_;
    Place place_;
    std::shared_ptr<std::atomic_bool> goes_on_;
    std::optional<int> copied_percent_;
    bool is_users_try_ = false;
    // The file, until it gets the name that was typed in the meantime.
    std::optional<DeliveredFile> arrived_;
    Result last_;
    QList<std::function<void()>> waiting_;
    bool is_at_work_ = false;
};

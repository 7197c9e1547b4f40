#pragma once

#include "engine/item/item_context.h"

#include <atomic>

// Brings the finished file of a download to its place, and writes down that it has.
class Delivery : public QObject {
    Q_OBJECT

public:
    explicit Delivery(ItemContext &context) : context_(context) {}
    ~Delivery() override { cancel(); }

    struct Place {
        QString path = {}; // the final path, where it is empty
        bool overwrite = false;
    };
    void aim_at(const Place &place) { place_ = place; } // for the next start
    void start();
    void cancel(); // it ends with ECANCELED, unless it has arrived

    // While the file is copied, as to another disk; else it takes no time.
    std::optional<int> copied_percent() const { return copied_percent_; }

    // What to ask the user; nothing after a try at a place of their own, as they are still being asked.
    std::optional<TargetProblem> problem() const;

signals:
    void progressed(int percent); // of a copy
    void ended(const StepResult &result, int error);

private:
    void take_end(const QString &target, int error);

    ItemContext &context_;
    Place place_;
    std::shared_ptr<std::atomic_bool> goes_on_;
    std::optional<int> copied_percent_;
    bool is_users_try_ = false;
    int error_ = 0; // of the last try
};

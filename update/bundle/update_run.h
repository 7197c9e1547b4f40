#pragma once

#include "update/bundle/update_types.h"

#include <QObject>

#include <functional>

struct UpdateProgress {
    qint64 file_index = -1; // of the component at work
    qint64 recv_data_current = 0;
    qint64 data_size_current = 0;
    qint64 recv_data_total = 0;
    qint64 data_size_total = 0;

    double current_percent() const { return percent(recv_data_current, data_size_current); }
    double total_percent() const { return percent(recv_data_total, data_size_total); }

private:
    static double percent(qint64 part, qint64 whole)
    {
        return whole <= 0 ? 0 : qMin(100.0, 100.0 * double(part) / double(whole));
    }
};

// One way to bring an update's components onto the machine.
class UpdateRun : public QObject {
public:
    // Hears each phase after obs_preupdating, and at last success, failure or shutdown.
    using Report = std::function<void(EOnlineBundleStatus)>;

    virtual void start() = 0;
    virtual void cancel() = 0; // it fails as soon as it can, unless it is done by then

    const UpdateProgress &progress() const { return progress_; }

protected:
    UpdateProgress progress_;
};

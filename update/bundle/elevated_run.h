/*
 * Declares the run that leaves the work to the installer, going from start through the take_
 * callbacks to a repeated poll.
 */
#pragma once

#include "core/log/log.h"
#include "update/bundle/update_run.h"
#include "update/installer/installer_client.h"

#include <QDeadlineTimer>

// Hands all components to the installer, which works as administrator, and follows its progress.
class ElevatedRun : public UpdateRun {
public:
    ElevatedRun(const QList<TInstallItem> &components, TInstallerClient &installer, const ObjectLog &log,
                const Report &report);

    void start() override;
    void cancel() override;

private:
    void take_start(bool connected);
    void take_version(bool fits);
    void take_operation(EOperation_result result, const QString &id);
    void poll();
    void take_state(TRemoteOperation *operation);
    void fail(const TLogEvent &reason);

    const QList<TInstallItem> components_;
    // Not owned, so it has to outlive the run.
    TInstallerClient &installer_;
    const ObjectLog log_;
    const Report report_;
    // Set by take_operation before the first poll, which needs it.
    QString operation_id_;
    QDeadlineTimer patience_;
    // Never cleared again, so an object serves for one run.
    bool is_cancelled_ = false;
};

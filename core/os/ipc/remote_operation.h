#pragma once

#include "core/os/ipc/remote_op_record.h"

#include <QObject>

#include <atomic>
#include <chrono>
#include <functional>

class QIODevice;

// A long operation as one of two programs sees it. The one that performs it changes its record; the one that
// watches has a mirror, which is filled with what the first has saved.
class TRemoteOperation : public QObject {
    Q_OBJECT

public:
    TRemoteOperation() = default; // a mirror
    TRemoteOperation(bool pausable, bool cancelable);

    const TRemoteOpRecord &record() const { return record_; }
    // Does nothing to a mirror, and is false then.
    bool change(const std::function<void(TRemoteOpRecord &)> &how);

    // These two change a mirror too.
    void set_progress(qint64 progress, qint64 min, qint64 max);
    void add_report(const QString &line);

    // Neither of these two goes to the other program. The blob is the performer's, so a mirror takes none.
    const QByteArray &blob() const { return blob_; }
    void set_blob(const QByteArray &blob) { blob_ = is_mirror_ ? QByteArray() : blob; }
    qint64 observer_tag() const { return observer_tag_; }
    void set_observer_tag(qint64 tag) { observer_tag_ = tag; }

    // Whether the user has cancelled, for a worker on another thread.
    const std::atomic<bool> *cancel_ptr() const { return &cancelled_; }

    void SaveToStream(QIODevice &stream) const;
    bool LoadFromStream(QIODevice &stream); // what is damaged changes nothing

    // The user's wishes; false where one doesn't apply.
    bool pause();
    bool resume();
    bool user_cancel();
    void error_cancel(); // the performer's own

    // Passes those wishes on to the program that performs: "cancel", "pause" or "resume".
    using ActionClient = std::function<void(const QString &uid, const QString &action)>;
    void SetActionClient(const ActionClient &client) { action_client_ = client; }

    // Fetches the present state and loads it into the mirror, now or later.
    using Refresher = std::function<void(TRemoteOperation &mirror)>;
    void RegisterRefresher(const Refresher &refresher) { refresher_ = refresher; }

    // Each calls `done` once, perhaps at once, and refreshes a mirror four times a second until then.
    void wait_completed(std::chrono::milliseconds timeout, const std::function<void(bool completed)> &done);
    void wait_paused(std::chrono::milliseconds timeout, const std::function<void(bool still_paused)> &done);

signals:
    void changed();
    void cancel_requested(); // the performer has to stop

private:
    void tell_change();
    bool pass_on(bool applies, const QString &action);
    void wait_until(const std::function<bool()> &condition, std::chrono::milliseconds timeout,
                    const std::function<void(bool holds)> &done);

    bool is_mirror_ = true;
    TRemoteOpRecord record_;
    QByteArray blob_;
    qint64 observer_tag_ = 0;
    std::atomic<bool> cancelled_ = false;
    ActionClient action_client_;
    Refresher refresher_;
};

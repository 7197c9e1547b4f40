/*
 * Takes an installation through the separate installer as a chain of callbacks: connect, compare
 * versions, hand over the components, then ask for the operation's state until it is completed. A
 * step either sets off the next one or ends in fail, and the owner learns of phases only through
 * report_. A cancel is mostly a flag that later steps look at, so the run ends through the same
 * chain.
 */
#include "update/bundle/elevated_run.h"

#include "core/tasks/while_alive.h"
#include "core/types/enum_names.h"
#include "update/bundle/update_offer.h"

#include <QFutureWatcher>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum EOnlineBundleStatus;

namespace {

constexpr auto poll_interval = 200ms;
// Counted anew from each state that arrives, so a long installation is fine while it answers. At
// one poll in 200 ms, at most some 25 empty answers in a row fit in.
constexpr auto longest_silence = 5s;

} // namespace

ElevatedRun::ElevatedRun(const QList<TInstallItem> &components, TInstallerClient &installer,
                         const ObjectLog &log, const Report &report)
    : components_(components), installer_(installer), log_(log), report_(report)
{
    progress_.data_size_current = progress_.data_size_total = download_size(components);
}

void ElevatedRun::start()
{
    // The empty reason is never logged, because fail writes the cancel warning instead once
    // is_cancelled_ is set.
    if (is_cancelled_)
        return fail({});
    installer_.set_installer_connected(true,
                                       while_alive(this, std::bind_front(&ElevatedRun::take_start, this)));
}

void ElevatedRun::cancel()
{
    is_cancelled_ = true;
    installer_.withdraw_start();
}

void ElevatedRun::take_start(bool connected)
{
    if (connected)
        return installer_.check_version(while_alive(this, std::bind_front(&ElevatedRun::take_version, this)));
    TLogEvent event(LK_ERROR, u"Elevated installer core failed to start"_s);
    event.AddLogText(u"%s"_s, installer_.start_problem());
    const TBinary *binary = installer_.have_installer_binary();
    if (!binary)
        return fail(event);
    event.AddLogText(u"Elevator binary: %s"_s, binary->fq_path());
    event.AddLogText(u"Elevator version: %s"_s, binary->version());
    // The failure is reported only when the hash is there, so that the log entry is whole. The
    // lambda holds its own copy of the event, and the watcher belongs to this run and goes with
    // it.
    auto *hash = new QFutureWatcher<QString>(this);
    connect(hash, &QFutureWatcherBase::finished, this, [this, hash, event]() mutable {
        fail(event.AddLogText(u"Elevator hash: %s"_s, hash->result()));
    });
    hash->setFuture(binary->SHA1hash());
}

void ElevatedRun::take_version(bool fits)
{
    // A cancel shares this branch, as fail swaps the reason. It is the last point where a cancel
    // keeps the components from being handed over.
    if (!fits || is_cancelled_)
        return fail(TLogEvent(LK_ERROR, u"Elevated installer core version mismatch"_s));
    installer_.install(components_, while_alive(this, std::bind_front(&ElevatedRun::take_operation, this)));
}

void ElevatedRun::take_operation(EOperation_result result, const QString &id)
{
    // Success is polled like pending, since the end is read from the operation's record alone.
    if (result != EOperation_result::opres_pending && result != EOperation_result::opres_success)
        return fail(TLogEvent(LK_ERROR, u"Elevated installer failed. Details follow"_s)
                        .AddLogText(QString(enum_value_to_name(result))));
    operation_id_ = id;
    patience_.setRemainingTime(longest_silence);
    report_(obs_downloading);
    poll();
}

void ElevatedRun::poll()
{
    // A single shot: the next poll is armed only by take_state, so two questions never overlap.
    QTimer::singleShot(poll_interval, this, [this] {
        installer_.get_remote_op(operation_id_,
                                 while_alive(this, [this](const auto &mirror) { take_state(mirror.get()); }));
    });
}

void ElevatedRun::take_state(TRemoteOperation *operation)
{
    if (!operation && patience_.hasExpired())
        return fail(TLogEvent(LK_ERROR, u"Elevated installer is no longer responsive"_s));
    if (!operation)
        return poll();
    patience_.setRemainingTime(longest_silence);

    const TRemoteOpRecord &state = operation->record();
    progress_.recv_data_current = progress_.recv_data_total =
        state.get_progress_normalized(progress_.data_size_total);
    if (!state.completed) {
        // Asked again at each poll until the record shows the cancel. Polling goes on even then,
        // because only a completed operation ends the run.
        if (is_cancelled_ && !state.is_cancelled())
            operation->user_cancel();
        return poll();
    }
    log_.AddLog(LK_INFO, u"Elevated installer report: %s"_s, state.report());
    if (state.error != 0)
        return fail(TLogEvent(LK_ERROR, u"%s"_s, state.description()));
    report_(obs_updating_success);
}

void ElevatedRun::fail(const TLogEvent &reason)
{
    log_.AddLog(is_cancelled_ ? TLogEvent(LK_WARNING, u"Update cancelled by user."_s) : reason);
    report_(obs_updating_failed);
}

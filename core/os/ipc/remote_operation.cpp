/*
 * Wraps the record of an operation in an object that signals its changes, both for the performer
 * and for a mirror in a watching program. The state travels by SaveToStream and LoadFromStream,
 * while the user's wishes go the other way through the action client. Changes to the record end in
 * tell_change, which the waits listen to. Those waits block nothing and need a running event loop.
 */
#include "core/os/ipc/remote_operation.h"

#include "core/streams/record_store.h"

#include <QDeadlineTimer>
#include <QTimer>
#include <QUuid>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Saving and loading have to use the same options, in both programs.
constexpr ERTTISaveOptions stored_form{ERTTISaveOption::rso_utf8_strings, ERTTISaveOption::rso_add_hash};
constexpr auto refresh_interval = 250ms;

} // namespace

TRemoteOperation::TRemoteOperation(bool pausable, bool cancelable) : is_mirror_(false)
{
    record_.uid = QUuid::createUuid().toString().toUpper();
    record_.pausable = pausable;
    record_.cancelable = cancelable;
}

bool TRemoteOperation::change(const std::function<void(TRemoteOpRecord &)> &how)
{
    if (is_mirror_)
        return false;
    how(record_);
    tell_change();
    return true;
}

void TRemoteOperation::set_progress(qint64 progress, qint64 min, qint64 max)
{
    record_.cur_value = progress;
    record_.min_value = min;
    record_.max_value = max;
    tell_change();
}

void TRemoteOperation::add_report(const QString &line)
{
    record_.reports += line;
    tell_change();
}

void TRemoteOperation::SaveToStream(QIODevice &stream) const
{
    save_record_to_stream(record_, stream, stored_form);
}

bool TRemoteOperation::LoadFromStream(QIODevice &stream)
{
    try {
        // The assignment happens only after the whole record was read, so an exception leaves the
        // old state in place.
        record_ = load_record_from_stream<TRemoteOpRecord>(stream, stored_form);
    } catch (const EReadError &) {
        return false;
    }
    tell_change();
    return true;
}

bool TRemoteOperation::pause()
{
    return pass_on(record_.pause(), u"pause"_s);
}

bool TRemoteOperation::resume()
{
    return pass_on(record_.resume(), u"resume"_s);
}

bool TRemoteOperation::user_cancel()
{
    if (!pass_on(record_.user_cancel(), u"cancel"_s))
        return false;
    emit cancel_requested();
    return true;
}

// Leaves user_cancelled alone, so the flag behind cancel_ptr doesn't change; the performer learns
// of this through the signal.
void TRemoteOperation::error_cancel()
{
    if (!record_.is_running())
        return;
    record_.paused = false;
    tell_change();
    emit cancel_requested();
}

void TRemoteOperation::tell_change()
{
    // Set before the signal, so that whoever reacts to it finds the flag up to date.
    cancelled_ = record_.is_cancelled();
    emit changed();
}

bool TRemoteOperation::pass_on(bool applies, const QString &action)
{
    if (!applies)
        return false;
    // The local record has changed already, so a mirror shows the wish at once, until the next
    // load replaces it with the performer's state.
    if (action_client_)
        action_client_(record_.uid, action);
    tell_change();
    return true;
}

void TRemoteOperation::wait_completed(std::chrono::milliseconds timeout,
                                      const std::function<void(bool completed)> &done)
{
    wait_until([this] { return record_.completed; }, timeout, done);
}

void TRemoteOperation::wait_paused(std::chrono::milliseconds timeout,
                                   const std::function<void(bool still_paused)> &done)
{
    // Waits for the pause to end, hence the negation: running out of time reports true, still
    // paused.
    wait_until([this] { return !record_.paused; }, timeout, [done](bool goes_on) { done(!goes_on); });
}

void TRemoteOperation::wait_until(const std::function<bool()> &condition, std::chrono::milliseconds timeout,
                                  const std::function<void(bool holds)> &done)
{
    if (condition())
        return done(true);
    auto *tick = new QTimer(this);
    // Gives true while the wait goes on. It runs at each change and at each tick, whichever comes
    // first.
    const auto look = [this, tick, condition, done, deadline = QDeadlineTimer(timeout)] {
        if (!condition() && !deadline.hasExpired())
            return true;
        // Cut off before done is called, for a change made in there would otherwise end the wait a
        // second time. The timer may be the one calling right now, so its deletion is put off.
        disconnect(tick);
        tick->stop();
        tick->deleteLater();
        done(condition());
        return false;
    };
    connect(this, &TRemoteOperation::changed, tick, look);
    connect(tick, &QTimer::timeout, this, [this, look] {
        if (look() && refresher_)
            refresher_(*this);
    });
    // A timeout of 100 ms ticks after 100 ms and not after 250, so short waits end in time.
    tick->start(std::min(timeout, refresh_interval));
    // Comes last because a refresher may load at once and so end the wait in this very call, which
    // has to find the timer and the connections in place.
    if (refresher_)
        refresher_(*this);
}

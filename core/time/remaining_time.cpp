/*
 * Estimates the time a task still needs from its speed over a sliding window of samples. Each call
 * of Remaining, directly or through ETA, adds a sample and so changes later answers. The time of
 * the last change is kept apart from the samples, and is_stalled relies on it.
 */
#include "core/time/remaining_time.h"

#include <algorithm>

TETA::TETA(quint32 window_ms, int max_samples, THRTimeStamp now)
    : window_(THRTimeStamp::InitMilliseconds(window_ms)),
      max_samples_(std::size_t(qBound(4, max_samples, 4096))),
      last_change_{0, now}
{
}

std::optional<THRTimeStamp> TETA::Remaining(double percent, THRTimeStamp now)
{
    // qFuzzyCompare does not work against 0, hence the 1 added on both sides.
    if (samples_.empty() || !qFuzzyCompare(1 + percent, 1 + last_change_.percent))
        last_change_ = {percent, now};

    // The last sample stays whatever its age, so there is something to measure from after a long
    // pause.
    while (samples_.size() > 1 && now - samples_.front().time > window_)
        samples_.pop_front();
    if (samples_.size() == max_samples_)
        samples_.pop_front();
    samples_.push_back({percent, now});

    const Sample &oldest = samples_.front();
    const THRTimeStamp measured = now - oldest.time;
    // With a window of 30 s an estimate needs 10 s of samples, unless their number has reached the
    // limit.
    if (samples_.size() < max_samples_ && measured < window_ / 3)
        return {};
    const double percent_per_second = (percent - oldest.percent) / measured.AsSeconds();
    // Progress that stands still or falls back gives no estimate.
    if (!(percent > 0 && percent_per_second > 0))
        return {};
    return THRTimeStamp::InitSeconds(qMax(0.0, 100 - percent) / percent_per_second);
}

std::optional<QDateTime> TETA::ETA(double percent, THRTimeStamp now)
{
    const std::optional<THRTimeStamp> remaining = Remaining(percent, now);
    if (!remaining)
        return {};
    return QDateTime::currentDateTime().addMSecs(remaining->AsMilliseconds());
}

bool TETA::have_estimation(THRTimeStamp now) const
{
    return std::ranges::any_of(samples_, [&](const Sample &sample) {
        const THRTimeStamp age = now - sample.time;
        // Stricter than Remaining: with a window of 30 s, some sample must be 15 to 30 s old.
        return age >= window_ / 2 && age <= window_;
    });
}

THRTimeStamp TETA::last_sample_timestamp(THRTimeStamp now) const
{
    // A duration, not a moment: the time since the percentage last changed.
    return now - last_change_.time;
}

bool TETA::is_stalled(quint32 since_ms, THRTimeStamp now) const
{
    return last_sample_timestamp(now).AsTimeoutMs() > since_ms;
}

#include "engine/model/speed_meter.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

using Seconds = std::chrono::duration<double>;

constexpr Seconds least_patience = 3s;
constexpr Seconds most_patience = 30s;
constexpr Seconds measured_time = 15s; // a live stream comes in pieces, some seconds apart

} // namespace

std::optional<double> SpeedMeter::speed(const TYdlProgressParser &report,
                                        std::chrono::steady_clock::time_point now)
{
    const qint64 bytes = report.downloaded_bytes;
    // Another stream has begun, or the first report tells what an earlier run has left.
    if (!samples_.isEmpty() && (bytes < samples_.last().bytes || samples_.last().bytes == 0))
        samples_.clear();
    if (samples_.isEmpty() || bytes > samples_.last().bytes)
        samples_ += {now, bytes};
    while (samples_.size() > 2 && samples_.last().time - samples_[1].time >= measured_time)
        samples_.removeFirst();

    Seconds longest_gap = 0s;
    for (qsizetype i = 1; i < samples_.size(); ++i)
        longest_gap = std::max<Seconds>(longest_gap, samples_[i].time - samples_[i - 1].time);
    if (now - samples_.last().time > std::clamp(2 * longest_gap, least_patience, most_patience))
        return std::nullopt;

    const Seconds span = samples_.last().time - samples_.first().time;
    if (span > 0s)
        return double(bytes - samples_.first().bytes) / span.count();
    return report.have_speed && report.speed > 0 ? std::optional<double>(report.speed) : std::nullopt;
}

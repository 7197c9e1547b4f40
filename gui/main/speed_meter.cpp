#include "gui/main/speed_meter.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

constexpr auto stall_time = 3s;
constexpr auto measured_time = 15s; // a live stream comes in pieces, some seconds apart

} // namespace

double SpeedMeter::speed(const TYdlProgressParser &report, std::chrono::steady_clock::time_point now)
{
    const qint64 bytes = report.downloaded_bytes;
    // Another stream has begun, or the first report tells what an earlier run has left.
    if (!samples_.isEmpty() && (bytes < samples_.last().bytes || samples_.last().bytes == 0))
        samples_.clear();
    samples_ += {now, bytes};
    samples_.removeIf([&](const Sample &sample) { return now - sample.time > measured_time; });

    if (report.have_speed) {
        const Sample &last_growth = *std::ranges::find(samples_, bytes, &Sample::bytes);
        return now - last_growth.time > stall_time ? 0 : report.speed;
    }
    const std::chrono::duration<double> span = now - samples_.first().time;
    return span > 0s ? double(bytes - samples_.first().bytes) / span.count() : 0;
}

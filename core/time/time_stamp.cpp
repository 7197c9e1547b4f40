/*
 * Reads the monotonic clock, turns seconds, text and calendar spans into nanosecond counts, and
 * prints them back. Fractional numbers pass through InitSeconds, which keeps them within 64 bits.
 */
#include "core/time/time_stamp.h"

#include <chrono>
#include <cmath>

THRTimeStamp THRTimeStamp::Now()
{
    using namespace std::chrono;
    return {duration_cast<nanoseconds>(steady_clock::now().time_since_epoch()).count()};
}

THRTimeStamp THRTimeStamp::InitSeconds(double seconds)
{
    const double ticks = seconds * double(TicksPerSecond);
    // Converting a double outside the range of qint64 is undefined, so both ends are caught first.
    // The largest qint64 has no exact double; 2^63 is the first one too large, hence >=.
    if (ticks >= 0x1p63)
        return Max();
    if (ticks <= -0x1p63)
        return {std::numeric_limits<qint64>::min()};
    // NaN fails both comparisons above and ends here as 0.
    return {std::isnan(ticks) ? 0 : std::llrint(ticks)};
}

std::optional<THRTimeStamp> THRTimeStamp::Create(QStringView text)
{
    double seconds = 0;
    // Fields are taken from the right: "1:04:05" gives 5 * 1 + 4 * 60 + 1 * 3600 = 3845 seconds.
    // Without a colon lastIndexOf gives -1, so the slice starts at 0 and truncating to 0 ends the
    // loop.
    for (int unit : {1, 60, 3600, 86400}) {
        if (text.isEmpty())
            break;
        const qsizetype colon = text.lastIndexOf(u':');
        bool is_number = false;
        seconds += text.sliced(colon + 1).trimmed().toDouble(&is_number) * unit;
        if (!is_number || !std::isfinite(seconds))
            return {};
        text.truncate(qMax(colon, 0));
    }
    return InitSeconds(seconds);
}

THRTimeStamp THRTimeStamp::FromDateTimeSpan(const QDateTime &a, const QDateTime &b)
{
    return InitMilliseconds(double(std::abs(a.msecsTo(b))));
}

double THRTimeStamp::GetChronoResult(int digits) const
{
    const double scale = std::pow(10, digits);
    return std::round(AsSeconds() * scale) / scale;
}

QString THRTimeStamp::ToString() const
{
    // The sign is printed apart from the parts, since -0.5 s has only zero parts and must still
    // give "-0:00".
    const char *sign = Ticks < 0 ? "-" : "";
    const qint64 hours = std::abs(AsWholeSeconds() / 3600);
    const int minutes = std::abs(MinutesPart());
    const int seconds = std::abs(SecondsPart());
    if (hours == 0)
        return QString::asprintf("%s%d:%02d", sign, minutes, seconds);
    return QString::asprintf("%s%lld:%02d:%02d", sign, hours, minutes, seconds);
}

QString THRTimeStamp::ToStringMs() const
{
    return ToString() + QString::asprintf(".%03d", std::abs(MillisecondsPart()));
}

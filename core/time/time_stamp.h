#pragma once

#include <QDateTime>
#include <QString>

#include <compare>
#include <limits>
#include <optional>

// An instant of the monotonic clock, or the time between two of them, in nanoseconds.
//
// Whatever asks for the time takes it as its last argument, so that one reading can serve several questions.
struct THRTimeStamp {
    static constexpr qint64 TicksPerSecond = 1'000'000'000;

    qint64 Ticks = 0;

    static THRTimeStamp Now();
    static constexpr THRTimeStamp Max() { return {std::numeric_limits<qint64>::max()}; }

    static THRTimeStamp InitMilliseconds(double milliseconds) { return InitSeconds(milliseconds / 1000); }
    static THRTimeStamp InitSeconds(double seconds); // the nearest that a time stamp can hold
    static THRTimeStamp InitMinutes(double minutes) { return InitSeconds(minutes * 60); }
    static THRTimeStamp InitHours(double hours) { return InitSeconds(hours * 3600); }
    static THRTimeStamp InitDays(double days) { return InitSeconds(days * 86400); }

    static constexpr THRTimeStamp Create(int days, int hours, int minutes, int seconds, int milliseconds = 0)
    {
        const qint64 whole_seconds = ((qint64(days) * 24 + hours) * 60 + minutes) * 60 + seconds;
        return THRTimeStamp{TicksPerSecond} * whole_seconds +
               THRTimeStamp{TicksPerSecond / 1000} * milliseconds;
    }
    // Reads "days:hours:minutes:seconds.fraction"; fields may be missing on the left.
    static std::optional<THRTimeStamp> Create(QStringView text);
    static THRTimeStamp FromDateTimeSpan(const QDateTime &a, const QDateTime &b);

    constexpr auto operator<=>(const THRTimeStamp &) const = default;

    // Time stamps are read from files too, so a sum too large wraps around instead of being undefined.
    constexpr THRTimeStamp operator+(THRTimeStamp other) const { return wrap(bits() + other.bits()); }
    constexpr THRTimeStamp operator-(THRTimeStamp other) const { return wrap(bits() - other.bits()); }
    constexpr THRTimeStamp operator-() const { return wrap(-bits()); }
    constexpr THRTimeStamp operator*(qint64 factor) const { return wrap(bits() * quint64(factor)); }
    constexpr THRTimeStamp operator/(int divisor) const { return {Ticks / divisor}; }

    THRTimeStamp Elapsed() const { return Now() - *this; }

    constexpr qint64 AsMilliseconds() const { return Ticks / (TicksPerSecond / 1000); }
    constexpr qint64 AsWholeSeconds() const { return Ticks / TicksPerSecond; }
    constexpr quint32 AsTimeoutMs() const // never the infinite timeout
    {
        return quint32(qBound<qint64>(0, AsMilliseconds(), 0xFFFFFFFE));
    }

    constexpr double AsMicroseconds() const { return double(Ticks) / 1e3; }
    constexpr double AsMillisecondsDouble() const { return double(Ticks) / 1e6; }
    constexpr double AsSeconds() const { return double(Ticks) / 1e9; }
    constexpr double AsMinutes() const { return AsSeconds() / 60; }
    constexpr double AsHours() const { return AsSeconds() / 3600; }
    constexpr double AsDays() const { return AsSeconds() / 86400; }
    double GetChronoResult(int digits) const; // seconds, rounded to so many decimals

    constexpr int MinutesPart() const { return int(AsWholeSeconds() / 60 % 60); }
    constexpr int SecondsPart() const { return int(AsWholeSeconds() % 60); }
    constexpr int MillisecondsPart() const { return int(AsMilliseconds() % 1000); }

    QString ToString() const;   // "4:05", "1:04:05"
    QString ToStringMs() const; // "4:05.250"

private:
    constexpr quint64 bits() const { return quint64(Ticks); }
    static constexpr THRTimeStamp wrap(quint64 bits) { return {qint64(bits)}; }
};

#pragma once

#include <QDateTime>

#include <algorithm>
#include <cmath>

// Stored files hold times as days since 30 December 1899, by the clock on the wall. 0 is no time.

inline constexpr double milliseconds_per_day = 86'400'000;

inline double to_day_number(const QDateTime &when)
{
    if (!when.isValid())
        return 0;
    const QDateTime local = when.toLocalTime();
    return double(QDate(1899, 12, 30).daysTo(local.date())) +
           local.time().msecsSinceStartOfDay() / milliseconds_per_day;
}

inline QDateTime from_day_number(double days)
{
    if (!(days > 0 && days < 3e6)) // the year 10,000
        return {};
    const double whole = std::floor(days);
    const double ms = std::min(std::round((days - whole) * milliseconds_per_day), milliseconds_per_day - 1);
    return {QDate(1899, 12, 30).addDays(qint64(whole)), QTime::fromMSecsSinceStartOfDay(int(ms))};
}

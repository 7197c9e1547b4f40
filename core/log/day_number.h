/*
 * Converts between UTC times and local day numbers, where noon on 31 December 1899 is 1.5.
 */
#pragma once

#include <QDateTime>

#include <cmath>

// Stored logs hold local times as days since 30 December 1899.

inline constexpr double milliseconds_per_day = 86'400'000;
inline const QDateTime first_day(QDate(1899, 12, 30), QTime(0, 0), Qt::UTC);

inline double to_day_number(const QDateTime &when)
{
    const QDateTime local = when.toLocalTime();
    // Local date and time are labelled UTC, so that clock changes don't shift the difference.
    return double(first_day.msecsTo({local.date(), local.time(), Qt::UTC})) / milliseconds_per_day;
}

inline QDateTime from_day_number(double days)
{
    // Negated so that NaN, which fails every comparison, is caught too.
    if (!(std::abs(days) < 1'000'000)) // not from us
        days = 0;
    const QDateTime local = first_day.addMSecs(std::llround(days * milliseconds_per_day));
    return QDateTime(local.date(), local.time()).toUTC();
}

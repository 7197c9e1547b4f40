#pragma once

#include <QString>

#include <chrono>

// "2 minute(s) 3 second(s) 250 millisecond(s)", in English: logs hold it and it is read back from there.
QString exact_duration(std::chrono::milliseconds duration);
// The numbers in front of such words; other words end it.
std::chrono::milliseconds parse_duration(const QString &text);

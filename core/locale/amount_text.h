#pragma once

#include <QString>

// Rough amounts in the program's language.
QString size_in_mb_text(qint64 bytes); // "0.50 MB.", "3 MB."
QString file_size_text(qint64 bytes);  // "85 kB", "3.2 Mb"
QString duration_text(qint64 seconds); // "5 Minute(s)"

QString clock_time(double seconds); // "01:02:03"; empty where it isn't known

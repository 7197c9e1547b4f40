#pragma once

#include <QString>

// The report tool on the disk. Its archive holds the folder "ZEMReport.app", and that the program.

inline constexpr QLatin1StringView report_tool_name("ZEMReport");
inline constexpr QLatin1StringView report_tool_bundle("ZEMReport.app");

// Unpacks the archive beside an older tool, which gives way only to a whole one. Says what went wrong, or
// nothing. It waits for tar, so it runs on a worker.
QString install_report_tool(const QString &archive, const QString &tool_folder);

#pragma once

#include "core/log/log_event.h"

struct TCpuInfo;
struct TMemoryInformation;

// Logs what a report of a problem needs to know first: how the program was started, where it runs.
void log_startup_information();

// Its events one by one, for any group.
TLogEvent commandline_event(const QStringList &arguments, const QString &hide_if_contains = {});
TLogEvent program_event();
TLogEvent memory_event(const TMemoryInformation &memory);
TLogEvent cpu_event(const TCpuInfo &cpu);

QString size_text(quint64 bytes); // "5 Mb.", "0.5 Mb."

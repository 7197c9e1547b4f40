#pragma once

#include <QString>

#include <optional>

struct TMemoryInformation {
    int MemoryLoad = 0; // percent
    quint64 TotalPhys = 0;
    quint64 AvailPhys = 0; // what programs could still get
    quint64 page_size = 0;

    // In pages.
    quint64 free_count = 0;
    quint64 active_count = 0;
    quint64 inactive_count = 0;
    quint64 wire_count = 0; // the rest, which is mostly the kernel's

    // Since the machine was started.
    quint64 reactivations = 0;
    quint64 pageins = 0;
    quint64 pageouts = 0;
    quint64 faults = 0;
};

// All zeros where the system does not tell.
TMemoryInformation get_memory_status();
TMemoryInformation parse_memory_status(const QByteArray &meminfo, const QByteArray &vmstat,
                                       quint64 page_size);

// A named figure about the memory, as a system prints it.
struct TMemoryInformationData {
    QString name;
    QString value_str;

    std::optional<quint64> TryAsNum() const; // "16 MB" and "512kb" in bytes
};

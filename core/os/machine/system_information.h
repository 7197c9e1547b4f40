#pragma once

#include <QString>

// What a report says of the machine. A text is empty where the system does not tell.
struct TSystemInformation {
    QString KernelVer;
    QString OsVer;
    QString CpuName;
    QString CpuInstructionSet;
    QString CpuPerformances;
    QString TotalRam;
    QString OemManufacturer;
    QString OemModel;
    QString CompName;
    QString UserLocale; // "French (Belgium)"
};

TSystemInformation ReadSystemInformation();

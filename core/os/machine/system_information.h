#pragma once

#include <QString>

// What a report says of the machine. A text is empty where the system does not tell.
struct TSystemInformation {
    QString KernelVer;
    QString OsVer;
    QString SysType; // "64 Bit"
    QString CpuName;
    QString CpuInstructionSet;
    QString CpuPerformances;
    QString TotalRam;
    QString OemManufacturer;
    QString OemModel;
    QString CompName;
    QString SystemLocale; // "French (Belgium)"
    QString UserLocale;
};

TSystemInformation ReadSystemInformation();

struct TMotherBoardInformation {
    QString manufacturer;
    QString product;
    QString version;
    QString serial_number; // told to root only
};

TMotherBoardInformation ReadMoboInformation();

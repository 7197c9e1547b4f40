#pragma once

#include "core/text/primitives/cpu_features.h"
#include "core/text/primitives/cpu_probes.h"

#include <QList>
#include <QMap>
#include <QString>

// All zeros where the processor tells of none.
struct CpuCache {
    int size_kb = 0;
    int line_size = 0;
    int associativity = 0;    // ways; from leaf 80000006h the maker's code for them
    int lines_per_sector = 0; // from leaf 4 the number of sets

    bool operator==(const CpuCache &) const = default;
};

// What a processor says of itself through CPUID.
struct CpuIdentity {
    TCpuType CpuType = TCpuType::CpuTypeUnknown;
    QString BVendorIDString; // "GenuineIntel"
    QString BManufacturer;   // "Intel"
    QString BCpuName;        // as it says itself

    int PType = 0;
    int Family = 0; // this and the model as the maker counts them
    int Model = 0;
    int Stepping = 0;
    int BrandID = 0;
    int FlushLineSize = 0;
    int APICID = 0;
    int PhysicalAddressBits = 0;
    int VirtualAddressBits = 0;
    int threads_per_package = 1;
    int cores_per_package = 1;
    bool HyperThreadingTechnology = false;
    bool HasExtendedInfo = false;
    bool Is64Bits = false;
    bool DEPCapable = false;

    CpuCache L1DataCache;
    CpuCache L1InstructionCache;
    CpuCache L2Cache;
    CpuCache L3Cache;

    // The registers as they came, with all that only one maker tells: power management, the buffers for page
    // addresses, revisions. By the number of the leaf; one that is missing reads as zeros.
    QMap<quint32, CpuidWords> leaves;
    QList<CpuidWords> DeterministicCacheInfo; // those of leaf 4, one for each cache
};

#pragma once

#include <QtGlobal>

struct CpuidWords {
    quint32 eax = 0;
    quint32 ebx = 0;
    quint32 ecx = 0;
    quint32 edx = 0;
};

// All zeros for a leaf that the processor does not have.
CpuidWords cpu_cpuid(quint32 leaf, quint32 subleaf = 0);

// The low half of an extended control register, 0 where the system has none.
quint32 cpu_xgetbv(quint32 index);

// The time-stamp counter: good for measuring, no source of secrets.
quint64 cpu_rdtsc();

// Bytes in the data cache of a level from 1 to 4, 0 where there is none. Level 0 asks for the largest.
qint64 data_cache_size(int level);

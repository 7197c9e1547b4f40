#include "core/text/primitives/cpu_probes.h"

#include <cpuid.h>
#include <unistd.h>
#include <x86intrin.h>

#include <algorithm>

CpuidWords cpu_cpuid(quint32 leaf, quint32 subleaf)
{
    CpuidWords words;
    __get_cpuid_count(leaf, subleaf, &words.eax, &words.ebx, &words.ecx, &words.edx);
    return words;
}

[[gnu::target("xsave")]] quint32 cpu_xgetbv(quint32 index)
{
    return cpu_cpuid(1).ecx & bit_OSXSAVE ? quint32(_xgetbv(index)) : 0;
}

quint64 cpu_rdtsc()
{
    return __rdtsc();
}

qint64 data_cache_size(int level)
{
    constexpr int names[] = {_SC_LEVEL1_DCACHE_SIZE, _SC_LEVEL2_CACHE_SIZE, _SC_LEVEL3_CACHE_SIZE,
                             _SC_LEVEL4_CACHE_SIZE};
    if (level == 0)
        return std::max({data_cache_size(1), data_cache_size(2), data_cache_size(3)});
    return level >= 1 && level <= 4 ? std::max(0L, sysconf(names[level - 1])) : 0;
}

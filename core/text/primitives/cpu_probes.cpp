/*
 * Asks the processor and the system directly, through single instructions and sysconf. The probes
 * keep no state of their own, and cpu_xgetbv first learns from cpu_cpuid whether it may run its
 * instruction. fpu_reset_if_dirty and fx_restore change the registers of the calling thread.
 */
#include "core/text/primitives/cpu_probes.h"

#include <cpuid.h>
#include <unistd.h>
#include <x86intrin.h>

#include <algorithm>
#include <cfenv>

bool cpu_has_cpuid()
{
    return __get_cpuid_max(0, nullptr) != 0;
}

CpuidWords cpu_cpuid(quint32 leaf, quint32 subleaf)
{
    CpuidWords words;
    // For a missing leaf this writes nothing, so the words keep their zeros.
    __get_cpuid_count(leaf, subleaf, &words.eax, &words.ebx, &words.ecx, &words.edx);
    return words;
}

[[gnu::target("xsave")]] quint32 cpu_xgetbv(quint32 index)
{
    // Without OSXSAVE the instruction would raise an invalid-opcode fault.
    return cpu_cpuid(1).ecx & bit_OSXSAVE ? quint32(_xgetbv(index)) : 0;
}

quint64 cpu_rdtsc()
{
    return __rdtsc();
}

quint32 cpu_rdtsc32()
{
    const quint64 counter = cpu_rdtsc();
    return quint32(counter ^ counter >> 32);
}

bool fpu_reset_if_dirty()
{
    constexpr quint16 error_summary = 0x80;
    constexpr quint16 all_empty = 0xFFFF;
    std::fenv_t environment;
    asm volatile("fnstenv %0" : "=m"(environment));
    const bool is_dirty = (environment.__status_word & error_summary) || environment.__tags != all_empty;
    // Only the status and the tags are replaced. The control word stays as stored, so rounding and
    // exception masks outlive the reset.
    if (is_dirty) {
        environment.__status_word = 0;
        environment.__tags = all_empty;
    }
    asm volatile("fldenv %0" : : "m"(environment)); // in any case: storing it has masked all exceptions
    return is_dirty;
}

quint16 fpu_status_word()
{
    quint16 status;
    asm volatile("fnstsw %0" : "=a"(status));
    return status;
}

void fx_save(FxState &state)
{
    _fxsave64(&state);
}

void fx_restore(const FxState &state)
{
    _fxrstor64(const_cast<FxState *>(&state));
}

qint64 data_cache_size(int level)
{
    constexpr int names[] = {_SC_LEVEL1_DCACHE_SIZE, _SC_LEVEL2_CACHE_SIZE, _SC_LEVEL3_CACHE_SIZE,
                             _SC_LEVEL4_CACHE_SIZE};
    if (level == 0)
        return std::max({data_cache_size(1), data_cache_size(2), data_cache_size(3)});
    // sysconf gives -1 for a name it doesn't know, which becomes 0 here.
    return level >= 1 && level <= 4 ? std::max(0L, sysconf(names[level - 1])) : 0;
}

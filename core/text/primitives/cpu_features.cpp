/*
 * Gathers into one mask what the processor offers and which ways of working suit it. The first
 * call of cpu_features reads the instruction sets, passes them with the processor's family and
 * model to speed_hints, and adds the cache line size; a static keeps the result for later calls.
 * The hints depend on their arguments alone, so they can be worked out for a processor other than
 * this one.
 */
#include "core/text/primitives/cpu_features.h"

#include <cpuid.h>
#include <unistd.h>

#include <initializer_list>
#include <utility>

namespace {

quint64 those_present(std::initializer_list<std::pair<quint64, bool>> features)
{
    quint64 mask = 0;
    for (const auto &[feature, present] : features)
        mask |= present ? feature : 0;
    return mask;
}

// The compiler's tests also ask whether the system saves the registers that a feature needs.
quint64 instruction_sets()
{
    using namespace CpuFeature;
    // Fills the table that __builtin_cpu_supports reads. It has to come first in case this runs
    // before the program's constructors, and repeating it does no harm.
    __builtin_cpu_init();
    // Where the processor lacks this leaf the words are zeros, and ExMMX and LZCNT stay off.
    const CpuidWords extended = cpu_cpuid(0x80000001);
    return those_present({{CMOV, __builtin_cpu_supports("cmov")},
                          {MMX, __builtin_cpu_supports("mmx")},
                          {ExMMX, extended.edx & bit_MMXEXT},
                          {SSE, __builtin_cpu_supports("sse")},
                          {SSE2, __builtin_cpu_supports("sse2")},
                          {SSE3, __builtin_cpu_supports("sse3")},
                          {SSSE3, __builtin_cpu_supports("ssse3")},
                          {SSE41, __builtin_cpu_supports("sse4.1")},
                          {SSE42, __builtin_cpu_supports("sse4.2")},
                          {LZCNT, extended.ecx & bit_LZCNT},
                          {AVX, __builtin_cpu_supports("avx")},
                          {XOP, __builtin_cpu_supports("xop")},
                          {FMA4, __builtin_cpu_supports("fma4")},
                          {AVX2, __builtin_cpu_supports("avx2")},
                          {FMA3, __builtin_cpu_supports("fma")},
                          {BMI1, __builtin_cpu_supports("bmi")},
                          {BMI2, __builtin_cpu_supports("bmi2")},
                          {AVX512F, __builtin_cpu_supports("avx512f")},
                          {AVX512BW, __builtin_cpu_supports("avx512bw")}});
}

bool likes_unaligned(CpuModel cpu)
{
    switch (cpu.type) {
    case TCpuType::CpuTypeIntel:
        return cpu.family >= 6 && cpu.model >= 26;
    case TCpuType::CpuTypeAmd:
        return cpu.family >= 16 && cpu.family != 22;
    case TCpuType::CpuTypeVia:
        return cpu.family > 14;
    default:
        return true;
    }
}

bool likes_256_bits(CpuModel cpu)
{
    switch (cpu.type) {
    case TCpuType::CpuTypeIntel:
        return cpu.family != 6 || cpu.model >= 59;
    case TCpuType::CpuTypeAmd:
        return cpu.family >= 22 && cpu.model >= 5;
    default:
        return true;
    }
}

} // namespace

CpuModel cpu_model(const CpuidWords &first_leaf, quint32 signature)
{
    const int family = int(signature >> 8 & 0xF), more_family = int(signature >> 20 & 0xFF);
    const int model = int(signature >> 4 & 0xF), more_model = int(signature >> 16 & 0xF);
    // The second family field counts only when the first is full, while the upper model bits are
    // joined on for every family. Signature 0xA20F10 gives 15 + 10 = 25 for the family and 2 << 4
    // | 1 = 33 for the model.
    CpuModel cpu{.family = family == 0xF ? family + more_family : family, .model = more_model << 4 | model};
    // The first four letters of the maker's name decide; a name not listed here leaves
    // CpuTypeUnknown.
    switch (first_leaf.ebx) {
    case signature_INTEL_ebx:
        cpu.type = TCpuType::CpuTypeIntel;
        break;
    case signature_AMD_ebx:
        cpu.type = TCpuType::CpuTypeAmd;
        break;
    case signature_CENTAUR_ebx:
    case signature_VIA_ebx:
        cpu.type = TCpuType::CpuTypeVia;
    }
    return cpu;
}

CpuModel cpu_model()
{
    return cpu_model(cpu_cpuid(0), cpu_cpuid(1).eax);
}

quint64 speed_hints(CpuModel cpu, quint64 features)
{
    using namespace CpuFeature;
    const auto has = [features](quint64 feature) { return (features & feature) != 0; };
    const bool intel = cpu.type == TCpuType::CpuTypeIntel;
    const bool amd = cpu.type == TCpuType::CpuTypeAmd;
    const bool atom = intel && cpu.family == 6 && cpu.model == 28;
    const bool bobcat = amd && cpu.family == 20;

    // Slow and fast don't cover everything: an Intel processor with SSE2 but no SSSE3, outside the
    // three early models, gets neither bit.
    const bool good_sse2 = (has(SSSE3) || (amd && cpu.family >= 16)) && !bobcat;
    const bool early_intel =
        intel && cpu.family == 6 && (cpu.model == 9 || cpu.model == 13 || cpu.model == 14);

    // For unaligned_is_faster, atom and bobcat are ruled out by name, since likes_unaligned would
    // accept them: model 28 is above 26, and family 20 above 16.
    return those_present({{slow_sse2, bobcat || early_intel || (amd && has(SSE2) && !good_sse2)},
                          {fast_sse2, good_sse2},
                          {slow_shuffle, intel && has(SSSE3) && !has(SSE41) && cpu.model <= 22},
                          {slow_ctz, atom || (amd && !has(LZCNT))},
                          {intel_atom, atom},
                          {slow_pshufb, atom},
                          {slow_palignr, bobcat},
                          {unaligned_is_faster, has(SSE2) && !bobcat && !atom && likes_unaligned(cpu)},
                          {store256bits_is_faster, has(AVX) && likes_256_bits(cpu)}});
}

quint64 cpu_features()
{
    static const quint64 features = [] {
        const quint64 sets = instruction_sets();
        // The answer may also be 0, -1 or another size such as 128, and then neither cache line
        // bit is set.
        const long line = sysconf(_SC_LEVEL1_DCACHE_LINESIZE);
        return sets | speed_hints(cpu_model(), sets) |
               those_present({{CpuFeature::CacheLine32, line == 32}, {CpuFeature::CacheLine64, line == 64}});
    }();
    return features;
}

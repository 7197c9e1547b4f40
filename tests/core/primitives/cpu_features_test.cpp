/*
 * Checks what is known about the x86 processor and the small routines that use its registers.
 * speed_hints works from a model and feature bits passed in, so processors other than the present
 * one can be tested. The remaining tests question the machine they run on and therefore check
 * relations more than fixed values.
 */
#include "core/text/primitives/cpu_features.h"
#include "core/text/primitives/cpu_probes.h"

#include <gtest/gtest.h>

using namespace CpuFeature;

namespace {

constexpr auto Intel = TCpuType::CpuTypeIntel, Amd = TCpuType::CpuTypeAmd;

TEST(SpeedHints, FollowFamilyAndModel)
{
    // Ivy Bridge and Haswell get the same feature bits here, so their different hints must come
    // from the model number, 58 or 60.
    constexpr quint64 core2 = SSE2 | SSSE3, modern = core2 | SSE41 | SSE42 | AVX | LZCNT;
    const struct {
        const char *name;
        CpuModel cpu;
        quint64 features, hints;
    } cases[] = {
        {"Pentium M", {Intel, 6, 13}, SSE2, slow_sse2},
        {"Core 2", {Intel, 6, 15}, core2, fast_sse2 | slow_shuffle},
        {"Atom", {Intel, 6, 28}, core2 | SSE41, fast_sse2 | slow_ctz | intel_atom | slow_pshufb},
        {"Ivy Bridge", {Intel, 6, 58}, modern, fast_sse2 | unaligned_is_faster},
        {"Haswell", {Intel, 6, 60}, modern, fast_sse2 | unaligned_is_faster | store256bits_is_faster},
        {"Athlon 64", {Amd, 15, 5}, SSE2, slow_sse2 | slow_ctz},
        {"Bobcat", {Amd, 20, 1}, core2 | LZCNT, slow_sse2 | slow_palignr},
        {"Zen 3", {Amd, 25, 33}, modern, fast_sse2 | unaligned_is_faster | store256bits_is_faster},
    };
    for (const auto &[name, cpu, features, hints] : cases)
        EXPECT_EQ(speed_hints(cpu, features), hints) << name;
}

TEST(CpuFeatures, HoldWhatEveryProcessorHereHas)
{
    // These four belong to x86-64 itself, so a 64-bit processor can't lack them.
    constexpr quint64 baseline = CMOV | MMX | SSE | SSE2;
    EXPECT_EQ(cpu_features() & baseline, baseline);
}

TEST(DataCacheSize, OfLevelZeroIsTheLargest)
{
    for (const int level : {1, 2, 3})
        EXPECT_GE(data_cache_size(0), data_cache_size(level));
    EXPECT_EQ(data_cache_size(5), 0);
}

TEST(CpuProbes, LoadSixteenBytesFromAnOffset)
{
    // An aligned load faults unless its address is a multiple of 16. The array is aligned and
    // offset 16 keeps that; offset 3 needs the unaligned load.
    alignas(16) const char bytes[] = "0123456789abcdefghijklmnopqrstuv";
    EXPECT_EQ(char(_mm_cvtsi128_si32(load_unaligned_128(bytes, 3))), '3');
    EXPECT_EQ(char(_mm_cvtsi128_si32(load_aligned_128(bytes, 16))), 'g');
}

TEST(CpuProbes, SaveAndResetTheFloatingPointUnit)
{
    // The state is saved before anything is pushed, so restoring it later also removes the pushed
    // value.
    FxState clean;
    fx_save(clean);
    // A push lowers the top of the stack from 0 to 7, which sets the three bits in 0x3800. It has
    // to be undone, or later x87 code has one register less.
    asm volatile("fld1");
    EXPECT_NE(fpu_status_word() & 0x3800, 0); // the top of its stack has moved
    EXPECT_TRUE(fpu_reset_if_dirty());
    // The first reset has cleaned the unit, so a second one finds nothing to do.
    EXPECT_FALSE(fpu_reset_if_dirty());

    asm volatile("fld1");
    fx_restore(clean);
    EXPECT_FALSE(fpu_reset_if_dirty());
}

} // namespace

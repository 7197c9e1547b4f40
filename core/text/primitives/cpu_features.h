#pragma once

#include "core/text/primitives/cpu_probes.h"

// What this processor can do and the system lets it do, and what it does well. The bits stay as they are:
// every table of processor-dependent code names them.
namespace CpuFeature {
enum : quint64 {
    CMOV = 1ull << 0,
    MMX = 1ull << 1,
    ExMMX = 1ull << 2,
    SSE = 1ull << 3,
    SSE2 = 1ull << 4,
    SSE3 = 1ull << 5,
    SSSE3 = 1ull << 6,
    SSE41 = 1ull << 7,
    SSE42 = 1ull << 8,
    LZCNT = 1ull << 9,
    AVX = 1ull << 10,
    XOP = 1ull << 11,
    FMA4 = 1ull << 12,
    AVX2 = 1ull << 13,
    FMA3 = 1ull << 14,
    BMI1 = 1ull << 15,
    BMI2 = 1ull << 16,
    CacheLine32 = 1ull << 17,
    CacheLine64 = 1ull << 18,
    slow_sse2 = 1ull << 19,
    fast_sse2 = 1ull << 20,
    slow_shuffle = 1ull << 21,
    slow_ctz = 1ull << 23,
    intel_atom = 1ull << 24,
    slow_pshufb = 1ull << 25,
    slow_palignr = 1ull << 26,
    unaligned_is_faster = 1ull << 27,
    store256bits_is_faster = 1ull << 28,
    AVX512F = 1ull << 29,
    AVX512BW = 1ull << 30
};
} // namespace CpuFeature

enum class TCpuType : quint8 {
    CpuTypeUnknown,
    CpuTypeIntel,
    CpuTypeAmd,
    CpuTypeVia,
    CpuTypeCyrix,
    CpuTypeTransmeta,
    CpuTypeArm
};

// Family and model as the maker counts them: Zen 3 is family 25.
struct CpuModel {
    TCpuType type = TCpuType::CpuTypeUnknown;
    int family = 0;
    int model = 0;
};

// Found out on the first call and the same ever after. Safe from any thread.
quint64 cpu_features();

CpuModel cpu_model();
// Of a processor whose leaf 0 is this, and whose leaf 1 begins with this signature.
CpuModel cpu_model(const CpuidWords &first_leaf, quint32 signature);

// The bits slow_sse2 to store256bits_is_faster for a processor with these features.
quint64 speed_hints(CpuModel cpu, quint64 features);

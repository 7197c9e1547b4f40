#pragma once

#include <QtGlobal>

#include <emmintrin.h>

struct CpuidWords {
    quint32 eax = 0;
    quint32 ebx = 0;
    quint32 ecx = 0;
    quint32 edx = 0;
};

bool cpu_has_cpuid();

// All zeros for a leaf that the processor does not have.
CpuidWords cpu_cpuid(quint32 leaf, quint32 subleaf = 0);

// The low half of an extended control register, 0 where the system has none.
quint32 cpu_xgetbv(quint32 index);

// The time-stamp counter: good for measuring, no source of secrets.
quint64 cpu_rdtsc();
quint32 cpu_rdtsc32(); // its halves, folded into one

constexpr quint32 always_one() // the probe that every processor answers alike
{
    return 1;
}

// Empties the x87 registers where one is in use or an error is pending, and tells whether it had to.
bool fpu_reset_if_dirty();
quint16 fpu_status_word();

// The state of the x87, MMX and SSE units.
struct alignas(16) FxState {
    uchar bytes[512];
};
void fx_save(FxState &state);
void fx_restore(const FxState &state);

inline __m128i load_unaligned_128(const char *base, qsizetype offset)
{
    return _mm_loadu_si128(reinterpret_cast<const __m128i_u *>(base + offset));
}
inline __m128i load_aligned_128(const char *base, qsizetype offset) // at a multiple of 16
{
    return _mm_load_si128(reinterpret_cast<const __m128i *>(base + offset));
}

// Bytes in the data cache of a level from 1 to 4, 0 where there is none. Level 0 asks for the largest.
qint64 data_cache_size(int level);

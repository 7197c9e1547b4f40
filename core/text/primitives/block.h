#pragma once

#include <QtGlobal>

#include <immintrin.h>

#include <cstring>

// Neighbouring units of a text, bytes or UTF-16, side by side in one register: Block16 in the 16 bytes that
// every x86-64 processor has, Block32 in the 32 bytes of AVX2, Block64 in the 64 bytes of AVX-512. A
// comparison marks the units for which it holds, and its mask has bits_per_unit bits for each, the first
// lowest.

template <class Unit>
class Block16 {
public:
    static constexpr qsizetype size = 16 / sizeof(Unit);
    static constexpr int bits_per_unit = sizeof(Unit);

    static Block16 load(const Unit *from)
    {
        return {_mm_loadu_si128(reinterpret_cast<const __m128i *>(from))};
    }

    // Fewer units than a block holds, and zeros behind them. Nothing beyond them is read.
    static Block16 load(const Unit *from, qsizetype count)
    {
        const quint64 rest = count > size / 2 ? half(from + size / 2, count - size / 2) : 0;
        return {_mm_set_epi64x(qint64(rest), qint64(half(from, count)))};
    }

    // A call that is not inlined, in a function that may use these blocks.
    [[gnu::noinline]] static auto apart(auto work, auto... arguments) { return work(arguments...); }

    static Block16 all(int unit) { return {Unit(unit) - Vector{}}; }

    Block16 operator|(Block16 other) const { return {units_ | other.units_}; }
    Block16 operator&(Block16 other) const { return {units_ & other.units_}; }
    Block16 operator~() const { return {~units_}; }
    Block16 operator==(Block16 other) const { return {units_ == other.units_}; }
    Block16 equal_in_any_case(Block16 other) const
    {
        const Vector letters = Vector((units_ | 0x20) - 'a') < 26;
        return {((units_ ^ other.units_) & ~(letters & 0x20)) == 0};
    }
    quint32 mask() const { return quint32(_mm_movemask_epi8(__m128i(units_))); }

private:
    typedef Unit Vector __attribute__((vector_size(16)));

    template <class Register>
    Block16(Register units) : units_(Vector(units))
    {
    }

    // Put together in a register: a copy in memory would make the load wait for its stores.
    static quint64 half(const Unit *from, qsizetype count)
    {
        const qsizetype bytes = count * qsizetype(sizeof(Unit));
        if (bytes >= 8)
            return ends<quint64>(from, 8);
        if (bytes >= 4)
            return ends<quint32>(from, bytes);
        if (bytes >= 2)
            return ends<quint16>(from, bytes);
        return bytes > 0 ? *from : 0;
    }

    // The first and the last part of so many bytes, which together hold them all.
    template <class Part>
    static quint64 ends(const Unit *from, qsizetype bytes)
    {
        const qsizetype last = bytes - qsizetype(sizeof(Part));
        Part front, back;
        std::memcpy(&front, from, sizeof(Part));
        std::memcpy(&back, reinterpret_cast<const char *>(from) + last, sizeof(Part));
        return front | quint64(back) << 8 * last;
    }

    Vector units_;
};

// The same in 32 bytes, written out because a target can't depend on a template parameter.
#pragma GCC push_options
#pragma GCC target("avx2")
template <class Unit>
class Block32 {
public:
    static constexpr qsizetype size = 32 / sizeof(Unit);
    static constexpr int bits_per_unit = sizeof(Unit);

    static Block32 load(const Unit *from)
    {
        return {_mm256_loadu_si256(reinterpret_cast<const __m256i *>(from))};
    }

    [[gnu::noinline]] static auto apart(auto work, auto... arguments) { return work(arguments...); }

    static Block32 all(int unit) { return {Unit(unit) - Vector{}}; }

    Block32 operator|(Block32 other) const { return {units_ | other.units_}; }
    Block32 operator&(Block32 other) const { return {units_ & other.units_}; }
    Block32 operator~() const { return {~units_}; }
    Block32 operator==(Block32 other) const { return {units_ == other.units_}; }
    Block32 equal_in_any_case(Block32 other) const
    {
        const Vector letters = Vector((units_ | 0x20) - 'a') < 26;
        return {((units_ ^ other.units_) & ~(letters & 0x20)) == 0};
    }
    quint32 mask() const { return quint32(_mm256_movemask_epi8(__m256i(units_))); }

private:
    typedef Unit Vector __attribute__((vector_size(32)));

    template <class Register>
    Block32(Register units) : units_(Vector(units))
    {
    }

    Vector units_;
};
#pragma GCC pop_options

// Here a comparison gives its mask at once, and fewer units are loaded as fast as all.
#pragma GCC push_options
#pragma GCC target("avx512bw,bmi2")
template <class Unit>
class Block64 {
public:
    static constexpr qsizetype size = 64 / sizeof(Unit);
    static constexpr int bits_per_unit = 1;

    class Marks {
    public:
        Marks(quint64 bits) : bits_(bits) {}
        Marks operator|(Marks other) const { return bits_ | other.bits_; }
        Marks operator&(Marks other) const { return bits_ & other.bits_; }
        Marks operator~() const { return ~bits_ & ~quint64(0) >> (64 - size); }
        quint64 mask() const { return bits_; }

    private:
        quint64 bits_;
    };

    static Block64 load(const Unit *from) { return {_mm512_loadu_si512(from)}; }

    static Block64 load(const Unit *from, qsizetype count)
    {
        const quint64 bytes = _bzhi_u64(~quint64(0), unsigned(count * qsizetype(sizeof(Unit))));
        return {_mm512_maskz_loadu_epi8(bytes, from)};
    }

    [[gnu::noinline]] static auto apart(auto work, auto... arguments) { return work(arguments...); }

    static Block64 all(int unit)
    {
        return {sizeof(Unit) == 1 ? _mm512_set1_epi8(char(unit)) : _mm512_set1_epi16(short(unit))};
    }

    Block64 operator|(Block64 other) const { return {_mm512_or_si512(units_, other.units_)}; }
    Marks operator==(Block64 other) const
    {
        return sizeof(Unit) == 1 ? _mm512_cmpeq_epi8_mask(units_, other.units_)
                                 : _mm512_cmpeq_epi16_mask(units_, other.units_);
    }
    Marks equal_in_any_case(Block64 other) const
    {
        const Block64 lower = *this | all(0x20);
        return (*this == other) | (lower.is_lower_letter() & (lower == (other | all(0x20))));
    }

private:
    Block64(__m512i units) : units_(units) {}

    Marks is_lower_letter() const
    {
        return sizeof(Unit) == 1 ? _mm512_cmplt_epu8_mask(_mm512_sub_epi8(units_, _mm512_set1_epi8('a')),
                                                          _mm512_set1_epi8(26))
                                 : _mm512_cmplt_epu16_mask(_mm512_sub_epi16(units_, _mm512_set1_epi16('a')),
                                                           _mm512_set1_epi16(26));
    }

    __m512i units_;
};
#pragma GCC pop_options

#pragma once

#include <QtGlobal>

#include <immintrin.h>

#include <cstring>

// Neighbouring units of a text, bytes or UTF-16, side by side in one register: Block16 in the 16 bytes that
// every x86-64 processor has, Block32 in the 32 bytes of AVX2. A comparison sets all bits of the units for
// which it holds, and a mask has one bit for each byte, the first lowest.

template <class Unit>
class Block16 {
public:
    static constexpr qsizetype size = 16 / sizeof(Unit);
    static constexpr quint32 full = 0xFFFF;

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

    static Block16 all(int unit) { return {Unit(unit) - Vector{}}; }

    Block16 operator|(Block16 other) const { return {units_ | other.units_}; }
    Block16 operator&(Block16 other) const { return {units_ & other.units_}; }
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
    static constexpr quint32 full = 0xFFFFFFFF;

    static Block32 load(const Unit *from)
    {
        return {_mm256_loadu_si256(reinterpret_cast<const __m256i *>(from))};
    }

    static Block32 all(int unit) { return {Unit(unit) - Vector{}}; }

    Block32 operator|(Block32 other) const { return {units_ | other.units_}; }
    Block32 operator&(Block32 other) const { return {units_ & other.units_}; }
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

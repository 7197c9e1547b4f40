#pragma once

#include "core/text/primitives/block.h"

#include <algorithm>
#include <bit>
#include <span>

// The searches behind fast_runtime.h. Each is written twice: `reference` in terms of the standard library,
// and `run` over blocks of any width.

// Blocks may only be touched inside a function for processors that have them, so kernels are always inlined
// into one.
#define KERNEL __attribute__((always_inline))

template <bool ignore_case>
constexpr auto fold = [](auto unit) {
    const bool lower = unit >= 'a' && unit <= 'z';
    return ignore_case && lower ? decltype(unit)(unit - 0x20) : unit;
};

// Most units differ in more than the case bit, or not at all, and need no folding.
template <bool ignore_case>
constexpr auto same = [](auto a, auto b) {
    return a == b || (ignore_case && (a ^ b) == 0x20 && fold<true>(a) == fold<true>(b));
};

// Looks at a text of that size block by block, for the first unit that `hits` marks. `hits` gets the index of
// the block and a function that loads this block of any text, and returns a mask.
template <template <class> class Block, class Unit, class Hits>
KERNEL inline qsizetype first_hit(qsizetype size, Hits hits)
{
    using Units = Block<Unit>;
    constexpr qsizetype width = sizeof(Unit);
    if (size >= Units::size) {
        const auto hits_at = [&](qsizetype at) KERNEL {
            return hits(at, [at](const Unit *text) KERNEL { return Units::load(text + at); });
        };
        // The last block ends where the text ends, and may overlap the one before.
        const qsizetype last = size - Units::size;
        for (qsizetype at = 0; at < last; at += Units::size)
            if (const quint32 mask = hits_at(at))
                return at + std::countr_zero(mask) / width;
        const quint32 mask = hits_at(last);
        return mask ? last + std::countr_zero(mask) / width : size;
    }
    if constexpr (Units::size > Block16<Unit>::size) {
        return first_hit<Block16, Unit>(size, hits);
    } else {
        const quint32 mask = hits(0, [size](const Unit *text) KERNEL { return Units::load(text, size); });
        const quint32 end = 1u << size * width;
        return std::countr_zero(mask | end) / width;
    }
}

// 0 for equal texts, else a[i] - b[i] at the first difference, where the end of a text counts as 0.
template <bool ignore_case, class Unit>
struct Comparison {
    static int reference(std::span<const Unit> a, std::span<const Unit> b)
    {
        return difference_at(std::ranges::mismatch(a, b, same<ignore_case>).in1 - a.begin(), a, b);
    }

    template <template <class> class Block>
    KERNEL static int run(std::span<const Unit> a, std::span<const Unit> b)
    {
        const qsizetype shared = qsizetype(std::min(a.size(), b.size()));
        const qsizetype at = first_hit<Block, Unit>(shared, [=](qsizetype, auto load) KERNEL {
            const auto one = load(a.data()), other = load(b.data());
            const auto equal = ignore_case ? one.equal_in_any_case(other) : one == other;
            return equal.mask() ^ equal.full;
        });
        return difference_at(at, a, b);
    }

private:
    KERNEL static int difference_at(qsizetype at, std::span<const Unit> a, std::span<const Unit> b)
    {
        const auto value = [at](std::span<const Unit> text) KERNEL {
            return size_t(at) < text.size() ? int(fold<ignore_case>(text[size_t(at)])) : 0;
        };
        const int difference = value(a) - value(b);
        if (difference != 0 || a.size() == b.size())
            return difference;
        return a.size() < b.size() ? -1 : 1; // the longer text goes on with a zero
    }
};

// The index of the first occurrence of a pattern that is not empty and no longer than the text, or the text's
// size.
template <bool ignore_case, class Unit>
struct FirstOccurrence {
    static qsizetype reference(std::span<const Unit> text, std::span<const Unit> pattern)
    {
        return std::search(text.begin(), text.end(), pattern.begin(), pattern.end(), same<ignore_case>) -
               text.begin();
    }

    // Whole patterns are compared only where three of their units seem to fit.
    template <template <class> class Block>
    KERNEL static qsizetype run(std::span<const Unit> text, std::span<const Unit> pattern)
    {
        const size_t last = pattern.size() - 1;
        const qsizetype places = qsizetype(text.size() - last);
        constexpr quint32 unit_mask = (1u << sizeof(Unit)) - 1;
        // The second unit comes first: of the first one it is nearly known that it fits.
        const auto occurs_at = [=](size_t place) {
            const auto candidate = text.subspan(place, pattern.size());
            return std::equal(pattern.begin() + 1, pattern.end(), candidate.begin() + 1, same<ignore_case>) &&
                   same<ignore_case>(pattern[0], candidate[0]);
        };
        const qsizetype found = first_hit<Block, Unit>(places, [=](qsizetype at, auto load) KERNEL {
            const auto fits = [=](size_t index) KERNEL {
                constexpr int case_bit = ignore_case ? 0x20 : 0;
                const auto units = load(&text[index]);
                return (units | units.all(case_bit)) == units.all(pattern[index] | case_bit);
            };
            quint32 candidates = (fits(0) & fits(pattern.size() / 2) & fits(last)).mask();
            while (candidates) {
                const int bit = std::countr_zero(candidates);
                const qsizetype place = at + bit / int(sizeof(Unit));
                if (place < places && occurs_at(size_t(place)))
                    break;
                candidates &= ~(unit_mask << bit);
            }
            return candidates;
        });
        return found < places ? found : qsizetype(text.size());
    }
};

// The index of the first unit that is in the set, or is not; -1 when there is none.
template <bool in_set, class Unit>
struct FirstMember {
    static qsizetype reference(std::span<const Unit> text, std::span<const Unit> set)
    {
        const auto hit = [set](Unit unit) { return (std::ranges::find(set, unit) != set.end()) == in_set; };
        const auto found = std::ranges::find_if(text, hit);
        return found == text.end() ? -1 : found - text.begin();
    }

    template <template <class> class Block>
    KERNEL static qsizetype run(std::span<const Unit> text, std::span<const Unit> set)
    {
        const qsizetype size = qsizetype(text.size());
        const qsizetype found = first_hit<Block, Unit>(size, [=](qsizetype, auto load) KERNEL {
            const auto units = load(text.data());
            auto members = units.all(0);
#pragma GCC unroll 2
            for (const Unit member : set)
                members = members | (units == units.all(member));
            return in_set ? members.mask() : members.mask() ^ units.full;
        });
        return found < size ? found : -1;
    }
};

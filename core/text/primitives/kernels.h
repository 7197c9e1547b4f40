#pragma once

#include "core/text/primitives/block.h"

#include <QByteArrayView>
#include <QStringView>

#include <algorithm>
#include <bit>
#include <span>

// The searches behind fast_runtime.h. Each is written twice: `reference` in terms of the standard library,
// and `run` over blocks of any width.

// Blocks may only be touched inside a function for processors that have them, so kernels are always inlined
// into one.
#define KERNEL __attribute__((always_inline))

// The units of a text, which compare as numbers without a sign.
KERNEL inline std::span<const quint8> units(QByteArrayView text)
{
    return {reinterpret_cast<const quint8 *>(text.data()), size_t(text.size())};
}

KERNEL inline std::span<const char16_t> units(QStringView text)
{
    return {text.utf16(), size_t(text.size())};
}

template <class Text>
using UnitOf = typename decltype(units(Text()))::value_type;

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

// Looks at a text of that size block by block, for the first unit that `hits` marks. `hits` gets a function
// that loads this block of any text, and returns a mask.
template <template <class> class Block, class Unit, class Hits>
KERNEL inline qsizetype first_hit(qsizetype size, Hits hits)
{
    using Units = Block<Unit>;
    const auto first = [](auto mask) KERNEL { return std::countr_zero(mask) / Units::bits_per_unit; };
    if (size >= Units::size) [[unlikely]] {
        const auto hits_at = [&](qsizetype at) KERNEL {
            return hits([at](const Unit *text) KERNEL { return Units::load(text + at); });
        };
        // The last block ends where the text ends, and may overlap the one before.
        const qsizetype last = size - Units::size;
        for (qsizetype at = 0; at < last; at += Units::size)
            if (const auto mask = hits_at(at))
                return at + first(mask);
        const auto mask = hits_at(last);
        return mask ? last + first(mask) : size;
    }
    if constexpr (requires(const Unit *text) { Units::load(text, size); }) {
        const auto mask = hits([size](const Unit *text) KERNEL { return Units::load(text, size); });
        const auto end = decltype(mask)(1) << size * Units::bits_per_unit;
        return first(mask | end);
    } else {
        return first_hit<Block16, Unit>(size, hits);
    }
}

// 0 for equal texts, else a[i] - b[i] at the first difference, where the end of a text counts as 0.
// Blocks need two texts of one kind.
template <bool ignore_case, class Text, class Other = Text>
struct Comparison {
    static int reference(Text a, Other b)
    {
        const auto at = std::ranges::mismatch(units(a), units(b), same<ignore_case>).in1 - units(a).begin();
        return difference_at(at, a, b);
    }

    template <template <class> class Block>
    KERNEL static int run(Text a, Text b)
    {
        const qsizetype shared = std::min(a.size(), b.size());
        const qsizetype at = first_hit<Block, UnitOf<Text>>(shared, [=](auto load) KERNEL {
            const auto one = load(units(a).data()), other = load(units(b).data());
            return (~(ignore_case ? one.equal_in_any_case(other) : one == other)).mask();
        });
        return difference_at(at, a, b);
    }

private:
    KERNEL static int difference_at(qsizetype at, Text a, Other b)
    {
        const auto value = [at](auto text) KERNEL {
            return at < text.size() ? int(fold<ignore_case>(units(text)[size_t(at)])) : 0;
        };
        const int difference = value(a) - value(b);
        if (difference != 0 || a.size() == b.size())
            return difference;
        return a.size() < b.size() ? -1 : 1; // the longer text goes on with a zero
    }
};

// The position, counted from 1, of the first occurrence of the pattern that begins at `from` or later; 0 when
// there is none, as for an empty pattern. The text's units must be able to hold those of the pattern.
template <bool ignore_case, class Text, class Pattern = Text>
struct FirstOccurrence {
    static qsizetype reference(Pattern pattern, Text text, qsizetype from)
    {
        if (places(pattern, text, from) == 0)
            return 0;
        const auto rest = units(text).subspan(size_t(from - 1));
        const auto found = std::ranges::search(rest, units(pattern), same<ignore_case>);
        return found.empty() ? 0 : from + (found.begin() - rest.begin());
    }

    template <template <class> class Block>
    KERNEL static qsizetype run(Pattern pattern, Text text, qsizetype from)
    {
        using Units = Block<UnitOf<Text>>;
        const qsizetype count = places(pattern, text, from);
        if (count == 0)
            return 0;
        // To save the registers that the loop over a long text needs would take longer than a short text.
        const auto search = [](auto... arguments) KERNEL { return place_of<Block>(arguments...); };
        return count < Units::size ? search(pattern, text, from, count)
                                   : Units::apart(search, pattern, text, from, count);
    }

private:
    // How many places, from that position on, have room for the pattern.
    KERNEL static qsizetype places(Pattern pattern, Text text, qsizetype from)
    {
        const qsizetype last = text.size() - pattern.size() + 1;
        return pattern.empty() || from < 1 || from > last ? 0 : last - from + 1;
    }

    // A place stays in the mask as long as unit after unit of the pattern fits there.
    template <template <class> class Block>
    KERNEL static qsizetype place_of(Pattern pattern, Text text, qsizetype from, qsizetype count)
    {
        const auto *start = units(text).data() + from - 1;
        const auto *wanted = units(pattern).data();
        const qsizetype last = pattern.size() - 1;
        const qsizetype found = first_hit<Block, UnitOf<Text>>(count, [=](auto load) KERNEL {
            const auto fits = [=](qsizetype index) KERNEL {
                const auto block = load(start + index), unit = block.all(wanted[index]);
                return ignore_case ? unit.equal_in_any_case(block) : unit == block;
            };
            // Three units rule out nearly every place but the right one.
            auto mask = (fits(0) & fits(last > 0) & fits(last)).mask();
            for (qsizetype index = 2; mask && index < last; ++index)
                mask &= fits(index).mask();
            return mask;
        });
        return found < count ? from + found : 0;
    }
};

// The index of the first unit that is in the set, or is not; -1 when there is none.
template <bool in_set, class Text>
struct FirstMember {
    static qsizetype reference(Text text, Text set)
    {
        const auto hit = [set](auto unit) {
            return (std::ranges::find(units(set), unit) != units(set).end()) == in_set;
        };
        const auto found = std::ranges::find_if(units(text), hit);
        return found == units(text).end() ? -1 : found - units(text).begin();
    }

    template <template <class> class Block>
    KERNEL static qsizetype run(Text text, Text set)
    {
        if (set.empty())
            return reference(text, set);
        const qsizetype found = first_hit<Block, UnitOf<Text>>(text.size(), [=](auto load) KERNEL {
            const auto block = load(units(text).data());
            auto members = block == block.all(units(set)[0]);
#pragma GCC unroll 2
            for (const auto member : units(set).subspan(1))
                members = members | (block == block.all(member));
            return (in_set ? members : ~members).mask();
        });
        return found < text.size() ? found : -1;
    }
};

// The bytes that continue no UTF-8 character.
struct CharacterCount {
    static qsizetype reference(QByteArrayView text)
    {
        return std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) != 0x80; });
    }

    template <template <class> class Block>
    KERNEL static qsizetype run(QByteArrayView text)
    {
        using Bytes = Block<quint8>;
        qsizetype count = 0;
        for (; text.size() >= Bytes::size; text = text.sliced(Bytes::size)) {
            const auto continuing = (Bytes::load(units(text).data()) | Bytes::all(0x3F)) == Bytes::all(0xBF);
            count += Bytes::size - std::popcount(continuing.mask());
        }
        return count + reference(text);
    }
};

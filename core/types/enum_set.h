/*
 * Holds a set of enumeration values in one unsigned integer, whose width is picked at compile time
 * from the largest described enumerator. Membership, union and intersection are plain bit
 * operations, and the raw bits go in and out through from_bits and bits.
 */
#pragma once

#include <QtGlobal>

#include <boost/describe/enumerators.hpp>
#include <boost/mp11/algorithm.hpp>

#include <initializer_list>
#include <type_traits>

// A set of enumeration values: the value n is the bit n. It takes 1, 2, 4 or 8 bytes, as many as the
// enumeration needs, and is stored as they are.
template <class E>
class EnumSet {
    using Enumerators = boost::describe::describe_enumerators<E>;
    // Converted to unsigned, a negative enumerator becomes huge and fails the assertion below. A
    // highest value of 7 still fits quint8, while 8 needs a ninth bit and so quint16.
    static constexpr quint64 highest = [] {
        quint64 value = 0;
        boost::mp11::mp_for_each<Enumerators>([&](auto enumerator) {
            value = quint64(enumerator.value) > value ? quint64(enumerator.value) : value;
        });
        return value;
    }();
    static_assert(highest < 64, "a set holds the values 0 to 63");

public:
    using value_type = E;
    using Bits = std::conditional_t<
        (highest < 8), quint8,
        std::conditional_t<(highest < 16), quint16, std::conditional_t<(highest < 32), quint32, quint64>>>;

    constexpr EnumSet() = default;
    constexpr EnumSet(std::initializer_list<E> members)
    {
        for (E member : members)
            insert(member);
    }
    // Takes the bits unchecked, also those that belong to no enumerator.
    static constexpr EnumSet from_bits(Bits bits)
    {
        EnumSet set;
        set.bits_ = bits;
        return set;
    }

    constexpr bool contains(E member) const { return bits_ & bit(member); }
    constexpr void insert(E member) { bits_ |= bit(member); }
    // The ~ widens small types to int, and the cast cuts the result back to the width of the set:
    // for the value 1 in a quint8 the mask is 0xFD.
    constexpr void remove(E member) { bits_ &= Bits(~bit(member)); }
    constexpr bool empty() const { return bits_ == 0; }
    constexpr Bits bits() const { return bits_; }

    constexpr EnumSet operator|(EnumSet other) const { return from_bits(bits_ | other.bits_); }
    constexpr EnumSet operator&(EnumSet other) const { return from_bits(bits_ & other.bits_); }
    constexpr bool operator==(const EnumSet &) const = default;

private:
    // The member's value must be less than the number of bits in Bits.
    static constexpr Bits bit(E member) { return Bits(Bits(1) << quint64(member)); }

    Bits bits_ = 0;
};

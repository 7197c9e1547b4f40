#pragma once

#include <concepts>
#include <type_traits>

// The next multiple of a power of two.
template <std::integral T>
constexpr T align_up(T value, std::type_identity_t<T> granularity)
{
    return (value + granularity - 1) & ~(granularity - 1);
}

#pragma once

#include <QByteArrayView>

#include <charconv>
#include <limits>
#include <type_traits>

template <class Integer>
struct Digits {
    Integer value; // the nearest one where the number doesn't fit
    qsizetype count;
    bool fits;
};

// The digits at the front of a text. Blanks, signs and prefixes are the caller's matter.
template <class Integer>
Digits<Integer> read_digits(QByteArrayView text, int base, bool negative = false)
{
    using Magnitude = std::make_unsigned_t<Integer>;
    const Magnitude limit = Magnitude(std::numeric_limits<Integer>::max()) + (negative ? 1 : 0);
    Magnitude magnitude = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), magnitude, base);
    const bool fits = error != std::errc::result_out_of_range && magnitude <= limit;
    if (!fits)
        magnitude = limit;
    return {Integer(negative ? Magnitude(0) - magnitude : magnitude), end - text.begin(), fits};
}

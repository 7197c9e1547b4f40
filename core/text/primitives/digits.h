#pragma once

#include <QByteArrayView>
#include <QStringView>

#include <limits>
#include <type_traits>

// 0 to 9, then 10 to 35 for the letters; what is no digit is too large for every base.
constexpr int digit_value(QChar unit)
{
    const int code = unit.unicode(), lower = code | 0x20;
    if (code >= '0' && code <= '9')
        return code - '0';
    return lower >= 'a' && lower <= 'z' ? lower - 'a' + 10 : std::numeric_limits<int>::max();
}

constexpr int digit_value(char byte)
{
    return digit_value(QChar::fromLatin1(byte));
}

template <class Integer>
struct Digits {
    Integer value; // the nearest one where the number doesn't fit
    qsizetype count;
    bool fits;
};

// The digits at the front of a text. Blanks, signs and prefixes are the caller's matter.
template <class Integer, class Text>
Digits<Integer> read_digits(Text text, int base, bool negative = false)
{
    using Magnitude = std::make_unsigned_t<Integer>;
    const Magnitude limit = Magnitude(std::numeric_limits<Integer>::max()) + (negative ? 1 : 0);
    Magnitude magnitude = 0;
    qsizetype count = 0;
    bool fits = true;
    for (; count < text.size() && digit_value(text[count]) < base; ++count) {
        const auto digit = Magnitude(digit_value(text[count]));
        fits &= !__builtin_mul_overflow(magnitude, base, &magnitude);
        fits &= !__builtin_add_overflow(magnitude, digit, &magnitude);
    }
    fits &= magnitude <= limit;
    if (!fits)
        magnitude = limit;
    return {Integer(negative ? Magnitude(0) - magnitude : magnitude), count, fits};
}

#include "core/text/primitives/fast_runtime.h"

#include <limits>
#include <type_traits>

namespace {

constexpr int no_digit = std::numeric_limits<int>::max();

int digit_value(char16_t unit)
{
    if (unit >= u'0' && unit <= u'9')
        return unit - u'0';
    const int letter = (unit | 0x20) - u'a';
    return letter >= 0 && letter < 26 ? letter + 10 : no_digit;
}

template <class Integer>
NumberAtFront<Integer> number_at_front(QStringView text, int base)
{
    using Magnitude = std::make_unsigned_t<Integer>;
    qsizetype at = 0;
    const auto next_is = [&](char16_t unit) { return at < text.size() && text[at] == unit; };

    while (at < text.size() && text[at].isSpace())
        ++at;
    const bool negative = next_is(u'-');
    if (negative || next_is(u'+'))
        ++at;
    if (base == 0 || base == 16) {
        const QStringView rest = text.sliced(at);
        const qsizetype mark = rest.startsWith(u"0x", Qt::CaseInsensitive) ? 2
                               : rest.startsWith(u'$')                     ? 1
                                                                           : 0;
        at += mark;
        if (mark > 0)
            base = 16;
        else if (base == 0)
            base = next_is(u'0') ? 8 : 10;
    }

    const Magnitude limit = Magnitude(std::numeric_limits<Integer>::max()) + (negative ? 1 : 0);
    Magnitude magnitude = 0;
    for (; at < text.size(); ++at) {
        const int digit = digit_value(text[at].unicode());
        if (digit >= base)
            break;
        const bool fits = magnitude <= (limit - Magnitude(digit)) / Magnitude(base);
        magnitude = fits ? magnitude * Magnitude(base) + Magnitude(digit) : limit;
    }
    return {Integer(negative ? Magnitude(0) - magnitude : magnitude), at};
}

} // namespace

NumberAtFront<qint32> str_to_int_w(QStringView text, int base)
{
    return number_at_front<qint32>(text, base);
}

NumberAtFront<qint64> str_to_int64_w(QStringView text, int base)
{
    return number_at_front<qint64>(text, base);
}

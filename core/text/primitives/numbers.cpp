/*
 * Reads a signed integer at the front of a text and tells how many characters it took, blanks,
 * sign and base mark included. One template serves both widths: it settles sign and base, then
 * leaves the digits to read_digits.
 */
#include "core/text/primitives/digits.h"
#include "core/text/primitives/fast_runtime.h"

namespace {

template <class Integer>
NumberAtFront<Integer> number_at_front(QStringView text, int base)
{
    qsizetype at = 0;
    const auto next_is = [&](char16_t unit) { return at < text.size() && text[at] == unit; };

    while (at < text.size() && text[at].isSpace())
        ++at;
    const bool negative = next_is(u'-');
    if (negative || next_is(u'+'))
        ++at;
    // With base 0, "-0x1F" steps over the sign and the two characters of the mark and goes on in
    // base 16. "017" turns to base 8, and its 0 is left for the digits.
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

    const Digits<Integer> digits = read_digits<Integer>(text.sliced(at), base, negative);
    return {digits.value, at + digits.count};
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

#include "core/text/parse_int.h"

#include "core/text/primitives/digits.h"

NumberAtFront<qint64> parse_int_ansi(QByteArrayView text)
{
    const qsizetype signs = str_span_a(text, "+- \t");
    const bool negative = text.first(signs).count('-') % 2 == 1;
    const QByteArrayView number = text.sliced(signs);
    const qsizetype mark = number.startsWith('$') ? 1 : str_istarts_a(number, "0x") ? 2 : 0;
    const Digits<qint64> digits = read_digits<qint64>(number.sliced(mark), mark > 0 ? 16 : 10, negative);
    return {digits.value, digits.count > 0 && digits.fits ? signs + mark + digits.count : 0};
}

NumberAtFront<qint64> parse_int_wide(QStringView text)
{
    return parse_int_ansi(text.toLatin1());
}

std::optional<qint64> parse_length(QByteArrayView text, int base)
{
    const Digits<qint64> digits = read_digits<qint64>(text, base);
    const bool is_length = digits.count > 0 && digits.count == text.size() && digits.fits;
    return is_length ? std::optional(digits.value) : std::nullopt;
}

#include "core/text/parse_int.h"

#include "core/text/hex.h"

#include <charconv>
#include <limits>
#include <string_view>

namespace {

template <class Unit>
NumberAtFront<qint64> parse_int(std::basic_string_view<Unit> text)
{
    std::size_t at = 0;
    bool negative = false;
    for (; at < text.size(); ++at) {
        if (text[at] == '-')
            negative = !negative;
        else if (text[at] != '+' && text[at] != ' ' && text[at] != '\t')
            break;
    }

    quint64 base = 10;
    const std::basic_string_view<Unit> rest = text.substr(at);
    if (rest.starts_with(Unit('$'))) {
        base = 16;
        at += 1;
    } else if (rest.size() > 1 && rest[0] == '0' && (rest[1] == 'x' || rest[1] == 'X')) {
        base = 16;
        at += 2;
    }

    const quint64 limit = quint64(std::numeric_limits<qint64>::max()) + (negative ? 1 : 0);
    const std::size_t first = at;
    quint64 magnitude = 0;
    for (; at < text.size(); ++at) {
        const int digit = hex_digit(char16_t(text[at]));
        if (digit < 0 || quint64(digit) >= base)
            break;
        if (magnitude > (limit - quint64(digit)) / base) {
            magnitude = limit;
            break;
        }
        magnitude = magnitude * base + quint64(digit);
    }
    return {qint64(negative ? 0 - magnitude : magnitude), at > first ? qsizetype(at) : 0};
}

} // namespace

NumberAtFront<qint64> parse_int_ansi(QByteArrayView text)
{
    return parse_int(std::string_view(text.data(), std::size_t(text.size())));
}

NumberAtFront<qint64> parse_int_wide(QStringView text)
{
    return parse_int(std::u16string_view(text.utf16(), std::size_t(text.size())));
}

std::optional<qint64> parse_length(QByteArrayView digits, int base)
{
    qint64 length = 0;
    const auto [end, error] = std::from_chars(digits.begin(), digits.end(), length, base);
    if (error != std::errc() || end != digits.end() || digits.startsWith('-'))
        return std::nullopt;
    return length;
}

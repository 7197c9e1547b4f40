#include "core/text/byte_string.h"

#include "core/text/parse_int.h"

#include <algorithm>

namespace TRawByteStringHelper {

namespace {

bool is_blank(char byte)
{
    return uchar(byte) <= 0x20;
}

QByteArrayView trimmed(QByteArrayView text)
{
    while (!text.isEmpty() && is_blank(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && is_blank(text.back()))
        text.chop(1);
    return text;
}

NumberAtFront<qint64> parse(QByteArrayView text, bool hex)
{
    const bool marked = StartsWith(text, "$") || StartsWith(text, "0x", Qt::CaseInsensitive);
    if (!hex || marked)
        return parse_int_ansi(text);
    NumberAtFront<qint64> number = parse_int_ansi('$' + text.toByteArray());
    number.end = std::max<qsizetype>(number.end - 1, 0);
    return number;
}

qint32 nearest_int(qint64 number)
{
    return qint32(
        std::clamp<qint64>(number, std::numeric_limits<qint32>::min(), std::numeric_limits<qint32>::max()));
}

} // namespace

bool StartsWith(QByteArrayView text, QByteArrayView prefix, Qt::CaseSensitivity case_sensitivity)
{
    return !prefix.isEmpty() && prefix.size() <= text.size() &&
           Same(text.first(prefix.size()), prefix, case_sensitivity);
}

bool EndWith(QByteArrayView text, QByteArrayView suffix, Qt::CaseSensitivity case_sensitivity)
{
    return !suffix.isEmpty() && suffix.size() <= text.size() &&
           Same(text.last(suffix.size()), suffix, case_sensitivity);
}

bool Contains(QByteArrayView text, QByteArrayView part, Qt::CaseSensitivity case_sensitivity)
{
    return IndexOf(text, part, 0, case_sensitivity) >= 0;
}

bool Same(QByteArrayView a, QByteArrayView b, Qt::CaseSensitivity case_sensitivity)
{
    return (case_sensitivity == Qt::CaseSensitive ? str_comp_a(a, b) : str_icomp_a(a, b)) == 0;
}

qsizetype IndexOf(QByteArrayView text, QByteArrayView part, qsizetype from,
                  Qt::CaseSensitivity case_sensitivity)
{
    const auto find = case_sensitivity == Qt::CaseSensitive ? str_find_a : str_ifind_a;
    return find(part, text, from + 1) - 1;
}

qsizetype IndexOfAny(QByteArrayView text, QByteArrayView set, qsizetype from)
{
    if (from < 0 || from >= text.size())
        return -1;
    const qsizetype index = str_index_of_any_a(text.sliced(from), set);
    return index < 0 ? -1 : from + index;
}

std::optional<qsizetype> AnyOf(QByteArrayView text, const QByteArrayList &list,
                               Qt::CaseSensitivity case_sensitivity)
{
    for (qsizetype index = 0; index < list.size(); ++index) {
        if (Same(text, list[index], case_sensitivity))
            return index;
    }
    return std::nullopt;
}

std::optional<qsizetype> FindInArray(QByteArrayView text, const QByteArrayList &list,
                                     Qt::CaseSensitivity case_sensitivity)
{
    for (qsizetype index = list.size() - 1; index >= 0 && !text.isEmpty(); --index) {
        if (Same(text, list[index], case_sensitivity))
            return index;
    }
    return std::nullopt;
}

char getansichar(QByteArrayView text, qsizetype index)
{
    return index >= 0 && index < text.size() ? text[index] : '\0';
}

QByteArray Trim(QByteArrayView text)
{
    return trimmed(text).toByteArray();
}

QByteArray TrimLeft(QByteArrayView text, char unwanted)
{
    while (text.startsWith(unwanted))
        text = text.sliced(1);
    return text.toByteArray();
}

QByteArray EnsureEndWith(const QByteArray &text, char last)
{
    return text.endsWith(last) ? text : text + last;
}

QByteArray tolower(QByteArrayView text)
{
    return QString::fromLocal8Bit(text).toLower().toLocal8Bit();
}

QByteArray toupper(QByteArrayView text)
{
    return QString::fromLocal8Bit(text).toUpper().toLocal8Bit();
}

QByteArray Cut(QByteArrayView text, qsizetype size)
{
    const qsizetype kept = size > 0 ? size : text.size() + size;
    return text.first(std::clamp<qsizetype>(kept, 0, text.size())).toByteArray();
}

QByteArray SubString(QByteArrayView text, char mark, bool right, qsizetype offset)
{
    const qsizetype at = text.indexOf(mark);
    if (at < 0)
        return text.toByteArray();
    const qsizetype cut = std::clamp<qsizetype>(at + offset + (right ? 0 : 1), 0, text.size());
    return (right ? text.sliced(cut) : text.first(cut)).toByteArray();
}

QByteArray Extract(QByteArrayView text, char start_quote, char end_quote)
{
    const qsizetype start = text.indexOf(start_quote);
    const qsizetype end = start < 0 ? -1 : text.indexOf(end_quote, start + 1);
    return end < 0 ? QByteArray() : text.sliced(start + 1, end - start - 1).toByteArray();
}

QByteArrayList Split(QByteArrayView text, QByteArrayView separators, ESplitOpts options, qsizetype max_split)
{
    if (separators.isEmpty())
        return {};
    const auto piece = [&](QByteArrayView bytes) {
        return (options & trim_result ? trimmed(bytes) : bytes).toByteArray();
    };
    QByteArrayList pieces;
    while (pieces.size() < max_split) {
        const qsizetype end = str_index_of_any_a(text, separators);
        if (end < 0)
            break;
        const QByteArray next = piece(text.first(options & include_split_chars ? end + 1 : end));
        if (!next.isEmpty() || options & include_empty)
            pieces += next;
        text = text.sliced(end + 1);
    }
    if (!text.isEmpty())
        pieces += piece(text);
    return pieces;
}

std::pair<QByteArray, QByteArray> Separate(QByteArrayView text, qsizetype index, qsizetype skip_chars,
                                           bool do_trimming)
{
    const auto within = [&](qsizetype at) { return std::clamp<qsizetype>(at, 0, text.size()); };
    const auto part = [&](QByteArrayView bytes) {
        return (do_trimming ? trimmed(bytes) : bytes).toByteArray();
    };
    return {part(text.first(within(index))), part(text.sliced(within(index + skip_chars)))};
}

NameValue GetNameValue(QByteArrayView text, QByteArrayView separator, bool do_trimming)
{
    const qsizetype at = IndexOf(text, separator);
    const auto [name, value] = Separate(text, at, at < 0 ? 0 : separator.size(), do_trimming);
    return {name, value, at >= 0};
}

qint32 ToInt(QByteArrayView text)
{
    return nearest_int(ToInt64(text));
}

qint64 ToInt64(QByteArrayView text, bool hex)
{
    return parse(text, hex).value;
}

std::optional<qint32> TryInt(QByteArrayView text)
{
    const std::optional<qint64> number = TryInt64(text);
    return number && *number == nearest_int(*number) ? std::optional(qint32(*number)) : std::nullopt;
}

std::optional<qint64> TryInt64(QByteArrayView text, bool hex)
{
    if (trimmed(text).isEmpty())
        return 0;
    const auto [value, end] = parse(text, hex);
    const bool clean = end == text.size() || (end > 0 && is_blank(text[end]));
    return clean ? std::optional(value) : std::nullopt;
}

} // namespace TRawByteStringHelper

namespace {

int compare_then_by_length(int (*compare)(QByteArrayView, QByteArrayView), QByteArrayView a, QByteArrayView b)
{
    const qsizetype shared = std::min(a.size(), b.size());
    const int difference = compare(a.first(shared), b.first(shared));
    return difference != 0 ? difference : TRawByteStringHelper::nearest_int(a.size() - b.size());
}

} // namespace

int compare_ansi(QByteArrayView a, QByteArrayView b)
{
    return compare_then_by_length(str_comp_a, a, b);
}

int compare_ansi_nocase(QByteArrayView a, QByteArrayView b)
{
    return compare_then_by_length(str_icomp_a, a, b);
}

QByteArray int_to_hex_ansi(quint64 value, int width, bool lower_case, bool pad_with_spaces)
{
    const QByteArray digits =
        QByteArray::number(value, 16).rightJustified(width, pad_with_spaces ? ' ' : '0');
    return lower_case ? digits : digits.toUpper();
}

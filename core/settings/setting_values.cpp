/*
 * Reads a TValue as another type and edits the values of lists. number_of handles numbers and
 * ordinals, parsed() handles texts, and the readers for numbers choose between them; an empty
 * std::optional means that there is no such reading. What may be one value or many is walked
 * through with tvalue_list. The array_ functions change the caller's list, and refuse an unfit one
 * before they touch it.
 */
#include "core/settings/setting_values.h"

#include "core/time/day_number.h"

#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;
using enum EAppSettingValueSetResult;
using enum TTypeKind;

namespace {

bool is_text(const TValue &value)
{
    return value.get<QString>() || value.get<QByteArray>();
}

template <class Whole>
std::optional<Whole> whole_number(const TValue &value)
{
    // The fraction is dropped, so 3.9 gives 3. Without a number this is NAN, for which both
    // comparisons below are false, so nothing is returned.
    const long double whole = std::trunc(number_of(value).value_or(NAN));
    const bool fits =
        whole >= std::numeric_limits<Whole>::min() && whole <= std::numeric_limits<Whole>::max();
    return fits ? std::optional(Whole(whole)) : std::nullopt;
}

// What a conversion of QString makes of a text.
template <class Parse>
auto parsed(const TValue &text, Parse parse)
{
    bool is_number = false;
    const auto number = parse(tvalue_to_text(text), &is_number);
    return is_number ? std::optional(number) : std::nullopt;
}

EAppSettingValueSetResult check_element(const TValue &list, const TValue &element)
{
    // Only a dynamic array is taken, and the element's type has to be the list's own; nothing is
    // converted.
    if (list.kind() != tkDynArray)
        return valueset_badindex;
    return element.type() == list.type()->element ? valueset_ok : valueset_badtype;
}

} // namespace

std::optional<long double> number_of(const TValue &value)
{
    if (value.kind() == tkFloat)
        return value.type()->real(value.data());
    if (value.is_empty() || !value.type()->is_ordinal())
        return std::nullopt;
    const qint64 ordinal = value.type()->ordinal(value.data());
    if (value.type()->is_signed)
        return ordinal;
    // With all 64 bits set the ordinal is -1, which becomes 18446744073709551615 here.
    return quint64(ordinal);
}

QList<TValue> tvalue_list(const TValue &value)
{
    // An empty value gives a list of one empty element, an empty array a list of none.
    if (!value.is_array())
        return {value};
    QList<TValue> elements;
    for (qsizetype index = 0; index < value.length(); ++index)
        elements.append(value.item(index));
    return elements;
}

// A text has to be a number, "true" or "false": "0.5" is true, "no" gives nothing.
std::optional<bool> value_boolean(const TValue &value)
{
    if (value.is_empty())
        return false;
    if (value.kind() == tkSet)
        return value.type()->ordinal(value.data()) != 0;
    if (const std::optional<double> number = as_float(value))
        return *number != 0;
    const QString text = tvalue_to_text(value).trimmed().toLower();
    return text == "true"_L1 || text == "false"_L1 ? std::optional(text == "true"_L1) : std::nullopt;
}

bool as_boolean(const TValue &value)
{
    // Texts skip value_boolean, so "no" is true here: only an empty text, "0" and "false" are not.
    // What value_boolean leaves open is judged by its joined texts.
    if (const std::optional<bool> known = is_text(value) ? std::nullopt : value_boolean(value))
        return *known;
    const QString text = as_string(value).trimmed().toLower();
    return !text.isEmpty() && text != "0"_L1 && text != "false"_L1;
}

std::optional<qint64> as_integer(const TValue &value)
{
    if (is_text(value))
        return parsed(value, [](const QString &text, bool *ok) { return text.toLongLong(ok); });
    return whole_number<qint64>(value);
}

// An integer of -1 gives 18446744073709551615, while a float of -1 is out of range and gives
// nothing.
std::optional<quint64> as_unsigned(const TValue &value)
{
    if (is_text(value))
        return parsed(value, [](const QString &text, bool *ok) { return text.toULongLong(ok); });
    if (value.kind() == tkInteger || value.kind() == tkInt64)
        return quint64(value.type()->ordinal(value.data())); // with the bits of a negative one
    return whole_number<quint64>(value);
}

std::optional<quint64> as_bitmask(const TValue &value)
{
    // A list of 1 and 4 gives 5 and an empty array 0, but one element without a number spoils the
    // whole.
    quint64 mask = 0;
    for (const TValue &element : tvalue_list(value)) {
        const std::optional<quint64> bits = as_unsigned(element);
        if (!bits)
            return std::nullopt;
        mask |= *bits;
    }
    return mask;
}

std::optional<double> as_float(const TValue &value)
{
    if (is_text(value))
        return parsed(value, [](const QString &text, bool *ok) { return text.toDouble(ok); });
    return number_of(value);
}

std::optional<QDateTime> as_date(const TValue &value)
{
    // QDateTime counts in milliseconds, so the seconds must still fit after times 1000; 2000
    // leaves half of that range free. The test comes before as_integer is dereferenced, and a
    // number beyond it leaves the date invalid.
    constexpr qint64 most_seconds = std::numeric_limits<qint64>::max() / 2000;
    QDateTime date;
    if (is_text(value))
        date = QDateTime::fromString(tvalue_to_text(value), Qt::ISODate);
    else if (value.kind() == tkFloat)
        date = from_day_number(*as_float(value));
    else if ((value.kind() == tkInteger || value.kind() == tkInt64) &&
             std::abs(*as_float(value)) < most_seconds)
        date = QDateTime::fromSecsSinceEpoch(*as_integer(value));
    return date.isValid() ? std::optional(date) : std::nullopt;
}

std::optional<QByteArray> as_binary(const TValue &value)
{
    if (const QByteArray *bytes = value.get<QByteArray>())
        return *bytes;
    // An empty value gives no bytes rather than no result, and must not reach the loop, which asks
    // each element for its type.
    if (value.is_empty() || is_text(value))
        return as_string(value).toUtf8();
    QByteArray bytes;
    for (const TValue &element : tvalue_list(value)) {
        if (element.type()->is_managed || element.type()->is_record())
            return std::nullopt;
        bytes += tvalue_to_bytes(element);
    }
    return bytes;
}

QStringList as_string_array(const TValue &value)
{
    QStringList texts;
    for (const TValue &element : tvalue_list(value))
        if (!element.is_empty())
            texts.append(tvalue_to_text(element));
    return texts;
}

QString as_string(const TValue &value, QStringView separator)
{
    return as_string_array(value).join(separator);
}

TValue value_from_string(const TValue &like, const QString &text, const QString &separator)
{
    // Only the choice between list and text comes from the first argument, not its element type:
    // for an array of numbers too, "1,2" split at "," gives two texts.
    return like.is_array() ? TValue(text.split(separator)) : TValue(text);
}

std::optional<TValue> find_value(const TValue &array, const QString &text)
{
    // The index among the texts serves as the index in the array, which holds while
    // as_string_array skips no empty element.
    const qsizetype index = array.is_array() ? as_string_array(array).indexOf(text) : -1;
    return index < 0 ? std::nullopt : std::optional(array.item(index));
}

EAppSettingValueSetResult array_insert_value(TValue &list, const TValue &element, qsizetype index)
{
    if (const EAppSettingValueSetResult fault = check_element(list, element); fault != valueset_ok)
        return fault;
    QList<TValue> elements = tvalue_list(list);
    // The index is brought into range: with three elements, -1 inserts at the front and 9 at the
    // end.
    elements.insert(qBound(0, index, elements.size()), element);
    list = TValue::array(*list.type(), elements);
    return valueset_ok;
}

EAppSettingValueSetResult array_set_value(TValue &list, qsizetype index, const TValue &element)
{
    if (const EAppSettingValueSetResult fault = check_element(list, element); fault != valueset_ok)
        return fault;
    if (index < 0 || index >= list.length())
        return valueset_badindex;
    // Compared before the assignment, which would make both equal. The element is written even
    // when the answer is valueset_nochange.
    const bool is_same = tvalue_equals(list.item(index), element, false);
    element.type()->assign(list.type()->item(list.data(), index), element.data());
    return is_same ? valueset_nochange : valueset_ok;
}

qsizetype array_delete_values(TValue &list, const QList<qsizetype> &indexes)
{
    if (list.kind() != tkDynArray)
        return -1;
    const qsizetype length = list.length();
    QList<TValue> kept;
    // The indexes mean places in the old list, so their order, duplicates and places out of range
    // don't matter: 1, 1 and 9 for three elements remove one, and 1 is returned.
    for (qsizetype index = 0; index < length; ++index)
        if (!indexes.contains(index))
            kept.append(list.item(index));
    list = TValue::array(*list.type(), kept);
    return length - kept.size();
}

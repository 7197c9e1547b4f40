#pragma once

#include "core/types/value.h"

#include <QDateTime>
#include <QStringList>

// The value of a setting or of a choice, for code that doesn't know its type. A reader gives nothing for a
// value that can't be had in that shape.

QList<TValue> tvalue_list(const TValue &value); // the elements of an array, or else the value itself

// Wide enough for every 64-bit number, with or without a sign. Of a text it gives nothing.
std::optional<long double> number_of(const TValue &value);
std::optional<bool> value_boolean(const TValue &value); // a text has to be a number, "true" or "false"
bool as_boolean(const TValue &value);                   // any text but "0", "false" and the empty one is true
std::optional<qint64> as_integer(const TValue &value);  // a fraction is cut off
std::optional<quint64> as_unsigned(const TValue &value);
std::optional<quint64> as_bitmask(const TValue &value); // the bits of all its elements
std::optional<double> as_float(const TValue &value);
// A whole number counts seconds since 1970, and another is a day number.
std::optional<QDateTime> as_date(const TValue &value);
std::optional<QByteArray> as_binary(const TValue &value); // a text in UTF-8
QStringList as_string_array(const TValue &value);
QString as_string(const TValue &value, QStringView separator = u" ");
// The way back: a list of texts where the other value is a list.
TValue value_from_string(const TValue &like, const QString &text,
                         const QString &separator = QStringLiteral(" "));

// The first element of an array that reads so.
std::optional<TValue> find_value(const TValue &array, const QString &text);

enum class EAppSettingValueSetResult {
    valueset_ok,
    valueset_nochange,
    valueset_badtype,
    valueset_badindex, // also for a value that is no list
};

// An index beyond the list is its nearer end.
EAppSettingValueSetResult array_insert_value(TValue &list, const TValue &element, qsizetype index);
EAppSettingValueSetResult array_set_value(TValue &list, qsizetype index, const TValue &element);
// How many are gone; -1 for a value that is no list.
qsizetype array_delete_values(TValue &list, const QList<qsizetype> &indexes);

#pragma once

#include "core/types/value.h"

// Records field by field, without knowing their type.

struct TRttiDifference {
    QString field_name;
    TValue left;
    TValue right;
    int index = -1; // the caller's
};

// At most `max_count` differences; the fields of a nested record come before that record. Both values must be
// records of one type. The record's own fields are reported with `index`, and as "prefix.field".
QList<TRttiDifference> record_diff(const TValue &left, const TValue &right, qsizetype max_count,
                                   int index = -1, const QString &prefix = {});
bool records_equal(const TValue &left, const TValue &right);

// The text of a record's field or an object's property, or of one inside that: "title", "size.width",
// "size-width". Names are exact.
std::optional<QString> value_at_path(const TValue &instance, QStringView path);

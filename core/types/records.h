#pragma once

#include "core/types/value.h"

// Records field by field, without knowing their type.

struct TRttiDifference {
    QString field_name;
    TValue left;
    TValue right;
};

// At most `max_count` differences; the fields of a nested record come before that record. Both values must be
// records of one type.
QList<TRttiDifference> record_diff(const TValue &left, const TValue &right, qsizetype max_count);
bool records_equal(const TValue &left, const TValue &right);

// The text of a field, or of a field of a nested record: "title", "size.width", "size-width". Names are
// exact.
std::optional<QString> value_at_path(const TValue &record, QStringView path);

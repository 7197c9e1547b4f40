#include "core/types/records.h"

#include <algorithm>
#include <stdexcept>

using namespace Qt::StringLiterals;

QList<TRttiDifference> record_diff(const TValue &left, const TValue &right, qsizetype max_count, int index,
                                   const QString &prefix)
{
    if (left.is_empty() || !left.type()->is_record() || left.type() != right.type())
        throw std::invalid_argument("instance is not a record type");

    const QString path = prefix.isEmpty() ? QString() : prefix + u'.';
    QList<TRttiDifference> differences;
    for (const FieldInfo &field : left.type()->fields) {
        const TValue left_value(*field.type, field.in(left.data()));
        const TValue right_value(*field.type, field.in(right.data()));
        if (tvalue_to_text(left_value) == tvalue_to_text(right_value))
            continue;
        if (field.type->is_record())
            differences += record_diff(left_value, right_value, max_count - differences.size());
        if (differences.size() < max_count)
            differences.append({path + field.name, left_value, right_value, index});
        if (differences.size() >= max_count)
            break;
    }
    return differences;
}

bool records_equal(const TValue &left, const TValue &right)
{
    return record_diff(left, right, 1).isEmpty();
}

std::optional<QString> value_at_path(const TValue &record, QStringView path)
{
    if (record.is_empty() || !record.type()->is_record())
        return std::nullopt;
    const auto end = std::ranges::find_if(path, [](QChar c) { return c == u'.' || c == u'-'; });
    const QStringView name(path.begin(), end);
    for (const FieldInfo &field : record.type()->fields) {
        if (field.name != name)
            continue;
        const TValue value(*field.type, field.in(record.data()));
        return end == path.end() ? tvalue_to_text(value)
                                 : value_at_path(value, QStringView(end + 1, path.end()));
    }
    return std::nullopt;
}

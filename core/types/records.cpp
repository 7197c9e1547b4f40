/*
 * Compares two records of one type field by field, and looks up a value by a path of names. Both
 * work from the type description and recurse into nested values; a path that reaches a QObject
 * pointer goes on through Qt properties from there. Fields are compared by their text from
 * tvalue_to_text, so values with the same text count as equal.
 */
#include "core/types/records.h"

#include <QObject>
#include <QVariant>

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
        // The nested call gets only the room that is left, and neither index nor prefix. With
        // max_count 3 and two differing fields inside, the nested record itself takes the third
        // place; with 2 it is left out.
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
    // One difference settles it, so the search stops there. Throws as record_diff does when the
    // values are not records of one type.
    return record_diff(left, right, 1).isEmpty();
}

namespace {

// The first name of a path, and what follows its separator.
std::pair<QStringView, std::optional<QStringView>> split_path(QStringView path)
{
    const auto end = std::ranges::find_if(path, [](QChar c) { return c == u'.' || c == u'-'; });
    // nullopt says that the path ends with this name, while an empty rest, as after "size.", is
    // still looked up as a name.
    if (end == path.end())
        return {path, std::nullopt};
    return {QStringView(path.begin(), end), QStringView(end + 1, path.end())};
}

std::optional<QString> property_at_path(const QObject *object, QStringView path)
{
    const auto [name, rest] = split_path(path);
    const QVariant property = object ? object->property(name.toUtf8().constData()) : QVariant();
    if (!property.isValid())
        return std::nullopt;
    // A property that holds no QObject gives null here, for which the next call returns nullopt.
    return rest ? property_at_path(property.value<QObject *>(), *rest) : property.toString();
}

} // namespace

std::optional<QString> value_at_path(const TValue &instance, QStringView path)
{
    if (instance.is_empty())
        return std::nullopt;
    if (instance.kind() == TTypeKind::tkClass)
        return property_at_path(instance.type()->object(instance.data()), path);
    const auto [name, rest] = split_path(path);
    // A type without fields, such as an integer, skips the loop, so a path that goes on below a
    // number gives nullopt.
    for (const FieldInfo &field : instance.type()->fields) {
        if (field.name != name)
            continue;
        const TValue value(*field.type, field.in(instance.data()));
        return rest ? value_at_path(value, *rest) : tvalue_to_text(value);
    }
    return std::nullopt;
}

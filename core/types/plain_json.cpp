/*
 * Walks a record by its type description and moves each field between memory and JSON. read_fields
 * and write_fields go over the fields, read_value and write_value switch on the kind, and nested
 * records and lists lead back into them. Strings, enumerations, integers, floats, lists and
 * records are handled; a record passed in must have no field of another kind, such as tkSet,
 * because reaching Q_UNREACHABLE is undefined behaviour.
 */
#include "core/types/plain_json.h"

#include "core/types/enum_names.h"

#include <QJsonArray>

namespace {

void read_value(const QJsonValue &json, const TypeInfo &type, void *value)
{
    switch (type.kind) {
    case TTypeKind::tkUString:
        *static_cast<QString *>(value) = json.isString() ? json.toString() : json.toVariant().toString();
        break;
    case TTypeKind::tkEnumeration:
        // Each type has one description, so comparing addresses tells bool from the other
        // enumerations. For those an unknown name becomes 0, which set_ordinal refuses if no
        // enumerator has that value, and the field then stays as it was.
        if (&type == &type_info<bool>())
            type.set_ordinal(value, json.toBool());
        else
            type.set_ordinal(value, enum_name_to_value(type, json.toString()).value_or(0));
        break;
    case TTypeKind::tkInteger:
    case TTypeKind::tkInt64: {
        // yt-dlp writes many whole numbers with a fraction, and some flags as true.
        const double number = json.isBool() ? json.toBool() : json.toDouble();
        // toInteger gives a whole number exactly and otherwise falls back to its argument, so 3.7
        // becomes 3. The bounds keep the conversion to qint64 defined for numbers such as 1e30.
        type.set_ordinal(value, json.toInteger(qint64(qBound(-0x1p62, number, 0x1p62))));
        break;
    }
    case TTypeKind::tkFloat:
        type.set_real(value, json.toDouble());
        break;
    case TTypeKind::tkDynArray: {
        const QJsonArray items = json.toArray();
        // Emptied first so that each item starts from its default value; otherwise an old record
        // would show through where the JSON item lacks a member.
        type.resize(value, 0);
        type.resize(value, items.size());
        for (qsizetype index = 0; index < items.size(); ++index)
            read_value(items[index], *type.element, type.item(value, index));
        break;
    }
    case TTypeKind::tkRecord:
        read_fields(json.toObject(), type, value);
        break;
    default:
        Q_UNREACHABLE();
    }
}

QJsonValue write_value(const TypeInfo &type, const void *value)
{
    switch (type.kind) {
    case TTypeKind::tkUString:
        return *static_cast<const QString *>(value);
    case TTypeKind::tkEnumeration:
        if (&type == &type_info<bool>())
            return type.ordinal(value) != 0;
        return enum_value_to_name(type, type.ordinal(value));
    case TTypeKind::tkInteger:
    case TTypeKind::tkInt64:
        return type.ordinal(value);
    case TTypeKind::tkFloat:
        return double(type.real(value));
    case TTypeKind::tkDynArray: {
        QJsonArray items;
        for (qsizetype index = 0; index < type.length(value); ++index)
            items += write_value(*type.element, type.const_item(value, index));
        return items;
    }
    case TTypeKind::tkRecord: {
        QJsonObject record;
        write_fields(record, type, value);
        return record;
    }
    default:
        Q_UNREACHABLE();
    }
}

} // namespace

void read_fields(const QJsonObject &json, const TypeInfo &type, void *record)
{
    // Undefined means that the member is absent; a null member is passed on to read_value.
    for (const FieldInfo &field : type.fields)
        if (const QJsonValue member = json[field.name]; !member.isUndefined())
            read_value(member, *field.type, field.in(record));
}

void write_fields(QJsonObject &json, const TypeInfo &type, const void *record)
{
    // Members of json with other names are left alone.
    for (const FieldInfo &field : type.fields)
        json[field.name] = write_value(*field.type, field.in(record));
}

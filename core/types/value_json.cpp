/*
 * Writes typed values as JSON objects and reads them back, walking the same type description both
 * ways. Writing calls itself for elements and fields; reading hands arrays and records to
 * functions of their own, which call from_json again for what they contain. The type comes from
 * the value being filled, never from the JSON: the kinds, names and counts stored there are only
 * compared with it. Reading changes the value in place, so a failure can leave part of it changed.
 */
#include "core/types/value_json.h"

#include <QJsonArray>
#include <QVariant>

using namespace Qt::StringLiterals;

namespace {

QJsonObject to_json(const TypeInfo &type, const void *data, bool with_type)
{
    QJsonObject json;
    if (with_type)
        json["tk"_L1] = int(type.kind);

    switch (type.kind) {
    case TTypeKind::tkInteger:
    case TTypeKind::tkInt64:
    case TTypeKind::tkEnumeration:
    case TTypeKind::tkSet:
        // Stored as a signed number whatever the type, so the largest unsigned 64-bit value goes
        // out as -1 and set_ordinal gets that same -1 back.
        json["v"_L1] = type.ordinal(data);
        break;
    case TTypeKind::tkFloat:
        json["v"_L1] = double(type.real(data));
        break;
    case TTypeKind::tkLString:
        json["v"_L1] = QString::fromLatin1(*static_cast<const QByteArray *>(data)); // any byte survives
        break;
    case TTypeKind::tkUString:
        json["v"_L1] = *static_cast<const QString *>(data);
        break;
    case TTypeKind::tkWChar:
    case TTypeKind::tkVariant:
    case TTypeKind::tkClass:
    case TTypeKind::tkPointer:
        // These go out in their text form, and from_json expects just that: one character, a text,
        // or the text of a null address.
        json["v"_L1] = tvalue_to_text(TValue(type, data));
        break;
    case TTypeKind::tkArray:
    case TTypeKind::tkDynArray: {
        const qsizetype length = type.length(data);
        json["ni"_L1] = length;
        // An empty array ends here without "itk" and "v", so the reader must accept a list of
        // length 0 before it looks for them.
        if (length == 0)
            break;
        json["itk"_L1] = int(type.element->kind);
        // The items are written without a kind or type name, so the name of a record type is
        // stored once for the whole array.
        if (type.element->is_record())
            json["iqn"_L1] = QString::fromLatin1(type.element->name);
        QJsonArray items;
        for (qsizetype i = 0; i < length; ++i)
            items += to_json(*type.element, type.const_item(data, i), false);
        json["v"_L1] = items;
        break;
    }
    case TTypeKind::tkRecord: {
        if (with_type)
            json["qn"_L1] = QString::fromLatin1(type.name);
        // Lets the reader notice that the type has gained or lost fields since.
        json["nf"_L1] = qsizetype(type.fields.size());
        QJsonObject fields;
        for (const FieldInfo &field : type.fields)
            fields[field.name] = to_json(*field.type, field.in(data), with_type);
        json["v"_L1] = fields;
        break;
    }
    default:
        json["v"_L1] = QJsonValue::Null;
    }
    return json;
}

// toInteger gives back its argument where the JSON holds no whole number. Asking with two
// different ones tells a real 0 (0 and 0) from a text or 1.5 (0 and 1).
std::optional<qint64> integer(const QJsonValue &json)
{
    const qint64 number = json.toInteger(0);
    return number == json.toInteger(1) ? std::optional(number) : std::nullopt;
}

// Where a kind is stored, it must be the expected one; integers may have changed their width.
bool fits(const QJsonValue &stored_kind, TTypeKind expected)
{
    const auto is_integer = [](TTypeKind kind) {
        return kind == TTypeKind::tkInteger || kind == TTypeKind::tkInt64;
    };
    // Items of an array, and values written without types, carry no kind, which is no fault.
    if (stored_kind.isUndefined())
        return true;
    const auto kind = TTypeKind(stored_kind.toInt());
    return kind == expected || (is_integer(kind) && is_integer(expected));
}

bool from_json(const TypeInfo &type, void *data, const QJsonObject &json);

bool array_from_json(const TypeInfo &type, void *data, const QJsonObject &json)
{
    const bool is_list = type.kind == TTypeKind::tkDynArray;
    const std::optional<qint64> count = integer(json["ni"_L1]);
    if (count == 0 && is_list) {
        type.resize(data, 0);
        return true;
    }

    const TypeInfo &element = *type.element;
    const QJsonValue v = json["v"_L1];
    if (!count || !v.isArray() || !fits(json["itk"_L1], element.kind))
        return false;
    if (element.is_record() && json["iqn"_L1] != QString::fromLatin1(element.name))
        return false;
    const QJsonArray items = v.toArray();
    // An array of fixed length can't be resized, so both the stored count and the items present
    // must match it.
    if (!is_list && (*count != type.length(data) || items.size() != *count))
        return false;

    if (is_list)
        type.resize(data, 0);
    for (qsizetype i = 0; i < items.size(); ++i) {
        // The place has to exist before from_json can write into it. Growing by one item at a time
        // also means that a failure has just the last one to take back.
        if (is_list)
            type.resize(data, i + 1);
        if (!from_json(element, type.item(data, i), items[i].toObject())) {
            // With a bad third item i is 2, and the list keeps the two before it. A fixed array
            // keeps its length, with the items read so far already replaced.
            if (is_list)
                type.resize(data, i);
            return false;
        }
    }
    return true;
}

bool record_from_json(const TypeInfo &type, void *data, const QJsonObject &json)
{
    const QJsonValue v = json["v"_L1];
    if (!v.isObject())
        return false;
    const QJsonObject values = v.toObject();
    bool complete = integer(json["nf"_L1]) == qint64(type.fields.size());
    for (const FieldInfo &field : type.fields) {
        const auto stored = values.constFind(field.name);
        if (stored == values.constEnd())
            continue;
        // Reads into a copy, because from_json may have changed part of its target when it fails.
        // A list with one bad item thus leaves the whole field at its former value.
        const std::shared_ptr<void> value = field.type->create(field.in(data));
        if (from_json(*field.type, value.get(), stored->toObject()))
            field.type->assign(field.in(data), value.get());
        else
            complete = false;
    }
    return complete;
}

bool from_json(const TypeInfo &type, void *data, const QJsonObject &json)
{
    if (!fits(json["tk"_L1], type.kind))
        return false;

    const QJsonValue v = json["v"_L1];
    switch (type.kind) {
    case TTypeKind::tkInteger:
    case TTypeKind::tkInt64:
    case TTypeKind::tkEnumeration:
    case TTypeKind::tkSet: {
        const std::optional<qint64> number = integer(v);
        return number && type.set_ordinal(data, *number);
    }
    case TTypeKind::tkFloat:
        // Whole numbers count as doubles in QJsonValue too, so a stored 3 is accepted.
        if (v.isDouble())
            type.set_real(data, v.toDouble());
        return v.isDouble();
    case TTypeKind::tkLString:
        if (v.isString())
            *static_cast<QByteArray *>(data) = v.toString().toLatin1();
        return v.isString();
    case TTypeKind::tkUString:
        if (v.isString())
            *static_cast<QString *>(data) = v.toString();
        return v.isString();
    case TTypeKind::tkWChar:
        // Anything but a text turns into an empty one here and fails. So does a character that
        // takes two UTF-16 units, as a QChar holds one.
        if (v.toString().size() != 1)
            return false;
        *static_cast<QChar *>(data) = v.toString().front();
        return true;
    case TTypeKind::tkVariant:
        if (v.isString())
            *static_cast<QVariant *>(data) = v.toString();
        return v.isString();
    case TTypeKind::tkClass:
    case TTypeKind::tkPointer: // no file may say where something lies in memory
        // The null address is recognised by its text, a dollar sign and sixteen zeros. With any
        // other the value stays untouched.
        return v == tvalue_to_text(TValue(type, nullptr)) && type.set_ordinal(data, 0);
    case TTypeKind::tkArray:
    case TTypeKind::tkDynArray:
        return array_from_json(type, data, json);
    case TTypeKind::tkRecord:
        return record_from_json(type, data, json);
    default:
        return false;
    }
}

} // namespace

QJsonObject tvalue_to_json(const TValue &value, bool with_type)
{
    // An empty value has no type to dereference, so to_json gets a default-made description along
    // with a null pointer.
    static const TypeInfo nothing;
    return to_json(value.is_empty() ? nothing : *value.type(), value.data(), with_type);
}

bool tvalue_from_json(TValue &value, const QJsonObject &json)
{
    if (!value.is_empty())
        return from_json(*value.type(), value.data(), json);
    if (!fits(json["tk"_L1], TTypeKind::tkUnknown) || !json["v"_L1].isString())
        return false;
    // From here on the value has a type, and a later reading must fit a QString.
    value = TValue(json["v"_L1].toString());
    return true;
}

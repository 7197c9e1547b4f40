/*
 * Works out what saving and loading must agree on: a hash over a record's layout, the size of a
 * field, the code of an array's elements, and the type or custom storage that applies. The
 * functions keep no state and take all they need from the descriptions passed in.
 */
#include "core/streams/record_format.h"

#include "core/streams/lookup3.h"
#include "core/types/enum_names.h"

#include <algorithm>

namespace record_format {

quint32 signature(const TypeInfo &record)
{
    struct Descriptor {
        TTypeKind kind;
        TTypeKind element;
        qint32 size;
        qint32 count;

        quint32 hash(quint32 previous) const
        {
            char bytes[10] = {char(kind), char(element)};
            qToLittleEndian(size, bytes + 2);
            qToLittleEndian(count, bytes + 6);
            return hashlittle({bytes, sizeof bytes}, previous);
        }
    };

    // The number of fields is hashed first; each field's descriptor then goes in with the hash so
    // far, so their order counts too.
    Descriptor descriptor{TTypeKind::tkRecord, TTypeKind::tkUnknown, 0, qint32(record.fields.size())};
    quint32 hash = descriptor.hash(0);
    for (const FieldInfo &field : record.fields) {
        const TypeInfo &type = *field.type;
        if (type.kind == TTypeKind::tkUnknown) {
            descriptor.size = -qint32(field.offset); // the rest stays as the field before left it
        } else {
            // An unmanaged static array of four 4-byte items gives size 16 and count 4; a managed
            // type gives size 0.
            descriptor = {type.kind, type.is_array() ? type.element->kind : TTypeKind::tkUnknown,
                          type.is_managed ? 0 : qint32(type.size),
                          type.kind == TTypeKind::tkArray ? qint32(type.size / type.element->size) : 0};
        }
        hash = descriptor.hash(hash);
    }
    return hash;
}

qsizetype stored_size(const TypeInfo &record, const FieldInfo &field)
{
    if (field.type->kind != TTypeKind::tkUnknown)
        return field.type->size;
    // The field must be the element in record.fields itself, since its neighbour is found by
    // address. A last field at offset 12 in a record of 16 bytes gets 4.
    const FieldInfo *next = &field + 1;
    return (next == record.fields.data() + record.fields.size() ? record.size : next->offset) - field.offset;
}

quint8 element_code(const TypeInfo &array)
{
    return quint8(array.element->kind) | (array.element->is_managed ? managed_elements : 0);
}

bool is_storable(const TypeInfo &element)
{
    return !element.is_managed || element.kind == TTypeKind::tkRecord ||
           element.kind == TTypeKind::tkUString || element.kind == TTypeKind::tkLString;
}

std::string array_name(const TypeInfo &array)
{
    return array.kind == TTypeKind::tkArray ? "Static array" : "Dynamic array";
}

std::string not_storable(const TypeInfo &array)
{
    return enum_value_to_name(array.element->kind).toString().toStdString() + ": " + array_name(array) +
           " with this managed type is not supported";
}

const ICustomTypeStorage *storage_for(const FieldInfo &field, const CustomStorages &storages)
{
    // The first storage that handles the field wins.
    const auto found =
        std::ranges::find_if(storages, [&](const auto *storage) { return storage->handles(field); });
    return found != storages.end() ? *found : nullptr;
}

const TypeInfo &stored_record(const TypeInfo &type)
{
    return type.kind == TTypeKind::tkDynArray ? *type.element : type;
}

} // namespace record_format

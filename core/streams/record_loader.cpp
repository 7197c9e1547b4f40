/*
 * Rebuilds a record, or a list of records, in memory from a stream. The outer header is checked
 * part by part, then the content is read whole, compared with its digest if there is one, and
 * decoded by a Loader that walks the type descriptions alongside the bytes. Names or places pick
 * the fields, depending on how the content was stored. Strict mode refuses differences in size,
 * count and nested name that lenient mode can often absorb. Reads move the stream on, so their
 * order must match the order of writing.
 */
#include "core/streams/blocks.h"
#include "core/streams/record_format.h"
#include "core/streams/stream_text.h"
#include "core/types/enum_names.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QVariant>

#include <algorithm>

namespace {

using namespace record_format;
using enum ERTTISaveOption;

// Loaded bytes may hold anything, but a bool or an enumeration has only the values that have a name.
void check_enumerations(const TypeInfo &type, const void *data)
{
    if (type.kind == TTypeKind::tkEnumeration && enum_value_to_name(type, type.ordinal(data)).isEmpty())
        throw ERecordLoaderError(type.name.toStdString() + " has no value " +
                                 std::to_string(type.ordinal(data)));
    // The saver stores zeros in place of an address, so any other value ends the load.
    if (type.is_address() && type.ordinal(data) != 0)
        throw ERecordLoaderError("A stored address points nowhere");
    for (const FieldInfo &field : type.fields)
        check_enumerations(*field.type, field.in(data));
    if (type.is_array())
        for (qsizetype i = 0; i < type.length(data); ++i)
            check_enumerations(*type.element, type.const_item(data, i));
}

QString read_text(QIODevice &in)
{
    // One byte for the kind comes before the text; it is checked here because string_read is told
    // which kind to expect.
    const auto kind = read_little<quint8>(in);
    if (kind != utf8_text && kind != utf16_text)
        throw ERecordLoaderError("Unknown string character format");
    return string_read(in, kind);
}

QByteArray read_content(QIODevice &in)
try {
    return read_rbs(in);
} catch (const EReadError &) {
    throw ERecordLoaderError("Incomplete save data");
}

class Loader {
public:
    Loader(QIODevice &in, bool names, bool strict, const CustomStorages &storages)
        : in_(in), names_(names), strict_(strict), storages_(storages)
    {
    }

    void record(const TypeInfo &type, void *data, quint64 stored_fields)
    {
        if (!type.is_managed)
            return bytes(type, data, type.size);
        if (stored_fields == 0) // a list of nothing could be of any length
            throw ERecordLoaderError("A Field is missing");
        for (quint64 i = 0; i < stored_fields; ++i) {
            const auto header = read_little<quint8>(in_);
            const FieldInfo *field = find_field(type, i);
            if (!field)
                throw ERecordLoaderError("A Field is missing");
            // The top bit tells of a custom payload and is masked off: 0x85 is kind 5 with a
            // payload.
            if (field->type->kind != TTypeKind(header & ~custom_payload))
                throw ERecordLoaderError("field type kind doesn't match");
            // The stored bit decides, not the storages given: a field saved without it is read as
            // a plain value even if a storage would handle it now.
            if (!(header & custom_payload))
                value(*field->type, field->in(data), stored_size(type, *field));
            else if (const ICustomTypeStorage *custom = storage_for(*field, storages_))
                custom->load(in_, type, data, *field);
            else
                throw ERecordLoaderError("Custom storage not found");
        }
    }

    void list(const TypeInfo &type, void *data, quint64 stored_fields)
    {
        const quint64 length = array_descriptor(type);
        items(type, data, length, [&](void *item) { record(*type.element, item, stored_fields); });
    }

private:
    // By the name that is stored, or else by its place.
    const FieldInfo *find_field(const TypeInfo &type, quint64 index)
    {
        // A name that is not found leaves index at fields.size(), which gives nullptr below, as
        // does a place beyond the last field.
        if (names_) {
            const QString name = read_text(in_);
            index = std::ranges::find_if(type.fields,
                                         [&](const FieldInfo &field) {
                                             return field.name.compare(name, Qt::CaseInsensitive) == 0;
                                         }) -
                    type.fields.begin();
        }
        return index < type.fields.size() ? &type.fields[index] : nullptr;
    }

    // A value that was stored with another size keeps its low bytes.
    void bytes(const TypeInfo &type, void *data, qsizetype size)
    {
        const QByteArray stored = read_ebml_rbs(in_);
        if (strict_ && stored.size() != size)
            throw ERecordLoaderError("Record size doesn't match");
        // Clearing first gives a value to bytes that were not stored. In lenient mode two bytes 01
        // 02 read into four become 01 02 00 00, while four read into two keep the first two.
        std::memset(data, 0, size);
        std::memcpy(data, stored.data(), std::min(stored.size(), size));
        check_enumerations(type, data);
    }

    void value(const TypeInfo &type, void *data, qsizetype size)
    {
        switch (type.kind) {
        case TTypeKind::tkLString:
            *static_cast<QByteArray *>(data) = read_ebml_rbs(in_);
            return;
        case TTypeKind::tkUString:
            *static_cast<QString *>(data) = read_text(in_);
            return;
        case TTypeKind::tkVariant:
            *static_cast<QVariant *>(data) = read_text(in_);
            return;
        case TTypeKind::tkArray:
        case TTypeKind::tkDynArray: {
            const qint64 end = mark_read<quint32>(in_);
            array(type, data);
            return leave_block(end, "data read size mismatch");
        }
        case TTypeKind::tkRecord: {
            if (read_little<quint8>(in_) != quint8(type.is_managed))
                throw ERecordLoaderError("Record management mismatch");
            if (!type.is_managed)
                return bytes(type, data, size);
            const qint64 end = mark_read<quint32>(in_);
            // record_head is an argument, so it reads the name and the count before record() reads
            // the first field.
            record(type, data, record_head(type, "Record name mismatch"));
            return leave_block(end, "Record data size mismatch");
        }
        // Nothing but the field header was stored for these, so nothing is read and the instance
        // keeps what it had.
        case TTypeKind::tkClass:
        case TTypeKind::tkPointer:
            return;
        default:
            return bytes(type, data, size);
        }
    }

    // Gives the number of fields that follow for each record.
    quint64 record_head(const TypeInfo &type, const char *other_name)
    {
        // The name is read whenever names are in use, and strict_ is tested last; otherwise
        // lenient mode would leave the text unread and take it for the field count.
        if (names_ && read_text(in_).compare(QLatin1StringView(type.name), Qt::CaseInsensitive) != 0 &&
            strict_)
            throw ERecordLoaderError(other_name);
        const quint64 fields = read_ebml(in_);
        if (strict_ && fields != type.fields.size())
            throw ERecordLoaderError("Number of subfields mismatch");
        return fields;
    }

    // Gives the number of items.
    quint64 array_descriptor(const TypeInfo &type)
    {
        // XOR leaves the bits that differ. 0x85 against 0x05 gives 0x80, a difference in
        // management alone; 0x84 against 0x05 gives 0x81, another type of item.
        const quint8 difference = read_little<quint8>(in_) ^ element_code(type);
        if (difference != 0)
            throw ERecordLoaderError(array_name(type) + (difference == managed_elements
                                                             ? " item management mismatch"
                                                             : " item type mismatch"));
        if (read_little<quint8>(in_) != 1)
            throw ERecordLoaderError(array_name(type) + " number of dimensions mismatch");
        const quint64 item_size = read_ebml(in_);
        // Items that are stored as they lie in memory must have the size they have here.
        if ((strict_ || !type.element->is_managed) && item_size != quint64(type.element->size))
            throw ERecordLoaderError(array_name(type) + " item size mismatch");
        return read_ebml(in_);
    }

    template <class Read>
    void items(const TypeInfo &type, void *data, quint64 length, const Read &read)
    {
        // A static array takes no more items than it has room for; if fewer were stored, the rest
        // stay as they were. A dynamic array is emptied first, so no old item survives.
        if (type.kind == TTypeKind::tkArray)
            length = std::min(length, quint64(type.length(data)));
        else
            type.resize(data, 0);
        for (quint64 i = 0; i < length; ++i) {
            if (type.kind == TTypeKind::tkDynArray)
                type.resize(data, qsizetype(i + 1)); // one by one: the length is a claim
            read(type.item(data, qsizetype(i)));
        }
    }

    void array(const TypeInfo &type, void *data)
    {
        const quint64 length = array_descriptor(type);
        if (strict_ && type.kind == TTypeKind::tkArray && length != quint64(type.length(data)))
            throw ERecordLoaderError("Static array item size mismatch");

        const TypeInfo &element = *type.element;
        if (!is_storable(element))
            throw ERecordLoaderError(not_storable(type));
        if (!element.is_managed)
            return plain_items(type, data, length);
        if (element.kind == TTypeKind::tkRecord) {
            const quint64 fields = record_head(element, "Name of record item mismatch");
            return items(type, data, length, [&](void *item) { record(element, item, fields); });
        }
        // One kind applies to all texts of the array, and it is stored only if there are any, so
        // an empty array must not read it.
        const quint8 text_kind = length > 0 ? read_little<quint8>(in_) : 0;
        // UTF-16 is valid for QString items only; byte strings carry the UTF-8 mark.
        if (length > 0 && text_kind != utf8_text &&
            (text_kind != utf16_text || element.kind != TTypeKind::tkUString))
            throw ERecordLoaderError("Invalid character type in stored string");
        items(type, data, length, [&](void *item) {
            if (element.kind == TTypeKind::tkUString)
                *static_cast<QString *>(item) = string_read(in_, text_kind);
            else
                *static_cast<QByteArray *>(item) = read_ebml_rbs(in_);
        });
    }

    void plain_items(const TypeInfo &type, void *data, quint64 length)
    {
        const auto item_size = quint64(type.element->size);
        // Dividing what is left avoids an overflow in length * item_size, and the check comes
        // before resize so that a false length allocates nothing. With 100 bytes left and items of
        // 8, a length of 12 passes and 13 does not.
        if (length > quint64(in_.bytesAvailable()) / item_size)
            throw ERecordLoaderError("Incomplete save data");
        if (type.kind == TTypeKind::tkDynArray)
            type.resize(data, qsizetype(length));
        if (const quint64 count = std::min(length, quint64(type.length(data))); count > 0)
            check_read(in_, type.item(data, 0), qint64(count * item_size));
        check_enumerations(type, data);
    }

    void leave_block(qint64 end, const char *other_size)
    {
        // mark_goto runs in lenient mode too, since it stands first in the condition; only the
        // error is reserved for strict mode.
        if (mark_goto(in_, end) && strict_)
            throw ERecordLoaderError(other_size);
    }

    QIODevice &in_;
    const bool names_;
    const bool strict_;
    const CustomStorages &storages_;
};

} // namespace

void load_record_from_stream(const TypeInfo &type, void *instance, QIODevice &stream,
                             ERTTISaveOptions options, const CustomStorages &storages)
{
    const TypeInfo &record = stored_record(type);
    const bool strict = options.contains(rso_strict_mode);

    if (check_read(stream, magic.size()) != magic)
        throw ERecordLoaderError("signature doesn't match");
    const auto stored_fields = read_little<quint16>(stream);
    if (strict && stored_fields != record.fields.size())
        throw ERecordLoaderError("Number of fields doesn't match");
    const auto storage = read_little<quint8>(stream);
    if (storage != with_signature && storage != with_names)
        throw ERecordLoaderError("Unhandled storage type");
    const auto has_hash = read_little<quint8>(stream);
    if (has_hash > 1)
        throw ERecordLoaderError("Unknown hash type");

    // The signature covers the kinds and sizes of the fields, so it must agree in lenient mode
    // too. For content with field names, the record's name is compared instead.
    if (storage == with_signature && read_big<quint32>(stream) != signature(record))
        throw ERecordLoaderError("record signature doesn't match");
    if (storage == with_names &&
        read_text(stream).compare(QLatin1StringView(record.name), Qt::CaseInsensitive))
        throw ERecordLoaderError("record type name doesn't match");

    const QByteArray digest = has_hash ? check_read(stream, 16) : QByteArray();
    QByteArray content = read_content(stream);
    if (has_hash && QCryptographicHash::hash(content, QCryptographicHash::Md5) != digest)
        throw ERecordLoaderError("Hash of data doesn't match");

    // Decoding from a buffer keeps a wrong length inside the content from reading on into the rest
    // of the stream. The loader writes straight into the instance, so an exception from here on
    // can leave it partly filled.
    QBuffer buffer(&content);
    buffer.open(QIODevice::ReadOnly);
    Loader loader(buffer, storage == with_names, strict, storages);
    // stored_record returns the type itself unless it is a dynamic array, so comparing addresses
    // tells a record from a list.
    if (&record == &type)
        loader.record(record, instance, stored_fields);
    else
        loader.list(type, instance, stored_fields);
}

/*
 * Saves a record, or a list of records, to a stream and loads it again, guided by type
 * descriptions instead of code for each type. Saver and Loader mirror each other, so a change to
 * what one writes needs the same change in what the other reads. The content passes through a
 * buffer in memory; the functions at the end write and check the header around it. Unmanaged
 * values travel as the bytes they have in memory, managed ones field by field or item by item.
 * Strict mode refuses some differences that lenient mode absorbs.
 */
#include "core/streams/record_store.h"

#include "core/streams/blocks.h"
#include "core/streams/lookup3.h"
#include "core/streams/stream_text.h"

#include <QBuffer>
#include <QCryptographicHash>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using enum ERTTISaveOption;

constexpr QByteArrayView magic = "RECH";
// What follows the header's hash flag depends on this value: the 4-byte signature here, the
// record's name for with_names.
constexpr quint8 with_signature = 1;
constexpr quint8 with_names = 2;
constexpr quint8 managed_elements = 0x80;

// The shape of a type: records whose signatures agree can read each other's blocks.
quint32 signature(const TypeInfo &record)
{
    struct Descriptor {
        TTypeKind kind;
        TTypeKind element;
        qint32 size;
        qint32 count;

        // Two bytes of kinds, then size at 2 and count at 6, both little-endian whatever the
        // platform. The previous hash is the initial value, so the order of descriptors changes
        // the result.
        quint32 hash(quint32 previous) const
        {
            char bytes[10] = {char(kind), char(element)};
            qToLittleEndian(size, bytes + 2);
            qToLittleEndian(count, bytes + 6);
            return hashlittle({bytes, sizeof bytes}, previous);
        }
    };

    Descriptor descriptor{TTypeKind::tkRecord, TTypeKind::tkUnknown, 0, qint32(record.fields.size())};
    quint32 hash = descriptor.hash(0);
    for (const FieldInfo &field : record.fields) {
        const TypeInfo &type = *field.type;
        if (type.kind == TTypeKind::tkUnknown) {
            descriptor.size = -qint32(field.offset); // the rest stays as the field before left it
        } else {
            // An unmanaged static array of five 2-byte items gives size 10 and count 5. For a
            // dynamic array count stays 0, since its length belongs to the value, not the type.
            descriptor = {type.kind, type.is_array() ? type.element->kind : TTypeKind::tkUnknown,
                          type.is_managed ? 0 : qint32(type.size),
                          type.kind == TTypeKind::tkArray ? qint32(type.size / type.element->size) : 0};
        }
        hash = descriptor.hash(hash);
    }
    return hash;
}

// Bytes without a description reach to the next field.
qsizetype stored_size(const TypeInfo &record, const FieldInfo &field)
{
    if (field.type->kind != TTypeKind::tkUnknown)
        return field.type->size;
    // The next field is found by address, so field must be an element of record.fields and not a
    // copy. A field at offset 4 followed by one at offset 16 gets 12 bytes; the last one gets all
    // up to the end of the record.
    const FieldInfo *next = &field + 1;
    return (next == record.fields.data() + record.fields.size() ? record.size : next->offset) - field.offset;
}

quint8 element_code(const TypeInfo &array)
{
    return quint8(array.element->kind) | (array.element->is_managed ? managed_elements : 0);
}

bool is_storable(const TypeInfo &element)
{
    // Managed elements need a branch of their own in Saver::managed_item and in Loader::array, so
    // a kind added here must be added there too.
    return !element.is_managed || element.kind == TTypeKind::tkRecord ||
           element.kind == TTypeKind::tkUString || element.kind == TTypeKind::tkLString;
}

class Saver {
public:
    Saver(QIODevice &out, ERTTISaveOptions options)
        : out_(out), utf8_(options.contains(rso_utf8_strings)), names_(options.contains(rso_use_field_names))
    {
    }

    void text(QStringView text)
    {
        // A single text carries its kind in front; texts in an array share one, which is why
        // managed_item calls text_content instead.
        write_little(out_, text_kind());
        text_content(text);
    }

    void record(const TypeInfo &type, const void *data)
    {
        // No field headers or names here: the whole record is one block with its size in front.
        if (!type.is_managed)
            return bytes(data, type.size);
        for (const FieldInfo &field : type.fields) {
            write_little(out_, quint8(field.type->kind));
            if (names_)
                text(QString(field.name));
            value(*field.type, field.in(data), stored_size(type, field));
        }
    }

    void array_descriptor(const TypeInfo &type, const void *data)
    {
        constexpr quint8 dimensions = 1;
        write_little(out_, element_code(type));
        write_little(out_, dimensions);
        write_ebml_signed(out_, type.element->size);
        write_ebml(out_, type.length(data));
    }

private:
    quint8 text_kind() const { return utf8_ ? utf8_text : utf16_text; }

    void text_content(QStringView text)
    {
        if (utf8_)
            return write_ebml_str(out_, text);
        write_ebml_signed(out_, text.size());
        write_as_string(out_, text);
    }

    void bytes(const void *data, qsizetype size)
    {
        write_ebml_rbs(out_, {static_cast<const char *>(data), size});
    }

    void value(const TypeInfo &type, const void *data, qsizetype size)
    {
        switch (type.kind) {
        case TTypeKind::tkLString:
            return write_ebml_rbs(out_, *static_cast<const QByteArray *>(data));
        case TTypeKind::tkUString:
            return text(*static_cast<const QString *>(data));
        case TTypeKind::tkArray:
        case TTypeKind::tkDynArray: {
            const qint64 start = mark_start<quint32>(out_);
            array_descriptor(type, data);
            array_items(type, data);
            return mark_end<quint32>(out_, start);
        }
        case TTypeKind::tkRecord: {
            // The flag tells the loader which form follows: 0 for one block of bytes, 1 for a
            // block with a head and fields.
            write_little(out_, quint8(type.is_managed));
            if (!type.is_managed)
                return record(type, data);
            const qint64 start = mark_start<quint32>(out_);
            record_head(type);
            record(type, data);
            return mark_end<quint32>(out_, start);
        }
        default:
            return bytes(data, size);
        }
    }

    void record_head(const TypeInfo &type)
    {
        if (names_)
            text(QString::fromLatin1(type.name));
        write_ebml_signed(out_, qint64(type.fields.size()));
    }

    void array_items(const TypeInfo &type, const void *data)
    {
        const TypeInfo &element = *type.element;
        // Thrown after the descriptor has been written, but that went to the content buffer, so
        // the caller's stream gets nothing.
        if (!is_storable(element))
            throw ERecordSaverError("an array of this managed type is not supported");
        const qsizetype length = type.length(data);
        if (!element.is_managed) {
            if (length > 0)
                check_write(out_,
                            {static_cast<const char *>(type.const_item(data, 0)), length * element.size});
            return;
        }
        // The head is written once even for an empty array, while the kind of text is left out
        // then; the loader follows the same rule.
        if (element.kind == TTypeKind::tkRecord)
            record_head(element);
        else if (length > 0)
            write_little(out_, element.kind == TTypeKind::tkUString ? text_kind() : utf8_text);
        for (qsizetype i = 0; i < length; ++i)
            managed_item(element, type.const_item(data, i));
    }

    void managed_item(const TypeInfo &type, const void *data)
    {
        if (type.kind == TTypeKind::tkRecord)
            record(type, data);
        else if (type.kind == TTypeKind::tkUString)
            text_content(*static_cast<const QString *>(data));
        else
            write_ebml_rbs(out_, *static_cast<const QByteArray *>(data));
    }

    QIODevice &out_;
    const bool utf8_;
    const bool names_;
};

// Loaded bytes may hold anything, but a bool has only two values.
void check_booleans(const TypeInfo &type, const void *data)
{
    // A bool holding another value than 0 or 1 is undefined behaviour in C++. The test compares
    // addresses, so it relies on a single TypeInfo object for bool; the recursion below reaches
    // bools inside records and arrays.
    if (&type == &type_info<bool>() && type.ordinal(data) > 1)
        throw ERecordLoaderError("a Boolean is neither true nor false");
    for (const FieldInfo &field : type.fields)
        check_booleans(*field.type, field.in(data));
    if (type.is_array())
        for (qsizetype i = 0; i < type.length(data); ++i)
            check_booleans(*type.element, type.const_item(data, i));
}

class Loader {
public:
    Loader(QIODevice &in, bool names, bool strict) : in_(in), names_(names), strict_(strict) {}

    void record(const TypeInfo &type, void *data, quint64 stored_fields)
    {
        if (!type.is_managed)
            return bytes(type, data, type.size);
        if (stored_fields == 0) // a list of nothing could be of any length
            throw ERecordLoaderError("A Field is missing");
        // Runs over the fields that were stored, not those of the type. In lenient mode a record
        // may lack some; these keep the value that the instance had.
        for (quint64 i = 0; i < stored_fields; ++i) {
            const auto kind = TTypeKind(read_little<quint8>(in_));
            const FieldInfo *field = find_field(type, i);
            if (!field)
                throw ERecordLoaderError("A Field is missing");
            if (field->type->kind != kind)
                throw ERecordLoaderError("field type kind doesn't match");
            value(*field->type, field->in(data), stored_size(type, *field));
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
        // Without a match find_if gives the end, so index becomes fields.size() and the result
        // nullptr; the same test catches a place beyond the last field.
        if (names_) {
            const QString name = string_read(in_);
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
        // In lenient mode sizes may differ: stored bytes 07 00 go into four as 07 00 00 00, and
        // four bytes 07 00 00 00 go into two as 07 00.
        std::memset(data, 0, size);
        std::memcpy(data, stored.data(), std::min(stored.size(), size));
        check_booleans(type, data);
    }

    void value(const TypeInfo &type, void *data, qsizetype size)
    {
        switch (type.kind) {
        case TTypeKind::tkLString:
            *static_cast<QByteArray *>(data) = read_ebml_rbs(in_);
            return;
        case TTypeKind::tkUString:
            *static_cast<QString *>(data) = string_read(in_);
            return;
        case TTypeKind::tkArray:
        case TTypeKind::tkDynArray: {
            const qint64 end = mark_read<quint32>(in_);
            array(type, data);
            return leave_block(end);
        }
        case TTypeKind::tkRecord: {
            if (read_little<quint8>(in_) != quint8(type.is_managed))
                throw ERecordLoaderError("Record management mismatch");
            if (!type.is_managed)
                return bytes(type, data, size);
            const qint64 end = mark_read<quint32>(in_);
            // The call to record_head finishes before record() starts, so name and count are read
            // ahead of the first field.
            record(type, data, record_head(type));
            return leave_block(end);
        }
        default:
            return bytes(type, data, size);
        }
    }

    // Gives the number of fields that follow for each record.
    quint64 record_head(const TypeInfo &type)
    {
        // strict_ is tested last so that the name is read in both modes; left unread, it would be
        // taken for the field count.
        if (names_ && string_read(in_).compare(QLatin1StringView(type.name), Qt::CaseInsensitive) != 0 &&
            strict_)
            throw ERecordLoaderError("Record name mismatch");
        const quint64 fields = read_ebml(in_);
        if (strict_ && fields != type.fields.size())
            throw ERecordLoaderError("Number of subfields mismatch");
        return fields;
    }

    // Gives the number of items.
    quint64 array_descriptor(const TypeInfo &type)
    {
        if (read_little<quint8>(in_) != element_code(type))
            throw ERecordLoaderError("array item type mismatch");
        if (read_little<quint8>(in_) != 1)
            throw ERecordLoaderError("array number of dimensions mismatch");
        const quint64 item_size = read_ebml(in_);
        // Items that are stored as they lie in memory must have the size they have here.
        if ((strict_ || !type.element->is_managed) && item_size != quint64(type.element->size))
            throw ERecordLoaderError("array item size mismatch");
        return read_ebml(in_);
    }

    template <class Read>
    void items(const TypeInfo &type, void *data, quint64 length, const Read &read)
    {
        // In lenient mode a stored length of 10 for a static array of 4 reads 4 items, and a
        // stored 2 leaves the last two as they were. A dynamic array loses its old items first.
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
            throw ERecordLoaderError("array length mismatch");

        const TypeInfo &element = *type.element;
        if (!is_storable(element))
            throw ERecordLoaderError("an array of this managed type is not supported");
        if (!element.is_managed)
            return plain_items(type, data, length);
        if (element.kind == TTypeKind::tkRecord) {
            const quint64 fields = record_head(element);
            return items(type, data, length, [&](void *item) { record(element, item, fields); });
        }
        const quint8 text_kind = length > 0 ? read_little<quint8>(in_) : 0;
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
        // The division cannot overflow as length * item_size could. With 50 bytes left and items
        // of 4, a length of 12 passes and 13 is refused, before any memory is taken for it.
        if (length > quint64(in_.bytesAvailable()) / item_size)
            throw ERecordLoaderError("Incomplete save data");
        if (type.kind == TTypeKind::tkDynArray)
            type.resize(data, qsizetype(length));
        // For a static array length may exceed the room, and the bytes beyond it are left to
        // leave_block. With no items there is no item 0 to point at.
        if (const quint64 count = std::min(length, quint64(type.length(data))); count > 0)
            check_read(in_, type.item(data, 0), qint64(count * item_size));
        check_booleans(type, data);
    }

    void leave_block(qint64 end)
    {
        // mark_goto comes first so that it runs in both modes; lenient mode goes on from there
        // without an error.
        if (mark_goto(in_, end) && strict_)
            throw ERecordLoaderError("data read size mismatch");
    }

    QIODevice &in_;
    const bool names_;
    const bool strict_;
};

// Returns the very object it was given for anything but a dynamic array; saving and loading
// compare addresses to tell a record from a list.
const TypeInfo &stored_record(const TypeInfo &type)
{
    return type.kind == TTypeKind::tkDynArray ? *type.element : type;
}

} // namespace

void save_record_to_stream(const TypeInfo &type, const void *instance, QIODevice &stream,
                           ERTTISaveOptions options)
{
    const TypeInfo &record = stored_record(type);
    if (!record.is_record())
        throw ERecordSaverError("Unsupported type");

    // Built in memory first, as the digest precedes the content in the stream. If the Saver throws
    // meanwhile, nothing has been written to the stream.
    QBuffer content;
    content.open(QIODevice::WriteOnly);
    Saver saver(content, options);
    if (&record == &type) {
        saver.record(record, instance);
    } else {
        // The descriptor gives the number of records; their number of fields is in the header
        // below, so they need no head of their own.
        saver.array_descriptor(type, instance);
        for (qsizetype i = 0; i < type.length(instance); ++i)
            saver.record(record, type.const_item(instance, i));
    }

    const bool has_names = options.contains(rso_use_field_names);
    const bool has_hash = options.contains(rso_add_hash);
    check_write(stream, magic);
    write_little(stream, quint16(record.fields.size()));
    write_little(stream, has_names ? with_names : with_signature);
    write_little(stream, quint8(has_hash));
    // This Saver writes to the stream itself, so the name gets its kind byte and follows
    // rso_utf8_strings like the texts inside.
    if (has_names)
        Saver(stream, options).text(QString::fromLatin1(record.name));
    else
        write_big(stream, signature(record));
    if (has_hash)
        check_write(stream, QCryptographicHash::hash(content.data(), QCryptographicHash::Md5));
    write_rbs(stream, content.data());
}

void load_record_from_stream(const TypeInfo &type, void *instance, QIODevice &stream,
                             ERTTISaveOptions options)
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

    // Both tests read only if their kind of storage applies, as the && stops before the read.
    // Neither depends on strict mode.
    if (storage == with_signature && read_big<quint32>(stream) != signature(record))
        throw ERecordLoaderError("record signature doesn't match");
    if (storage == with_names &&
        string_read(stream).compare(QLatin1StringView(record.name), Qt::CaseInsensitive))
        throw ERecordLoaderError("record type name doesn't match");

    // An MD5 digest has 16 bytes. It is compared before the instance is touched.
    const QByteArray digest = has_hash ? check_read(stream, 16) : QByteArray();
    QByteArray content = read_rbs(stream);
    if (has_hash && QCryptographicHash::hash(content, QCryptographicHash::Md5) != digest)
        throw ERecordLoaderError("Hash of data doesn't match");

    // The buffer works on content without copying it, so content must stay alive and unchanged
    // while the loader runs. The loader fills the instance directly: an exception can leave it
    // half loaded.
    QBuffer buffer(&content);
    buffer.open(QIODevice::ReadOnly);
    Loader loader(buffer, storage == with_names, strict);
    if (&record == &type)
        loader.record(record, instance, stored_fields);
    else
        loader.list(type, instance, stored_fields);
}

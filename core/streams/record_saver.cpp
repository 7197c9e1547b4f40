/*
 * Writes a record, or a list of records, as a header followed by one block of content. The content
 * is built in memory by a Saver that follows the type descriptions: an unmanaged value goes out as
 * a copy of its bytes, a managed one field by field or item by item. Custom storages may take over
 * single fields. The header then gets the field count, the way fields are identified and, on
 * request, a digest of the finished content.
 */
#include "core/streams/blocks.h"
#include "core/streams/record_format.h"
#include "core/streams/stream_text.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QVariant>

#include <algorithm>

namespace {

using namespace record_format;
using enum ERTTISaveOption;

// Copies a value that lies in one piece without its padding, which may hold anything that was in memory.
void copy_content(const TypeInfo &type, const void *data, char *target)
{
    // A float wider than this, such as a 16-byte long double on x86-64, has its first 10 bytes
    // copied; the rest is padding and stays zero.
    constexpr qsizetype extended_size = 10;
    if (type.is_record()) {
        for (const FieldInfo &field : type.fields)
            copy_content(*field.type, field.in(data), target + field.offset);
    } else if (type.is_array()) {
        for (qsizetype i = 0; i < type.length(data); ++i)
            copy_content(*type.element, type.const_item(data, i), target + i * type.element->size);
    } else if (!type.is_address()) { // which means nothing to whoever reads it
        std::memcpy(target, data,
                    type.kind == TTypeKind::tkFloat ? std::min(type.size, extended_size) : type.size);
    }
}

QByteArray content_bytes(const TypeInfo &type, const void *data, qsizetype size)
{
    // Starting from zeros matters: copy_content skips padding and addresses, so equal values give
    // equal bytes and the same digest.
    QByteArray bytes(size, '\0');
    copy_content(type, data, bytes.data());
    return bytes;
}

class Saver {
public:
    Saver(QIODevice &out, ERTTISaveOptions options, const CustomStorages &storages)
        : out_(out),
          utf8_(options.contains(rso_utf8_strings)),
          names_(options.contains(rso_use_field_names)),
          storages_(storages)
    {
    }

    void text(QStringView text)
    {
        write_little(out_, text_kind());
        text_content(text);
    }

    void record(const TypeInfo &type, const void *data)
    {
        if (!type.is_managed)
            return write_ebml_rbs(out_, content_bytes(type, data, type.size));
        for (const FieldInfo &field : type.fields) {
            const ICustomTypeStorage *custom = storage_for(field, storages_);
            // The top bit tells the loader to look for a custom storage, so the kinds themselves
            // must stay below 0x80.
            write_little<quint8>(out_, quint8(field.type->kind) | (custom ? custom_payload : 0));
            if (names_)
                text(QString(field.name));
            if (custom)
                custom->save(out_, type, data, field, utf8_);
            else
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
        // Counted in UTF-16 units, so a character outside the basic plane counts as two.
        write_ebml_signed(out_, text.size());
        write_as_string(out_, text);
    }

    void value(const TypeInfo &type, const void *data, qsizetype size)
    {
        switch (type.kind) {
        case TTypeKind::tkLString:
            return write_ebml_rbs(out_, *static_cast<const QByteArray *>(data));
        case TTypeKind::tkUString:
            return text(*static_cast<const QString *>(data));
        case TTypeKind::tkVariant:
            return text(static_cast<const QVariant *>(data)->toString());
        case TTypeKind::tkArray:
        case TTypeKind::tkDynArray: {
            // The loader opens this block with mark_read<quint32>, so the width must stay the same
            // there and in mark_end.
            const qint64 start = mark_start<quint32>(out_);
            array_descriptor(type, data);
            array_items(type, data);
            return mark_end<quint32>(out_, start);
        }
        case TTypeKind::tkRecord: {
            write_little(out_, quint8(type.is_managed));
            if (!type.is_managed)
                return record(type, data);
            const qint64 start = mark_start<quint32>(out_);
            record_head(type);
            record(type, data);
            return mark_end<quint32>(out_, start);
        }
        // An address means nothing to another process, so the field is left with its header alone.
        case TTypeKind::tkClass:
        case TTypeKind::tkPointer:
            return;
        default:
            return write_ebml_rbs(out_, content_bytes(type, data, size));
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
        if (!is_storable(element))
            throw ERecordSaverError(not_storable(type));
        const qsizetype length = type.length(data);
        // No length goes first: the descriptor has already given the count and the item size, so
        // three items of 8 bytes are just 24 bytes.
        if (!element.is_managed)
            return check_write(out_, content_bytes(type, data, length * element.size));
        // Name and field count, or the kind of text, are stored once for the whole array. Byte
        // strings are marked utf8_text whatever the options.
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
    const CustomStorages &storages_;
};

} // namespace

void save_record_to_stream(const TypeInfo &type, const void *instance, QIODevice &stream,
                           ERTTISaveOptions options, const CustomStorages &storages)
{
    const TypeInfo &record = stored_record(type);
    if (!record.is_record())
        throw ERecordSaverError("Unsupported type");

    // The digest stands before the content, so the content must be finished first. An exception
    // while it is built also leaves the stream untouched.
    QBuffer content;
    content.open(QIODevice::WriteOnly);
    Saver saver(content, options, storages);
    if (&record == &type) {
        saver.record(record, instance);
    } else {
        // Records of a list have no head of their own; the field count in the header serves them
        // all.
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
    // A second Saver writes the name to the stream itself, not to the buffer, in the same kind of
    // text.
    if (has_names)
        Saver(stream, options, storages).text(QString::fromLatin1(record.name));
    else
        write_big(stream, signature(record));
    if (has_hash)
        check_write(stream, QCryptographicHash::hash(content.data(), QCryptographicHash::Md5));
    write_rbs(stream, content.data());
}

/*
 * Puts typed values into words, compares them and hands out their raw bytes. The helpers take a
 * type description and an untyped pointer, switch on the kind, and call themselves for the
 * elements of arrays and the fields of records. The functions after them unpack a TValue and deal
 * with an empty one first, because the helpers dereference the type unchecked. Comparison leans on
 * the text form: a value of another kind is often turned into text and then, if need be, into a
 * number.
 */
#include "core/types/value.h"

#include "core/types/enum_names.h"

#include <QVariant>

using namespace Qt::StringLiterals;

namespace {

// A quote inside is doubled, so a"b becomes "a""b" and the end of an item stays recognisable. The
// text comes by value because replace changes it in place.
QString quoted(QString text)
{
    return u'"' + text.replace(u'"', u"\"\""_s) + u'"';
}

// Array elements are written without their kind, which stands once before the first of them.
// Record fields may differ in kind, so with_type is passed on to them.
QString to_text(const TypeInfo &type, const void *data, bool with_type)
{
    QString text;
    if (with_type)
        text = u'@' + enum_value_to_name(type.kind) + u':';

    switch (type.kind) {
    case TTypeKind::tkInteger:
    case TTypeKind::tkInt64:
    case TTypeKind::tkEnumeration:
    case TTypeKind::tkSet: {
        const qint64 number = type.ordinal(data);
        // An unsigned 64-bit value with all bits set arrives here as -1; the cast prints it as
        // 18446744073709551615.
        return text + (type.is_signed ? QString::number(number) : QString::number(quint64(number)));
    }
    case TTypeKind::tkFloat:
        // Fifteen significant digits hide the rounding of a double: 0.1 stays 0.1, where seventeen
        // would give 0.10000000000000001. Numbers that differ further back get the same text.
        return text + QString::number(double(type.real(data)), 'g', 15);
    case TTypeKind::tkLString:
        return text + QString::fromLatin1(*static_cast<const QByteArray *>(data));
    case TTypeKind::tkUString:
        return text + *static_cast<const QString *>(data);
    case TTypeKind::tkWChar:
        return text + *static_cast<const QChar *>(data);
    case TTypeKind::tkVariant:
        return text + static_cast<const QVariant *>(data)->toString();
    case TTypeKind::tkClass:
    case TTypeKind::tkPointer:
        return text + QString::asprintf("$%016llX", type.ordinal(data));
    case TTypeKind::tkArray:
    case TTypeKind::tkDynArray: {
        const qsizetype length = type.length(data);
        QStringList items;
        for (qsizetype i = 0; i < length; ++i)
            items += quoted(to_text(*type.element, type.const_item(data, i), false));
        text += u"#%1["_s.arg(length);
        if (length > 0)
            text += u'@' + enum_value_to_name(type.element->kind) + u':' + items.join(u',');
        return text + u']';
    }
    case TTypeKind::tkRecord:
        text += u'(';
        for (const FieldInfo &field : type.fields)
            text += quoted(field.name + u'=' + to_text(*field.type, field.in(data), with_type)) + u',';
        return text + u')';
    default:
        return text + u'?';
    }
}

// Kinds without an ordinal go through their text: "12" and the float 3.0, printed as 3, give a
// number, while 3.5 and "abc" give nothing.
std::optional<qint64> to_integer(const TypeInfo &type, const void *data)
{
    if (type.is_ordinal() || type.kind == TTypeKind::tkWChar)
        return type.ordinal(data);
    bool is_number = false;
    const qint64 number = to_text(type, data, false).toLongLong(&is_number);
    return is_number ? std::optional(number) : std::nullopt;
}

// The order of the two matters. With the number 12 first, the text "012" is read as a number and
// equals it; with the text first, "012" is held against "12" and differs.
bool equals(const TypeInfo &a_type, const void *a, const TypeInfo &b_type, const void *b, bool strict_kind)
{
    if (strict_kind && a_type.kind != b_type.kind)
        return false;

    switch (a_type.kind) {
    case TTypeKind::tkInteger:
    case TTypeKind::tkInt64:
    case TTypeKind::tkEnumeration:
    case TTypeKind::tkWChar:
        // An optional without a value equals no number, so a text that can't be read as one is
        // simply different.
        return to_integer(b_type, b) == a_type.ordinal(a);
    case TTypeKind::tkFloat:
        if (b_type.is_ordinal())
            return a_type.real(a) == b_type.ordinal(b);
        return b_type.kind == TTypeKind::tkFloat && a_type.real(a) == b_type.real(b);
    case TTypeKind::tkLString:
    case TTypeKind::tkUString:
    case TTypeKind::tkVariant:
        return to_text(a_type, a, false) == to_text(b_type, b, false);
    case TTypeKind::tkArray:
    case TTypeKind::tkDynArray: {
        if (a_type.kind != b_type.kind || a_type.length(a) != b_type.length(b))
            return false;
        for (qsizetype i = 0; i < a_type.length(a); ++i)
            if (!equals(*a_type.element, a_type.const_item(a, i), *b_type.element, b_type.const_item(b, i),
                        strict_kind))
                return false;
        return true;
    }
    case TTypeKind::tkRecord:
        // Both must share one description, not just a similar one, since each field is looked up
        // in both through the same FieldInfo.
        return &a_type == &b_type && std::ranges::all_of(a_type.fields, [&](const FieldInfo &field) {
            return equals(*field.type, field.in(a), *field.type, field.in(b), false);
        });
    default:
        // The sizes must agree before memcmp, which reads a_type.size bytes from both.
        return !b_type.is_managed && a_type.size == b_type.size && std::memcmp(a, b, a_type.size) == 0;
    }
}

} // namespace

TValue TValue::array(const TypeInfo &type, const QList<TValue> &items)
{
    TValue value(type, nullptr);
    // A type with a resize takes the length of the list. Without one the value keeps its own
    // length, and there must be at least that many items, as the loop runs to the length of the
    // value.
    if (type.resize)
        type.resize(value.data(), items.size());
    for (qsizetype i = 0; i < type.length(value.data()); ++i)
        type.element->assign(type.item(value.data(), i), items[i].data());
    return value;
}

QString tvalue_to_text(const TValue &value, bool with_type)
{
    return value.is_empty() ? QString() : to_text(*value.type(), value.data(), with_type);
}

bool tvalue_equals(const TValue &a, const TValue &b, bool strict_kind)
{
    return !a.is_empty() && !b.is_empty() && equals(*a.type(), a.data(), *b.type(), b.data(), strict_kind);
}

bool tvalue_default_for_kind(TTypeKind kind, TValue &value)
{
    using enum TTypeKind;
    static const std::pair<QList<TTypeKind>, TValue> defaults[] = {
        {{tkInteger}, TValue(0)},
        {{tkInt64}, TValue(qint64(0))},
        {{tkEnumeration}, TValue(false)},
        {{tkFloat}, TValue(0.0)},
        {{tkChar, tkWChar}, TValue(QString(QChar()))},
        {{tkString, tkLString, tkWString, tkUString}, TValue(QString())},
        {{tkClass}, TValue(type_info<QObject *>(), nullptr)},
        {{tkMethod, tkPointer}, TValue(type_info<void *>(), nullptr)},
    };
    for (const auto &[kinds, empty] : defaults) {
        if (kinds.contains(kind)) {
            // This shares the table's data. The first call of the non-const data() makes a copy,
            // so the table stays as it was.
            value = empty;
            return true;
        }
    }
    return kind == tkUnknown;
}

QByteArray tvalue_to_bytes(const TValue &value)
{
    if (value.is_empty() || value.type()->is_managed)
        return {};
    return {static_cast<const char *>(value.data()), value.type()->size};
}

std::optional<quint64> tvalue_ordinal_bits(const TValue &value)
{
    const QByteArray bytes = tvalue_to_bytes(value);
    // A single bit set means a power of two: sizes 1, 2, 4 and 8 pass, 3 and 6 don't.
    if (bytes.isEmpty() || bytes.size() > 8 || !std::has_single_bit(quint64(bytes.size())))
        return std::nullopt;
    // Starts from zero because fewer than eight bytes may be copied. No sign is carried up: on a
    // little-endian machine a one-byte -1 gives 255.
    quint64 bits = 0;
    std::memcpy(&bits, bytes.data(), bytes.size());
    return bits;
}

bool tvalue_set_ordinal_bits(TValue &value, quint64 bits)
{
    // Asking for the bits first turns away an empty value, whose type is null, and sizes that
    // don't make one number.
    return tvalue_ordinal_bits(value) && value.type()->set_ordinal(value.data(), qint64(bits));
}

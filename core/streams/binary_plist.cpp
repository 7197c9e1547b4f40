#include "core/streams/binary_plist.h"

#include "core/streams/byte_stream.h"
#include "core/streams/stream_io.h"

#include <QDateTime>
#include <QFile>
#include <QStringDecoder>
#include <QUuid>

#include <algorithm>
#include <bit>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

using enum ECFObjectType;

// Big-endian, of any length; nothing where it needs more than 64 bits.
std::optional<quint64> to_number(QByteArrayView bytes)
{
    quint64 number = 0;
    for (const char byte : bytes) {
        if (number >> 56 != 0)
            return std::nullopt;
        number = number << 8 | uchar(byte);
    }
    return number;
}

double to_real(QByteArrayView bytes)
{
    return bytes.size() == sizeof(float) ? qFromBigEndian<float>(bytes.data())
                                         : qFromBigEndian<double>(bytes.data());
}

// Seconds since the beginning of 2001.
QDateTime to_date(double seconds)
{
    constexpr double farthest = 1e12; // some 30,000 years
    if (!(std::abs(seconds) < farthest))
        return {};
    return QDateTime(QDate(2001, 1, 1), QTime(0, 0), Qt::UTC).addMSecs(std::llround(seconds * 1000));
}

// The bytes in the order in which a GUID lies in memory, its first three fields little-endian.
QUuid to_uuid(QByteArrayView bytes)
{
    char uuid[16] = {};
    std::ranges::copy(bytes, uuid);
    std::reverse(uuid, uuid + 4);
    std::reverse(uuid + 4, uuid + 6);
    std::reverse(uuid + 6, uuid + 8);
    return QUuid::fromRfc4122({uuid, sizeof uuid});
}

[[noreturn]] void refuse(const QString &reason)
{
    throw EReadError(reason.toStdString());
}

bool is_number_size(int size)
{
    return size == 1 || size == 2 || size == 4 || size == 8;
}

CFObject read_object(TByteStream in, qsizetype file_size, int reference_size)
{
    const auto take = [&](quint64 count, int unit = 1) {
        if (count > quint64(in.size_left() / unit))
            refuse(u"Read error at offset %1."_s.arg(file_size - in.size_left()));
        return *in.read_buffer(count * unit);
    };
    const QByteArrayView marker = take(1);
    const int high = uchar(marker.front()) >> 4;
    const int low = uchar(marker.front()) & 15;

    const auto sized = [&](ECFObjectType type, quint64 count, int unit = 1) {
        return CFObject{type, take(count, unit), reference_size};
    };
    const auto counted = [&](ECFObjectType type, int unit) {
        if (low != 15)
            return sized(type, low, unit);
        const auto count_marker = uchar(take(1).front());
        if (count_marker >> 4 != 1)
            refuse(u"Not a int CF object"_s);
        return sized(type, sized(cfot_int, 1 << (count_marker & 15)).as_int<quint64>(), unit);
    };
    const auto container = [&](ECFObjectType type, int references) {
        if (!is_number_size(reference_size))
            refuse(u"Unsupporte byte size (%1) for refs. Must be 1,2,4 or 8"_s.arg(reference_size));
        return counted(type, references * reference_size);
    };

    switch (high) {
    case 0x0:
        if (low == 8 || low == 9)
            return {cfot_bool, marker, reference_size}; // the marker is the value
        if (low == 0 || low == 15)
            return sized(low == 0 ? cfot_null : cfot_fill, 0);
        break;
    case 0x1:
        return sized(cfot_int, 1 << low);
    case 0x2:
        if (low != 2 && low != 3)
            refuse(u"Unsupported float size (%1). must be 4 or 8"_s.arg(1 << low));
        return sized(cfot_real, 1 << low);
    case 0x3:
        return sized(cfot_date, 8);
    case 0x4:
        return counted(cfot_data, 1);
    case 0x5:
        return counted(cfot_astr, 1);
    case 0x6:
        return counted(cfot_ustr, 2);
    case 0x8:
        return sized(cfot_uid, low + 1);
    case 0xA:
        return container(cfot_array, 1);
    case 0xC:
        return container(cfot_set, 1);
    case 0xD:
        return container(cfot_dict, 2);
    default:
        break;
    }
    refuse(u"No class for this object type"_s);
}

} // namespace

QVariant CFObject::value() const
{
    switch (type) {
    case cfot_bool:
        return payload.front() == 0x09;
    case cfot_int:
        if (const std::optional<quint64> number = to_number(payload))
            return *number;
        return {};
    case cfot_real:
        return to_real(payload);
    case cfot_date:
        return to_date(to_real(payload));
    case cfot_data:
        return payload.toByteArray();
    case cfot_astr:
        return QString::fromLatin1(payload);
    case cfot_ustr:
        return QString(QStringDecoder(QStringDecoder::Utf16BE).decode(payload));
    case cfot_uid:
        return to_uuid(payload);
    default:
        return {};
    }
}

quint64 CFObject::low_bytes(int width, bool is_signed, bool size_check) const
{
    static constexpr QStringView names[][2] = {{u"1 byte", u"1 byte"},
                                               {u"word (2 bytes)", u"smallint (2 bytes)"},
                                               {u"cardinal (4 bytes)", u"integer (4 bytes)"},
                                               {u"uint64 (8 bytes)", u"int64 (8 bytes)"}};
    if (type != cfot_int)
        refuse(u"This object is not int"_s);
    if (size_check && payload.size() > width)
        refuse(u"This int is %1 bytes, cannot fit in %2"_s.arg(payload.size())
                   .arg(names[std::countr_zero(uint(width))][is_signed]));
    return *to_number(payload.last(std::min<qsizetype>(width, payload.size())));
}

QList<quint64> CFObject::references() const
{
    QList<quint64> references;
    if (type == cfot_array || type == cfot_set || type == cfot_dict)
        for (qsizetype at = 0; at < payload.size(); at += reference_size)
            references += *to_number(payload.sliced(at, reference_size));
    return references;
}

std::optional<QString> CFObject::as_string(const TBinaryPlist *list) const
{
    switch (type) {
    case cfot_null:
        return u"null"_s;
    case cfot_fill:
        return u"fill"_s;
    case cfot_bool:
        return value().toBool() ? u"True"_s : u"False"_s;
    case cfot_real:
        return QString::number(value().toDouble(), 'g', 15);
    case cfot_date:
        return value().toDateTime().toString(u"yyyy-MM-ddTHH:mm:ss.zzzZ"_s);
    case cfot_data:
        return QString::fromLatin1(value().toByteArray().toBase64());
    case cfot_uid:
        return value().toUuid().toString().toUpper();
    case cfot_array:
    case cfot_set: {
        QStringList items;
        for (const quint64 reference : references()) {
            // One level only: an array may hold itself.
            const CFObject *item = list ? list->GetObjectByRef(reference) : nullptr;
            items += (item ? item->as_string() : std::nullopt).value_or(u"ref:%1"_s.arg(reference));
        }
        return (type == cfot_array ? u"[%1]"_s : u"(%1)"_s).arg(items.join(u','));
    }
    case cfot_dict:
        return std::nullopt;
    default:
        return value().isValid() ? std::optional(value().toString()) : std::nullopt;
    }
}

std::optional<TBinaryPlist> TBinaryPlist::LoadFromFile(const QString &filename)
{
    QFile file(filename);
    return file.open(QIODevice::ReadOnly) ? LoadFromStream(file) : std::nullopt;
}

std::optional<TBinaryPlist> TBinaryPlist::LoadFromStream(QIODevice &stream)
{
    constexpr QByteArrayView magic = "bplist00";
    constexpr int trailer_size = 26;

    TBinaryPlist list;
    stream.seek(0);
    list.content_ = stream.readAll();
    const QByteArrayView content = list.content_;
    if (content.size() <= 33 || !content.startsWith(magic))
        return std::nullopt;

    TByteStream trailer(content, content.size() - trailer_size);
    const int offset_size = *trailer.read_big<quint8>();
    const int reference_size = *trailer.read_big<quint8>();
    const quint64 count = *trailer.read_big<quint64>();
    trailer.skip(sizeof(quint64)); // the root object
    const quint64 table = *trailer.read_big<quint64>();
    const quint64 table_end = content.size() - trailer_size;
    if (table < quint64(magic.size()) || table > table_end ||
        count > (table_end - table) / std::max(offset_size, 1))
        return std::nullopt;
    if (!is_number_size(offset_size))
        refuse(u"Unsupported byte size of offsets. Must be 1,2,4 or 8"_s);

    for (quint64 i = 0; i < count; ++i) {
        const quint64 offset = *to_number(content.sliced(qsizetype(table + i * offset_size), offset_size));
        if (offset > quint64(content.size()))
            refuse(
                u"Error reading Binary PList. Object of offset #%1 (%2) is not in the range [0..%3]"_s.arg(i)
                    .arg(offset)
                    .arg(content.size()));
        list.objects_.push_back(
            read_object(TByteStream(content, qsizetype(offset)), content.size(), reference_size));
    }
    return list;
}

const CFObject *TBinaryPlist::GetObjectByRef(quint64 reference) const
{
    return reference < objects_.size() ? &objects_[reference] : nullptr;
}

const CFObject *TBinaryPlist::GetFirstDict() const
{
    const auto first = std::ranges::find(objects_, cfot_dict, &CFObject::type);
    return first != objects_.end() ? &*first : nullptr;
}

QList<const CFObject *> TBinaryPlist::items(const CFObject &array) const
{
    QList<const CFObject *> items;
    for (const quint64 reference : array.references())
        items += GetObjectByRef(reference);
    return items;
}

QMap<QString, const CFObject *> TBinaryPlist::content(const CFObject &dictionary) const
{
    QMap<QString, const CFObject *> content;
    if (dictionary.type != cfot_dict)
        return content;
    const QList<const CFObject *> keys_then_values = items(dictionary);
    const qsizetype count = keys_then_values.size() / 2;
    for (qsizetype i = 0; i < count; ++i) {
        const std::optional<QString> key =
            keys_then_values[i] ? keys_then_values[i]->as_string() : std::nullopt;
        if (const CFObject *value = keys_then_values[count + i]; key && value)
            content.insert(*key, value);
    }
    return content;
}

std::optional<QString> TBinaryPlist::GetDictValue(QStringView key) const
{
    for (const CFObject &object : objects_)
        if (const CFObject *value = content(object).value(key.toString()))
            return value->as_string();
    return std::nullopt;
}

#include "core/streams/binary_plist.h"

#include "core/streams/byte_stream.h"

#include <QDateTime>
#include <QFile>
#include <QStringDecoder>
#include <QUuid>

#include <algorithm>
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

std::optional<quint64> read_count(TByteStream &in, int low_nibble)
{
    if (low_nibble != 15)
        return low_nibble;
    const std::optional<quint8> marker = in.read_big<quint8>();
    if (!marker || *marker >> 4 != 1)
        return std::nullopt;
    const std::optional<QByteArrayView> number = in.read_buffer(quint64(1) << (*marker & 15));
    return number ? to_number(*number) : std::nullopt;
}

std::optional<CFObject> read_object(TByteStream in, int reference_size)
{
    const std::optional<QByteArrayView> marker = in.read_buffer(1);
    if (!marker)
        return std::nullopt;
    const int high = uchar(marker->front()) >> 4;
    const int low = uchar(marker->front()) & 15;

    const auto sized = [&](ECFObjectType type, quint64 size) -> std::optional<CFObject> {
        const std::optional<QByteArrayView> payload = in.read_buffer(size);
        return payload ? std::optional(CFObject{type, *payload, reference_size}) : std::nullopt;
    };
    const auto counted = [&](ECFObjectType type, int unit) -> std::optional<CFObject> {
        const std::optional<quint64> count = read_count(in, low);
        return count && *count <= quint64(in.size_left()) ? sized(type, *count * unit) : std::nullopt;
    };

    switch (high) {
    case 0x0:
        if (low == 8 || low == 9)
            return CFObject{cfot_bool, *marker, reference_size}; // the marker is the value
        return low == 0 ? sized(cfot_null, 0) : low == 15 ? sized(cfot_fill, 0) : std::nullopt;
    case 0x1:
        return sized(cfot_int, quint64(1) << low);
    case 0x2:
        return low == 2 || low == 3 ? sized(cfot_real, quint64(1) << low) : std::nullopt;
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
        return counted(cfot_array, reference_size);
    case 0xC:
        return counted(cfot_set, reference_size);
    case 0xD:
        return counted(cfot_dict, 2 * reference_size);
    default:
        return std::nullopt;
    }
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

QList<quint64> CFObject::references() const
{
    QList<quint64> references;
    if (type == cfot_array || type == cfot_set || type == cfot_dict)
        for (qsizetype at = 0; at < payload.size(); at += reference_size)
            references += *to_number(payload.sliced(at, reference_size));
    return references;
}

std::optional<QString> CFObject::as_string() const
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
        for (const quint64 reference : references())
            items += u"ref:%1"_s.arg(reference);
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
    const auto is_size = [](int size) { return size >= 1 && size <= 8; };
    if (!is_size(offset_size) || !is_size(reference_size) || table < quint64(magic.size()) ||
        table > table_end || count > (table_end - table) / offset_size)
        return std::nullopt;

    for (quint64 i = 0; i < count; ++i) {
        const quint64 offset = *to_number(content.sliced(qsizetype(table + i * offset_size), offset_size));
        if (offset > quint64(content.size()))
            return std::nullopt;
        const std::optional<CFObject> object =
            read_object(TByteStream(content, qsizetype(offset)), reference_size);
        if (!object)
            return std::nullopt;
        list.objects_.push_back(*object);
    }
    return list;
}

std::optional<QString> TBinaryPlist::GetDictValue(QStringView key) const
{
    for (const CFObject &dictionary : objects_) {
        if (dictionary.type != cfot_dict)
            continue;
        const QList<quint64> references = dictionary.references();
        const qsizetype count = references.size() / 2;
        for (qsizetype i = 0; i < count; ++i) {
            const quint64 key_index = references[i];
            const quint64 value_index = references[count + i];
            if (key_index < objects_.size() && value_index < objects_.size() &&
                objects_[key_index].as_string() == key)
                return objects_[value_index].as_string();
        }
    }
    return std::nullopt;
}

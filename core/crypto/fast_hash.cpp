/*
 * Hashes bytes over four 64-bit lanes, and four at a time into a single 32-bit value. Both
 * functions read whole words as little-endian and leave the odd bytes at the end to read_word. The
 * running class keeps nothing but its last result, which seeds the next call.
 */
#include "core/crypto/fast_hash.h"

#include <QBuffer>
#include <QtEndian>

namespace {

// Up to eight bytes, the first one lowest.
quint64 read_word(QByteArrayView bytes)
{
    quint64 word = 0;
    for (qsizetype index = bytes.size(); index-- > 0;)
        word = word << 8 | quint8(bytes[index]);
    return word;
}

quint64 diffuse(quint64 value)
{
    constexpr quint64 prime = 0x6EED0E9DA4D94A4F;
    value *= prime;
    // The top four bits choose the shift, so it ranges from 32 to 47.
    value ^= (value >> 32) >> (value >> 60);
    return value * prime;
}

} // namespace

quint64 seahash(QByteArrayView data, quint64 seed)
{
    quint64 lanes[] = {0x16F11FE89B0D677C ^ seed, 0xB480A793D8E6C86C, 0x6FE2E5AAF078EBC9, 0x14F994A4C5259381};
    // Taken before the loops shorten the data. Mixed in last, it tells a message from the same one
    // with zero bytes added, which read_word alone cannot.
    const quint64 length = data.size();
    for (; data.size() >= 32; data = data.sliced(32)) {
        for (int lane = 0; lane < 4; ++lane)
            lanes[lane] = diffuse(lanes[lane] ^ qFromLittleEndian<quint64>(data.data() + 8 * lane));
    }
    // At most 31 bytes are left, so the four lanes suffice: of 13 bytes, eight go to lane 0 and
    // five to lane 1.
    for (quint64 *lane = lanes; !data.isEmpty(); ++lane) {
        const QByteArrayView piece = data.first(qMin(data.size(), qsizetype(8)));
        *lane = diffuse(*lane ^ read_word(piece));
        data = data.sliced(piece.size());
    }
    return qbswap(diffuse(lanes[0] ^ lanes[1] ^ lanes[2] ^ lanes[3] ^ length));
}

bool THashSeaHash::Update(QIODevice &source)
{
    // A buffer of 40,000 bytes is one seahash call, while a file of that size takes at least two
    // and so ends in another value.
    if (const auto *buffer = qobject_cast<QBuffer *>(&source)) {
        Update(buffer->data());
        return true;
    }
    QByteArray piece(32768, Qt::Uninitialized);
    qint64 count;
    while ((count = source.read(piece.data(), piece.size())) > 0)
        Update(QByteArrayView(piece).first(count));
    return count == 0;
}

QByteArray THashSeaHash::HashAsBytes() const
{
    QByteArray bytes(sizeof hash_, Qt::Uninitialized);
    qToLittleEndian(hash_, bytes.data());
    return bytes;
}

QString THashSeaHash::HashAsString() const
{
    return QString::number(hash_, 16).rightJustified(16, u'0').toUpper();
}

quint32 murmur2_variant_hash(QByteArrayView data, quint32 seed)
{
    constexpr quint32 factor = 0x5BD1E995;
    quint32 hash = seed ^ quint32(data.size()) * factor;
    // The shift applies to the product, so just its top byte goes on.
    for (; data.size() >= 4; data = data.sliced(4))
        hash = hash * factor ^ (qFromLittleEndian<quint32>(data.data()) * factor >> 24) * factor;
    if (!data.isEmpty())
        hash = hash * factor ^ quint32(read_word(data));
    hash = (hash ^ hash >> 13) * factor;
    return hash ^ hash >> 15;
}

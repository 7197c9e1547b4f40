/*
 * Runs the life of a digest around the three steps that an algorithm supplies: start, add and
 * finish. The state says whether a message is open: an update opens one if need be, and finalize
 * closes it unless the algorithm is chained. The functions for whole messages and files, and those
 * that fold a digest to a number, all end in finalize.
 */
#include "core/crypto/hash_base.h"

#include <QIODevice>
#include <QtEndian>

using enum EHashState;

namespace {

// Mixes the words of a digest into one.
template <class Word>
Word fold(const QByteArray &digest, quint64 factor, int shift)
{
    // A digest shorter than the word is filled up with zeros, as when Finish64 follows a 32-bit
    // CRC.
    const QByteArray bytes = digest.leftJustified(sizeof(Word), '\0');
    Word folded = qFromLittleEndian<Word>(bytes.data());
    // A digest of one word is returned unmixed. Bytes that fill no whole word are left out: of 20
    // bytes, Finish64 uses 16.
    for (qsizetype at = sizeof(Word); at + qsizetype(sizeof(Word)) <= bytes.size(); at += sizeof(Word)) {
        const Word word = qFromLittleEndian<Word>(bytes.data() + at);
        Word mixed = Word((folded ^ word) * factor);
        mixed ^= mixed >> shift;
        folded = Word((mixed ^ word) * factor);
        folded ^= folded >> shift;
        folded = Word(folded * factor);
    }
    return folded;
}

} // namespace

void THash::Init()
{
    // Comes before the state changes, so if it throws, the object does not pass for initialized.
    start();
    state_ = hashstate_initialized;
}

void THash::Burn()
{
    start();
    state_ = hashstate_burned;
}

void THash::Update(QByteArrayView data)
{
    if (state_ == hashstate_burned)
        Init();
    add(data);
}

std::optional<qint64> THash::Update(QIODevice &source, qint64 most)
{
    if (state_ == hashstate_burned)
        Init();
    QByteArray piece(65536, Qt::Uninitialized);
    qint64 total = 0;
    qint64 count = 0;
    while (total < most && (count = source.read(piece.data(), qMin(piece.size(), most - total))) > 0) {
        add(QByteArrayView(piece).first(count));
        total += count;
    }
    // What was read before the failure has already been added.
    if (count < 0)
        return std::nullopt;
    return total;
}

QByteArray THash::finalize()
{
    if (state_ == hashstate_burned)
        throw EHashException("Can't finish an uninitialized hash");
    // An empty message still needs Init, as hash() does, or the check above throws. A chained hash
    // stays open and takes the next message without a new start().
    state_ = is_chained() ? hashstate_initialized : hashstate_burned;
    return finish();
}

QByteArray THash::hash(QByteArrayView message)
{
    Init();
    Update(message);
    return finalize();
}

QByteArray THash::hash_der(QByteArrayView message)
{
    // Every length fits into one byte.
    const auto element = [](char tag, const QByteArray &content) {
        return QByteArray(1, tag) + char(content.size()) + content;
    };
    // For sha256 the sizes add up like this: 9 bytes of identifier make an algorithm of 13, the
    // digest element has 34, and the outer length is 15 + 34 = 49.
    const QByteArray algorithm = element(0x06, description_.OID) + element(0x05, {});
    return element(0x30, element(0x30, algorithm) + element(0x04, hash(message)));
}

std::optional<QByteArray> THash::hash_file(QIODevice &file)
{
    Init();
    const qint64 size = file.size();
    if (size <= 0x100000) {
        // A file that yields fewer or more bytes than its stated size counts as failed.
        if (!file.seek(0) || Update(file) != size)
            return std::nullopt;
        return finalize();
    }
    constexpr qint64 sample = 32768;
    // At 2 MiB the samples start at 0, 1048576 and 2064384. Above 1 MiB they cannot overlap.
    for (const qint64 offset : {qint64(0), size / 2, size - sample}) {
        const QByteArray bytes = file.seek(offset) ? file.read(sample) : QByteArray();
        if (bytes.size() != sample)
            return std::nullopt;
        Update(bytes);
    }
    return finalize();
}

quint64 THash::Finish64()
{
    return fold<quint64>(finalize(), 0x9DDFEA08EB382D69, 47);
}

quint32 THash::Finish32()
{
    return fold<quint32>(finalize(), 0xCC9E2D51, 15);
}

quint16 THash::Finish16()
{
    return fold<quint16>(finalize(), 0xE2D5, 12);
}

quint8 THash::Finish08()
{
    return fold<quint8>(finalize(), 0x6C, 5);
}

#pragma once

#include <QByteArray>
#include <QString>

class QIODevice;

// Fast hashes for checksums and lookups. They keep nobody from forging data.

// SeaHash with its bytes reversed; a seed of 0 is the published one.
quint64 seahash(QByteArrayView data, quint64 seed);

// A running SeaHash. Each piece is hashed with the result so far as its seed, so the outcome depends on
// where the data is cut. Log files hold these values.
class THashSeaHash {
public:
    void Reset(quint64 initial_value) { hash_ = initial_value; }
    void Update(QByteArrayView data) { hash_ = seahash(data, hash_); }
    void Update(QStringView text) { Update(text.toUtf8()); }
    // All that a buffer holds, wherever it stands, as one piece; of other devices the rest, in pieces of
    // 32 KiB. False when reading fails.
    bool Update(QIODevice &source);

    quint64 HashAsUInt64() const { return hash_; }
    quint32 HashAsCardinal() const { return quint32(hash_); }
    QByteArray HashAsBytes() const; // lowest first
    QString HashAsString() const;   // 16 upper-case digits

private:
    quint64 hash_ = quint64(-59);
};

// Made of MurmurHash2's constants, but not MurmurHash2.
quint32 murmur2_variant_hash(QByteArrayView data, quint32 seed);

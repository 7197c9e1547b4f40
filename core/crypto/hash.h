#pragma once

#include "core/crypto/hash_base.h"

#include <QList>

#include <memory>

// Algorithms that are computed alike, such as "sha256" and "sha224".
struct THashClass {
    QList<THashDescription> hash_support; // the default first
    std::unique_ptr<THash> (*make)(const THashDescription &description);

    // By a name, or by a number of bits: "224". Both take the default for an empty argument, and raise
    // EHashException for an algorithm of another class.
    std::unique_ptr<THash> Create(const QString &name = {}) const;
    std::unique_ptr<THash> Create_OID(const QByteArray &oid) const;
};

// Finds the class of an algorithm: the first that has it, or null. The classes must outlive the list.
class THashList {
public:
    // False where that changes nothing.
    bool registerHash(const THashClass *hash_class);
    bool unregisterHash(const THashClass *hash_class) { return classes_.removeOne(hash_class); }

    const QList<const THashClass *> &classes() const { return classes_; }
    const THashClass *find(const QString &name) const; // in any case
    const THashClass *find(const QByteArray &oid) const;

private:
    QList<const THashClass *> classes_;
};

// "md5", "sha1", "sha224", "sha256", "sha384", "sha512", "sha512-224", "sha512-256", "rmd128", "rmd160",
// "crc-32", and "haval128.3" to "haval256.5". Every thread reads this list; change a copy.
const THashList &hash_list();

// Null for an algorithm that is not in the list.
std::unique_ptr<THash> find_hash_by_name(QStringView name);
std::unique_ptr<THash> find_hash_by_oid(QByteArrayView oid);

// "crc-32" from another value than 0, whose bytes are given as its digest has them, the first one lowest.
std::unique_ptr<THash> new_crc32_hash(quint32 start_value);
// A "haval256.5" that no other matches: each message goes on from the digest before it, and even after Init
// their lengths add up.
std::unique_ptr<THash> new_chained_haval();

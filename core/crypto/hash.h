#pragma once

#include "core/crypto/hash_base.h"

#include <QList>

#include <memory>

// "md5", "sha1", "sha224", "sha256", "sha384", "sha512", "sha512-224", "sha512-256", "rmd128", "rmd160",
// "crc-32", and "haval128.3" to "haval256.5".
const QList<THashDescription> &hash_list();

// Null for an algorithm that is not in the list.
std::unique_ptr<THash> find_hash_by_name(QStringView name);
std::unique_ptr<THash> find_hash_by_oid(QByteArrayView oid);

// "crc-32" from another value than 0, whose bytes are given as its digest has them, the first one lowest.
std::unique_ptr<THash> new_crc32_hash(quint32 start_value);
// A "haval256.5" that no other matches: each message goes on from the digest before it, and even after Init
// their lengths add up.
std::unique_ptr<THash> new_chained_haval();

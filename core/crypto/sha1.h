#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

class QIODevice;

// SHA-1 names requests, items and program versions. Digests in hexadecimal are lower-case.
QString sha1_text_hex(QStringView text);

// Of all that is left in the device; nothing when reading fails. Several files as one: find_hash_by_name,
// and one Update for each.
std::optional<QByteArray> sha1_file_digest(QIODevice &file);
std::optional<QString> sha1_file_hex(QIODevice &file);

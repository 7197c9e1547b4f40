#pragma once

#include <QByteArray>
#include <QStringList>

#include <optional>

class QIODevice;

// SHA-1 names requests, items and program versions. Digests in hexadecimal are lower-case.
QString sha1_text_hex(QStringView text);

// Of all that is left in the device; nothing when reading fails.
std::optional<QByteArray> sha1_file_digest(QIODevice &file);
std::optional<QString> sha1_file_hex(QIODevice &file);

// Of the files one after the other; nothing when one can't be read.
struct FileListDigest {
    QByteArray digest;
    qint64 size = 0;
};
std::optional<FileListDigest> sha1_file_list(const QStringList &paths);

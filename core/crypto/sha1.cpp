/*
 * Computes SHA-1 digests of texts, open devices and lists of files, with the hash object that
 * find_hash_by_name() supplies. The hexadecimal form for devices is built on the binary one, so
 * both fail alike.
 */
#include "core/crypto/sha1.h"

#include "core/crypto/hash.h"

#include <QFile>

QString sha1_text_hex(QStringView text)
{
    return QString::fromLatin1(find_hash_by_name(u"sha1")->hash(text.toUtf8()).toHex());
}

std::optional<QByteArray> sha1_file_digest(QIODevice &file)
{
    const std::unique_ptr<THash> hash = find_hash_by_name(u"sha1");
    if (!hash->Update(file))
        return std::nullopt;
    return hash->finalize();
}

std::optional<QString> sha1_file_hex(QIODevice &file)
{
    const std::optional<QByteArray> digest = sha1_file_digest(file);
    if (!digest)
        return std::nullopt;
    return QString::fromLatin1(digest->toHex());
}

std::optional<FileListDigest> sha1_file_list(const QStringList &paths)
{
    const std::unique_ptr<THash> hash = find_hash_by_name(u"sha1");
    // One hash runs through all files, so the digest is that of their contents joined: files
    // holding "ab" and "c" give the same as one holding "abc".
    hash->Init();
    qint64 total = 0;
    for (const QString &path : paths) {
        QFile file(path);
        const std::optional<qint64> size = file.open(QIODevice::ReadOnly) ? hash->Update(file) : std::nullopt;
        if (!size)
            return std::nullopt;
        total += *size;
    }
    return FileListDigest{hash->finalize(), total};
}

/*
 * Enciphers short texts with Twofish and writes them as a prefix followed by Base64, and reads
 * them back. The constructor derives the key from a password and a salt; each encrypt or decrypt
 * then builds a fresh Chain from that key and the vector, so no state passes from one text to the
 * next. create_twofish_engine takes the three inputs from a key file, which it makes if there is
 * none, and hands out an engine only after a round trip has succeeded.
 */
#include "core/crypto/cipher.h"

#include "core/crypto/hash.h"
#include "core/crypto/well_engine.h"

#include <QDir>
#include <QFileInfo>
#include <QStringDecoder>
#include <QTemporaryFile>

#include <botan/block_cipher.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// Twofish in a chain: each block is mixed with the xor of all cipher blocks before it, which is not CBC.
class Chain {
public:
    // leftJustified pads a short vector but does not cut a long one, so is_available finds the
    // latter by its size. Ask it before encrypt or decrypt, which use cipher_ unchecked.
    Chain(const QByteArray &key, const QByteArray &vector)
        : cipher_(Botan::BlockCipher::create("Twofish")), feedback_(vector.leftJustified(block_size, '\0'))
    {
        if (!cipher_)
            return;
        cipher_->set_key(reinterpret_cast<const uchar *>(key.data()), key.size());
        // With no vector, the chain starts from the zero block enciphered with the key.
        if (vector.isEmpty())
            cipher_->encrypt(reinterpret_cast<uchar *>(feedback_.data()));
    }

    static constexpr qsizetype block_size = 16;
    bool is_available() const { return cipher_ && feedback_.size() == block_size; }

    QByteArray encrypt(QByteArray text)
    {
        // The text must be a whole number of blocks, or the pointer would step over the end
        // without meeting it.
        for (char *block = text.begin(); block != text.end(); block += block_size) {
            mix(block, feedback_.data());
            cipher_->encrypt(reinterpret_cast<uchar *>(block));
            mix(feedback_.data(), block);
        }
        return text;
    }

    QByteArray decrypt(QByteArray text)
    {
        for (char *block = text.begin(); block != text.end(); block += block_size) {
            // The block is deciphered in place, but the feedback needs its cipher form afterwards.
            const QByteArray cipher_block(block, block_size);
            cipher_->decrypt(reinterpret_cast<uchar *>(block));
            mix(block, feedback_.data());
            mix(feedback_.data(), cipher_block.data());
        }
        return text;
    }

private:
    static void mix(char *block, const char *other)
    {
        for (qsizetype index = 0; index < block_size; ++index)
            block[index] ^= other[index];
    }

    std::unique_ptr<Botan::BlockCipher> cipher_;
    QByteArray feedback_;
};

// The key file holds a password, a salt and a vector, one after the other.
constexpr qsizetype password_size = 32;
constexpr qsizetype salt_size = 16;
constexpr qsizetype vector_size = 8;
constexpr qsizetype key_file_size = password_size + salt_size + vector_size;

// Says what went wrong. A file that another Fetchora has just made stays.
QString make_key_file(const QString &path)
{
    const QString folder = QFileInfo(path).path();
    QDir().mkpath(folder);
    // In the same folder, so that the rename stays within one file system. The data is synced
    // first, so the final name does not appear before its content is on disk.
    QTemporaryFile file(folder + "/key-XXXXXX"_L1); // only its owner can read it
    char key[key_file_size];
    if (::getentropy(key, sizeof key) != 0 || !file.open() || file.write(key, sizeof key) != sizeof key ||
        !file.flush() || ::fsync(file.handle()) != 0 || !file.rename(path))
        return file.errorString();
    // The object now goes by the final name and would delete the key file when it is destroyed.
    file.setAutoRemove(false);
    return {};
}

} // namespace

TTwoFishCryptoEngine::TTwoFishCryptoEngine(QByteArrayView password, QByteArrayView salt,
                                           QByteArrayView vector)
    : salt_(salt.toByteArray()), vector_(vector.toByteArray())
{
    // KDF2, whose first block is all that is needed.
    const std::unique_ptr<THash> hash = find_hash_by_name(u"sha256");
    hash->Update(password);
    hash->Update(QByteArrayView("\0\0\0\1", 4));
    hash->Update(salt);
    key_ = hash->finalize();
}

std::optional<QString> TTwoFishCryptoEngine::encrypt(QStringView secret) const
{
    Chain chain(key_, vector_);
    if (!chain.is_available())
        return std::nullopt;
    // The mark shows where the secret ends, even if it ends in zeros itself. A secret of 15 bytes
    // becomes exactly one block; one of 16 becomes 17 with the mark and gets 15 zeros.
    QByteArray text = secret.toUtf8() + '\x80';
    text.append((Chain::block_size - text.size() % Chain::block_size) % Chain::block_size, '\0');

    text = chain.encrypt(text);
    QByteArray lines;
    constexpr qsizetype full_line = 57; // 76 characters
    // 64 bytes give a line of 76 characters with a line break, then the last 7 bytes as 12
    // characters. 57 is divisible by 3, so no '=' appears inside the text.
    for (qsizetype at = 0; at < text.size(); at += full_line)
        lines += text.mid(at, full_line).toBase64() + (text.size() - at >= full_line ? "\r\n" : "");
    return prefix_ + QString::fromLatin1(lines);
}

std::optional<QString> TTwoFishCryptoEngine::decrypt(QStringView text) const
{
    if (text.isEmpty())
        return QString();
    Chain chain(key_, vector_);
    // Also ensures that the prefix is there to be cut off below.
    if (!can_decrypt(text, prefix_) || !chain.is_available())
        return std::nullopt;
    // fromBase64 skips the line breaks.
    const QByteArray cipher_text = QByteArray::fromBase64(text.sliced(prefix_.size()).toLatin1());
    if (cipher_text.isEmpty())
        return QString();
    if (cipher_text.size() % Chain::block_size)
        return std::nullopt;

    QByteArray secret = chain.decrypt(cipher_text);
    while (secret.endsWith('\0'))
        secret.chop(1);
    // A wrong key or damaged data usually shows here, as a missing mark, or below as invalid
    // UTF-8.
    if (!secret.endsWith('\x80'))
        return std::nullopt;
    secret.chop(1);

    // The flag keeps a leading U+FEFF, which the decoder would otherwise drop from the secret. The
    // conversion to QString does the decoding, so hasError has to be asked after it.
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::ConvertInitialBom);
    const QString decoded = decoder(secret);
    if (decoder.hasError())
        return std::nullopt;
    return decoded;
}

bool TTwoFishCryptoEngine::can_decrypt(QStringView text, QStringView prefix)
{
    return text.isEmpty() || text.startsWith(prefix);
}

bool TTwoFishCryptoEngine::test() const
{
    const QString secret = random_text(32, u'\t', 0xDFFF);
    const std::optional<QString> text = encrypt(secret);
    return text && decrypt(*text) == secret;
}

EngineResult create_twofish_engine(const QString &key_file)
{
    // An error here counts only if the file cannot be opened either: another process may have made
    // it in the meantime.
    const QString error = QFile::exists(key_file) ? QString() : make_key_file(key_file);
    QFile file(key_file);
    if (!file.open(QIODevice::ReadOnly))
        return {{}, u"%1: %2"_s.arg(key_file, error.isEmpty() ? file.errorString() : error)};
    const QByteArray key = file.readAll();
    // A file of the wrong size is reported and left in place, not replaced by a new key.
    if (key.size() != key_file_size)
        return {{}, u"%1: the key is damaged"_s.arg(key_file)};

    const TTwoFishCryptoEngine engine(key.first(password_size), key.sliced(password_size, salt_size),
                                      key.last(vector_size));
    if (!engine.test())
        return {{}, u"The cipher fails its test"_s};
    return {engine, {}};
}

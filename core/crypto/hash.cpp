#include "core/crypto/hash.h"

#include "core/crypto/block_hash.h"
#include "core/crypto/crc.h"
#include "core/crypto/openssl.h"

#include <QtEndian>

#include <openssl/evp.h>

using namespace Qt::StringLiterals;

namespace {

// Workers hash, and Qt's threads may still be ending when the program does. OpenSSL must not take its state
// apart under them, as it would at exit.
[[maybe_unused]] const int openssl_outlives_threads = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

class OpenSslHash : public THash {
public:
    explicit OpenSslHash(THashDescription description)
        : THash(std::move(description)),
          algorithm_(EVP_MD_fetch(nullptr, this->description().name.toLatin1(), nullptr)),
          context_(EVP_MD_CTX_new())
    {
    }

private:
    static void check(int result)
    {
        if (result != 1)
            throw EHashException("OpenSSL does not compute this digest.");
    }

    void start() override { check(EVP_DigestInit_ex2(context_.get(), algorithm_.get(), nullptr)); }
    void add(QByteArrayView data) override
    {
        check(EVP_DigestUpdate(context_.get(), data.data(), data.size()));
    }
    QByteArray finish() override
    {
        QByteArray digest(description().BitLength / 8, Qt::Uninitialized);
        check(EVP_DigestFinal_ex(context_.get(), reinterpret_cast<uchar *>(digest.data()), nullptr));
        return digest;
    }

    OpenSslPtr<EVP_MD, EVP_MD_free> algorithm_;
    OpenSslPtr<EVP_MD_CTX, EVP_MD_CTX_free> context_;
};

// Not the CRC-32 of zip files: highest bit first, from 0, without a final xor.
class TCRC32 : public THash {
public:
    explicit TCRC32(THashDescription description, quint32 start = 0)
        : THash(std::move(description)), start_(start)
    {
    }

private:
    void start() override { value_ = start_; }
    void add(QByteArrayView data) override
    {
        static const TFastCrc crc = TFastCrc::Create(TCrcStyle::CRC32_IEEE, false);
        value_ = quint32(crc(data, value_));
    }
    QByteArray finish() override
    {
        QByteArray digest(sizeof value_, Qt::Uninitialized);
        qToBigEndian(value_, digest.data());
        return digest;
    }

    const quint32 start_;
    quint32 value_ = 0;
};

std::unique_ptr<THash> create(const THashDescription &description)
{
    if (description.Tag)
        return std::make_unique<THaval>(description);
    if (description.name == "rmd128"_L1)
        return std::make_unique<TRipeMD128>(description);
    if (description.name == "crc-32"_L1)
        return std::make_unique<TCRC32>(description);
    return std::make_unique<OpenSslHash>(description);
}

} // namespace

const QList<THashDescription> &hash_list()
{
    static const QList<THashDescription> list = [] {
        QList<THashDescription> hashes = {
            {u"crc-32"_s, QByteArray::fromHex("2B06010401DA470E01"), 32},
            {u"md5"_s, QByteArray::fromHex("2A864886F70D0205"), 128},
            {u"sha1"_s, QByteArray::fromHex("2B0E03021A"), 160},
            {u"sha256"_s, QByteArray::fromHex("608648016503040201"), 256},
            {u"sha224"_s, QByteArray::fromHex("608648016503040204"), 224},
            {u"sha512"_s, QByteArray::fromHex("608648016503040203"), 512},
            {u"sha384"_s, QByteArray::fromHex("608648016503040202"), 384},
            {u"sha512-224"_s, QByteArray::fromHex("608648016503040205"), 224},
            {u"sha512-256"_s, QByteArray::fromHex("608648016503040206"), 256},
            {u"rmd160"_s, QByteArray::fromHex("2B24030201"), 160},
            {u"rmd128"_s, QByteArray::fromHex("2B24030202"), 128},
        };
        char number = 0;
        for (int passes = 3; passes <= 5; ++passes) {
            for (int bits = 128; bits <= 256; bits += 32)
                hashes.append({u"haval%1.%2"_s.arg(bits).arg(passes),
                               QByteArray::fromHex("2B06010401818D39020101") + ++number, bits, passes});
        }
        return hashes;
    }();
    return list;
}

std::unique_ptr<THash> find_hash_by_name(QStringView name)
{
    for (const THashDescription &description : hash_list()) {
        if (description.name.compare(name, Qt::CaseInsensitive) == 0)
            return create(description);
    }
    return nullptr;
}

std::unique_ptr<THash> find_hash_by_oid(QByteArrayView oid)
{
    for (const THashDescription &description : hash_list()) {
        if (description.OID == oid)
            return create(description);
    }
    return nullptr;
}

std::unique_ptr<THash> new_crc32_hash(quint32 start_value)
{
    return std::make_unique<TCRC32>(hash_list().first(), qbswap(start_value));
}

std::unique_ptr<THash> new_chained_haval()
{
    return std::make_unique<THaval>(hash_list().last(), true);
}

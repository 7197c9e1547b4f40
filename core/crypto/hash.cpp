/*
 * Brings digests from several sources, OpenSSL, the CRC tables and the block hashes, under one
 * list that is searched by name or by object identifier. A lookup goes in two steps: the list
 * finds the class that has the algorithm, then the class finds the description again and hands it
 * to its make function. Each call gives a new object with a state of its own, while the
 * descriptions and the CRC tables are shared and not changed after they are built. The last two
 * functions make variants that start or continue differently and that no lookup returns.
 */
#include "core/crypto/hash.h"

#include "core/crypto/block_hash.h"
#include "core/crypto/crc.h"
#include "core/crypto/object_identifier.h"
#include "core/crypto/openssl.h"

#include <QtEndian>

#include <openssl/evp.h>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Workers hash, and Qt's threads may still be ending when the program does. OpenSSL must not take its state
// apart under them, as it would at exit.
[[maybe_unused]] const int openssl_outlives_threads = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

class OpenSslHash : public THash {
public:
    // The base takes the description by move, so the name must be read from the base's copy and
    // not from the emptied parameter. A failed fetch leaves a null algorithm; that shows when
    // start() runs and check() throws.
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

    // Initializing a used context resets it, so one object serves any number of messages, and Burn
    // can call this at any time.
    void start() override { check(EVP_DigestInit_ex2(context_.get(), algorithm_.get(), nullptr)); }
    void add(QByteArrayView data) override
    {
        check(EVP_DigestUpdate(context_.get(), data.data(), data.size()));
    }
    QByteArray finish() override
    {
        // OpenSSL writes the full digest without asking for the room there is, so BitLength in the
        // table must be the true size: 256 bits give 32 bytes.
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
        // Built once, by the first thread that gets here, and then shared by all objects. The
        // running register is in value_, not in the table.
        static const TFastCrc crc = TFastCrc::Create(TCrcStyle::CRC32_IEEE, false);
        // The register goes back in as the next start, so it does not matter how a message is cut
        // into updates.
        value_ = quint32(crc(data, value_));
    }
    QByteArray finish() override
    {
        QByteArray digest(sizeof value_, Qt::Uninitialized);
        // Highest byte first: a register of 0x12345678 gives the bytes 12 34 56 78.
        qToBigEndian(value_, digest.data());
        return digest;
    }

    const quint32 start_;
    quint32 value_ = 0;
};

// Gives constructors the one function type that THashClass::make can hold.
template <class Hash>
std::unique_ptr<THash> make(const THashDescription &description)
{
    return std::make_unique<Hash>(description);
}

// The two sizes share a class but not their code: 128 bits are computed here in the program, 160
// by OpenSSL.
std::unique_ptr<THash> make_ripemd(const THashDescription &description)
{
    return description.BitLength == 128 ? make<TRipeMD128>(description) : make<OpenSslHash>(description);
}

// Fifteen variants: five sizes for each of three pass counts. The order matters, as the first is
// the default of the class and new_chained_haval takes the last, haval256.5. The counter supplies
// the final byte of the identifier, from 1 for haval128.3 to 15 for haval256.5.
QList<THashDescription> haval_descriptions()
{
    QList<THashDescription> descriptions;
    char number = 0;
    for (int passes = 3; passes <= 5; ++passes) {
        for (int bits = 128; bits <= 256; bits += 32)
            descriptions.append({u"haval%1.%2"_s.arg(bits).arg(passes),
                                 QByteArray::fromHex("2B06010401818D39020101") + ++number, bits, passes});
    }
    return descriptions;
}

// The first of the class whose field has that value, or null.
template <class Value>
const THashDescription *find_description(const THashClass &hash_class, Value THashDescription::*field,
                                         const Value &value)
{
    // Where several match, list order decides: 256 bits among the HAVAL variants means haval256.3,
    // since three passes come first.
    const auto found = std::ranges::find(hash_class.hash_support, value, field);
    return found != hash_class.hash_support.end() ? &*found : nullptr;
}

[[noreturn]] void refuse(const QString &method)
{
    throw EHashException(
        u"The hash method \"%1\" is unsupported by this object."_s.arg(method).toStdString());
}

} // namespace

std::unique_ptr<THash> THashClass::Create(const QString &name) const
{
    if (name.isEmpty())
        return make(hash_support.first());
    // A name that is wholly a number counts as a size. "224" gives sha224 in the class of sha256,
    // but sha512-224 in that of sha512. Other names must match exactly, in lower case.
    bool is_size = false;
    const int bits = name.toInt(&is_size);
    const THashDescription *found = is_size ? find_description(*this, &THashDescription::BitLength, bits)
                                            : find_description(*this, &THashDescription::name, name);
    if (!found)
        refuse(name);
    return make(*found);
}

std::unique_ptr<THash> THashClass::Create_OID(const QByteArray &oid) const
{
    if (oid.isEmpty())
        return Create();
    const THashDescription *found = find_description(*this, &THashDescription::OID, oid);
    // The message shows the identifier in its dotted form, as the raw bytes would not be readable.
    if (!found)
        refuse(oid_der_to_text(oid));
    return make(*found);
}

bool THashList::registerHash(const THashClass *hash_class)
{
    // Compares addresses, so an equal class at another address would be added as well. An earlier
    // class wins when two have the same algorithm.
    if (classes_.contains(hash_class))
        return false;
    classes_.append(hash_class);
    return true;
}

const THashClass *THashList::find(const QString &name) const
{
    for (const THashClass *hash_class : classes_) {
        if (find_description(*hash_class, &THashDescription::name, name.toLower()))
            return hash_class;
    }
    return nullptr;
}

const THashClass *THashList::find(const QByteArray &oid) const
{
    for (const THashClass *hash_class : classes_) {
        // An empty identifier must match nothing here, or it would pick the first description that
        // has none. Create_OID, in contrast, reads it as a request for the default.
        if (!oid.isEmpty() && find_description(*hash_class, &THashDescription::OID, oid))
            return hash_class;
    }
    return nullptr;
}

const THashList &hash_list()
{
    // Static because the list stores pointers to these elements. It is also built before the list,
    // and therefore destroyed after it.
    static const THashClass classes[] = {
        {{{u"crc-32"_s, QByteArray::fromHex("2B06010401DA470E01"), 32}}, make<TCRC32>},
        {{{u"md5"_s, QByteArray::fromHex("2A864886F70D0205"), 128}}, make<OpenSslHash>},
        {{{u"sha1"_s, QByteArray::fromHex("2B0E03021A"), 160}}, make<OpenSslHash>},
        {{{u"sha256"_s, QByteArray::fromHex("608648016503040201"), 256},
          {u"sha224"_s, QByteArray::fromHex("608648016503040204"), 224}},
         make<OpenSslHash>},
        {{{u"sha512"_s, QByteArray::fromHex("608648016503040203"), 512},
          {u"sha384"_s, QByteArray::fromHex("608648016503040202"), 384},
          {u"sha512-224"_s, QByteArray::fromHex("608648016503040205"), 224},
          {u"sha512-256"_s, QByteArray::fromHex("608648016503040206"), 256}},
         make<OpenSslHash>},
        {{{u"rmd160"_s, QByteArray::fromHex("2B24030201"), 160},
          {u"rmd128"_s, QByteArray::fromHex("2B24030202"), 128}},
         make_ripemd},
        {haval_descriptions(), make<THaval>},
    };
    static const THashList list = [] {
        THashList all;
        for (const THashClass &hash_class : classes)
            all.registerHash(&hash_class);
        return all;
    }();
    return list;
}

std::unique_ptr<THash> find_hash_by_name(QStringView name)
{
    // THashList::find ignores case but THashClass::Create does not. Without this, "SHA256" would
    // find its class and then be refused by it.
    const QString lower_name = name.toString().toLower();
    const THashClass *found = hash_list().find(lower_name);
    return found ? found->Create(lower_name) : nullptr;
}

std::unique_ptr<THash> find_hash_by_oid(QByteArrayView oid)
{
    const QByteArray bytes = oid.toByteArray();
    const THashClass *found = hash_list().find(bytes);
    return found ? found->Create_OID(bytes) : nullptr;
}

std::unique_ptr<THash> new_crc32_hash(quint32 start_value)
{
    // The register is the digest read highest byte first, so the argument is swapped: digest bytes
    // 12 34 56 78 arrive as 0x78563412 and start the register at 0x12345678. Finish32 of a
    // "crc-32" returns a value in just this form.
    return std::make_unique<TCRC32>(hash_list().find(u"crc-32"_s)->hash_support.first(), qbswap(start_value));
}

std::unique_ptr<THash> new_chained_haval()
{
    // The description is that of the ordinary haval256.5, so name and identifier do not tell the
    // two apart; only the flag does.
    return std::make_unique<THaval>(haval_descriptions().last(), true);
}

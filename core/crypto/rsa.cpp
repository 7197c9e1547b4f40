#include "core/crypto/rsa.h"

#include "core/crypto/asn1.h"
#include "core/crypto/bigint.h"
#include "core/crypto/hash.h"
#include "core/text/hex.h"

#include <QFile>

#include <openssl/core_names.h>
#include <openssl/decoder.h>
#include <openssl/param_build.h>
#include <openssl/rsa.h>

using namespace Qt::StringLiterals;

namespace {

using Context = OpenSslPtr<EVP_PKEY_CTX, EVP_PKEY_CTX_free>;

// Others can be forged, or are no digests of a message at all.
bool may_sign(const THash *hash)
{
    return hash && hash->description().name.startsWith("sha"_L1);
}

const uchar *bytes_of(QByteArrayView bytes)
{
    return reinterpret_cast<const uchar *>(bytes.data());
}

std::optional<BigInt> number(const EVP_PKEY *key, const char *name)
{
    const OpenSslErrorCleaner cleaner;
    BigInt value;
    BIGNUM *bignum = value.bignum();
    if (!key || EVP_PKEY_get_bn_param(key, name, &bignum) != 1)
        return std::nullopt;
    return value;
}

// Null where the numbers are no key.
EVP_PKEY *key_from_numbers(const BigInt &n, const BigInt &e, const BigInt &d)
{
    const OpenSslErrorCleaner cleaner;
    const OpenSslPtr<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(OSSL_PARAM_BLD_new());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_N, n.bignum());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_E, e.bignum());
    if (d != 0)
        OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_D, d.bignum());
    const OpenSslPtr<OSSL_PARAM, OSSL_PARAM_free> parameters(OSSL_PARAM_BLD_to_param(builder.get()));

    const Context context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    EVP_PKEY *key = nullptr;
    if (n != 0 && e != 0 && EVP_PKEY_fromdata_init(context.get()) == 1)
        EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_KEYPAIR, parameters.get());
    return key;
}

} // namespace

bool TRSAKey::Load(QByteArrayView key)
{
    const OpenSslErrorCleaner cleaner;
    QByteArray bytes = key.toByteArray();
    if (!bytes.contains("-----BEGIN"))
        bytes = QByteArray::fromBase64(bytes);
    EVP_PKEY *loaded = nullptr;
    const OpenSslPtr<OSSL_DECODER_CTX, OSSL_DECODER_CTX_free> decoder(
        OSSL_DECODER_CTX_new_for_pkey(&loaded, nullptr, nullptr, "RSA", 0, nullptr, nullptr));
    const uchar *from = bytes_of(bytes);
    size_t size = bytes.size();
    OSSL_DECODER_from_data(decoder.get(), &from, &size);
    key_.reset(loaded);
    return have_public_key();
}

bool TRSAKey::LoadFromFile(const QString &path)
{
    clear();
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && Load(file.readAll());
}

bool TRSAKey::LoadPublicKey(QByteArrayView modulus, QByteArrayView public_exponent)
{
    key_.reset(key_from_numbers(BigInt::read(modulus), BigInt::read(public_exponent), 0));
    return have_public_key();
}

bool TRSAKey::LoadPrivateKey(QByteArrayView modulus, QByteArrayView public_exponent,
                             QByteArrayView private_exponent)
{
    key_.reset(key_from_numbers(BigInt::read(modulus), BigInt::read(public_exponent),
                                BigInt::read(private_exponent)));
    return have_public_key();
}

bool TRSAKey::Generate(int keysize)
{
    const OpenSslErrorCleaner cleaner;
    key_.reset(EVP_RSA_gen(keysize));
    return have_public_key();
}

bool TRSAKey::have_private_key() const
{
    return number(key_.get(), OSSL_PKEY_PARAM_RSA_D).has_value();
}

bool TRSAKey::check() const
{
    const std::optional<BigInt> d = number(key_.get(), OSSL_PKEY_PARAM_RSA_D);
    if (!d)
        return false;
    const BigInt n = *number(key_.get(), OSSL_PKEY_PARAM_RSA_N);
    const BigInt message = BigInt::random_range(n);
    const BigInt signature = message.exp_mod(*d, n);
    return signature != message &&
           signature.exp_mod(*number(key_.get(), OSSL_PKEY_PARAM_RSA_E), n) == message;
}

QByteArray TRSAKey::sign(QByteArrayView message, QStringView hash_name) const
{
    const OpenSslErrorCleaner cleaner;
    const std::unique_ptr<THash> hash = find_hash_by_name(hash_name);
    if (!have_private_key() || !may_sign(hash.get()))
        return {};
    const QByteArray digest = hash->hash_der(message);
    const Context context(EVP_PKEY_CTX_new(key_.get(), nullptr));
    size_t size = EVP_PKEY_get_size(key_.get());
    QByteArray signature(size, Qt::Uninitialized);
    if (EVP_PKEY_sign_init(context.get()) != 1 ||
        EVP_PKEY_sign(context.get(), reinterpret_cast<uchar *>(signature.data()), &size, bytes_of(digest),
                      digest.size()) != 1)
        return {};
    return signature;
}

bool TRSAKey::check_sign(QByteArrayView message, QByteArrayView signature) const
{
    if (!have_public_key())
        return false;
    const OpenSslErrorCleaner cleaner;
    const Context context(EVP_PKEY_CTX_new(key_.get(), nullptr));
    size_t size = EVP_PKEY_get_size(key_.get());
    QByteArray signed_digest(size, Qt::Uninitialized);
    if (EVP_PKEY_verify_recover_init(context.get()) != 1 ||
        EVP_PKEY_verify_recover(context.get(), reinterpret_cast<uchar *>(signed_digest.data()), &size,
                                bytes_of(signature), signature.size()) != 1)
        return false;
    signed_digest.truncate(size);

    // The structure only names the hash. What counts is that it equals ours in every byte.
    const std::optional<TASN1Value> digest = parse_asn1(signed_digest);
    if (!digest || digest->values.empty() || digest->values[0].values.empty())
        return false;
    const std::unique_ptr<THash> hash = find_hash_by_oid(digest->values[0].values[0].data);
    return may_sign(hash.get()) && hash->hash_der(message) == signed_digest;
}

QString TRSAKey::ExtractKeysForBinStorage(const QString &kn_prefix) const
{
    QString source;
    const auto add = [&](const char *parameter, QLatin1StringView name) {
        if (const std::optional<BigInt> value = number(key_.get(), parameter))
            source += bytes_to_array_source(kn_prefix + name, value->write()) + "\r\n"_L1;
    };
    add(OSSL_PKEY_PARAM_RSA_N, "_modulus"_L1);
    add(OSSL_PKEY_PARAM_RSA_E, "_publicExponent"_L1);
    if (!have_private_key())
        return source;
    source +=
        "// **************** Do not copy below this line for public application ****************\r\n"_L1;
    add(OSSL_PKEY_PARAM_RSA_D, "_private"_L1);
    add(OSSL_PKEY_PARAM_RSA_FACTOR1, "_prime1"_L1);
    add(OSSL_PKEY_PARAM_RSA_FACTOR2, "_prime2"_L1);
    add(OSSL_PKEY_PARAM_RSA_EXPONENT1, "_exponent1"_L1);
    add(OSSL_PKEY_PARAM_RSA_EXPONENT2, "_exponent2"_L1);
    add(OSSL_PKEY_PARAM_RSA_COEFFICIENT1, "_coeff"_L1);
    return source;
}

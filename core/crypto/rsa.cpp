/*
 * Loads, makes, tests and uses RSA keys, each held as one OpenSSL key in `key_`. Raw numbers,
 * whether passed in by a caller or drawn as new primes, become a key in key_from_numbers(), and
 * number() reads them back for the checks, the fallback signing and the export as source code. An
 * absent half shows as an exponent of 0, so one key type can hold either half. Without a loaded or
 * generated key, signing gives an empty result and checking gives false.
 */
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

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Context = OpenSslPtr<EVP_PKEY_CTX, EVP_PKEY_CTX_free>;

// Others can be forged, or are no digests of a message at all.
bool may_sign(const THash *hash)
{
    // The null test lets callers hand over the result of a hash lookup as it comes. The prefix
    // admits each hash whose name begins with "sha", so a new hash named that way would be
    // accepted for signing and checking too.
    return hash && hash->description().name.startsWith("sha"_L1);
}

const uchar *bytes_of(QByteArrayView bytes)
{
    return reinterpret_cast<const uchar *>(bytes.data());
}

// 0 where the key lacks it.
BigInt number(const EVP_PKEY *key, const char *name)
{
    const OpenSslErrorCleaner cleaner;
    BigInt value;
    // OpenSSL writes into an existing number when this pointer isn't null. With a null one it
    // would allocate a number that nobody here frees.
    BIGNUM *bignum = value.bignum();
    return key && EVP_PKEY_get_bn_param(key, name, &bignum) == 1 ? value : 0;
}

using Numbers = std::initializer_list<std::pair<const char *, BigInt>>;

// Null where the numbers are no key.
EVP_PKEY *key_from_numbers(const BigInt &n, const BigInt &e, Numbers private_numbers = {})
{
    const OpenSslErrorCleaner cleaner;
    const OpenSslPtr<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(OSSL_PARAM_BLD_new());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_N, n.bignum());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_E, e.bignum());
    for (const auto &[name, value] : private_numbers)
        OSSL_PARAM_BLD_push_BN(builder.get(), name, value.bignum());
    // The builder holds only pointers to the pushed numbers until this call copies them, so all of
    // them must live up to here.
    const OpenSslPtr<OSSL_PARAM, OSSL_PARAM_free> parameters(OSSL_PARAM_BLD_to_param(builder.get()));
    const Context context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    // Stays null unless the import succeeds. The caller owns the result.
    EVP_PKEY *key = nullptr;
    // A modulus of 0 never gets to OpenSSL. An `e` of 0 isn't stopped here, since that is how a
    // key without its public half is stored.
    if (n != 0 && EVP_PKEY_fromdata_init(context.get()) == 1)
        EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_KEYPAIR, parameters.get());
    return key;
}

// OpenSSL's own generator takes no wishes about the primes.
EVP_PKEY *key_from_new_primes(int keysize, int msb_min)
{
    // The search for primes below has no limit of its own, so impossible wishes must be turned
    // down before it starts. Null makes Generate() return false.
    if (keysize < 512 || keysize > OPENSSL_RSA_MAX_MODULUS_BITS || msb_min >= 100)
        return nullptr;
    const BigInt e = RSA_F4;
    // `e` has an inverse only if it shares no factor with p - 1 and q - 1. RSA_F4 is 65537, itself
    // a prime, so a candidate is dropped only when prime - 1 is a multiple of it.
    const auto new_prime = [&](int bits) {
        for (;;)
            if (const BigInt prime = BigInt::gen_prime(bits, false, msb_min, true); e.gcd(prime - 1) == 1)
                return prime;
    };
    // An odd size is split unevenly: 1025 gives 512 and 513 bits. The braces matter, for minmax()
    // on a list returns copies, while on two arguments it would return references to temporaries.
    const auto [q, p] = std::minmax({new_prime(keysize / 2), new_prime(keysize - keysize / 2)});
    // In small numbers, p = 11, q = 5 and e = 3 give d = 27, as 3 * 27 = 81 = 2 * 40 + 1. The
    // shortened exponents are then 27 % 10 = 7 and 27 % 4 = 3, and the coefficient is 9, as 5 * 9
    // = 45 = 4 * 11 + 1.
    const BigInt d = e.inv_mod((p - 1) * (q - 1));
    // The exponents go with their factors by number, and the coefficient is the inverse of the
    // second factor modulo the first. Swapping p and q in one place alone would spoil the key.
    return key_from_numbers(p * q, e,
                            {{OSSL_PKEY_PARAM_RSA_D, d},
                             {OSSL_PKEY_PARAM_RSA_FACTOR1, p},
                             {OSSL_PKEY_PARAM_RSA_FACTOR2, q},
                             {OSSL_PKEY_PARAM_RSA_EXPONENT1, d % (p - 1)},
                             {OSSL_PKEY_PARAM_RSA_EXPONENT2, d % (q - 1)},
                             {OSSL_PKEY_PARAM_RSA_COEFFICIENT1, q.inv_mod(p)}});
}

// OpenSSL signs only where it has both halves.
QByteArray sign_by_private_half(const EVP_PKEY *key, QByteArrayView message, QStringView hash_name)
{
    const int size = EVP_PKEY_get_size(key);
    const std::optional<QByteArray> padded = emsa_pkcs1_v15_encode(message, size, hash_name);
    if (!padded)
        return {};
    // The bare operation, padded message ^ d mod n, which needs no public exponent.
    return BigInt::read(*padded)
        .exp_mod(number(key, OSSL_PKEY_PARAM_RSA_D), number(key, OSSL_PKEY_PARAM_RSA_N))
        .write_binary(size);
}

} // namespace

bool TRSAKey::Load(QByteArrayView key)
{
    const OpenSslErrorCleaner cleaner;
    QByteArray bytes = key.toByteArray();
    // PEM is told by its header line and goes to the decoder as it stands. All else is taken for
    // Base64, where fromBase64() skips foreign characters such as line breaks.
    if (!bytes.contains("-----BEGIN"))
        bytes = QByteArray::fromBase64(bytes);
    EVP_PKEY *loaded = nullptr;
    // Null for format and structure and 0 for the selection leave it to the decoder to find out
    // what kind of key it has.
    const OpenSslPtr<OSSL_DECODER_CTX, OSSL_DECODER_CTX_free> decoder(
        OSSL_DECODER_CTX_new_for_pkey(&loaded, nullptr, nullptr, "RSA", 0, nullptr, nullptr));
    const uchar *from = bytes_of(bytes);
    size_t size = bytes.size();
    OSSL_DECODER_from_data(decoder.get(), &from, &size);
    // `loaded` is still null when nothing could be decoded, so the old key goes in either case.
    key_.reset(loaded);
    return have_public_key();
}

bool TRSAKey::LoadFromFile(const QString &path)
{
    // Load() isn't reached when the file can't be opened, so the old key has to go here.
    clear();
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && Load(file.readAll());
}

bool TRSAKey::LoadPublicKey(QByteArrayView modulus, QByteArrayView public_exponent)
{
    key_.reset(key_from_numbers(BigInt::read(modulus), BigInt::read(public_exponent)));
    return have_public_key();
}

bool TRSAKey::LoadPrivateKey(QByteArrayView modulus, QByteArrayView public_exponent,
                             QByteArrayView private_exponent)
{
    key_.reset(key_from_numbers(BigInt::read(modulus), BigInt::read(public_exponent),
                                {{OSSL_PKEY_PARAM_RSA_D, BigInt::read(private_exponent)}}));
    return have_private_key();
}

bool TRSAKey::LoadPrivateKey(QByteArrayView modulus, QByteArrayView private_exponent)
{
    // The empty exponent stands for a missing public half, which sends sign() to
    // sign_by_private_half().
    return LoadPrivateKey(modulus, {}, private_exponent);
}

bool TRSAKey::Generate(int keysize, int msb_min)
{
    const OpenSslErrorCleaner cleaner;
    // The highest bit of a number is set anyway, so a count of 1 asks for nothing special and
    // OpenSSL's generator will do.
    key_.reset(msb_min > 1 ? key_from_new_primes(keysize, msb_min) : EVP_RSA_gen(keysize));
    return have_public_key();
}

bool TRSAKey::have_public_key() const
{
    return number(key_.get(), OSSL_PKEY_PARAM_RSA_E) != 0;
}

bool TRSAKey::have_private_key() const
{
    return number(key_.get(), OSSL_PKEY_PARAM_RSA_D) != 0;
}

bool TRSAKey::check(int nb_test) const
{
    if (!have_public_key() || !have_private_key())
        return false;
    const BigInt n = number(key_.get(), OSSL_PKEY_PARAM_RSA_N);
    // The test comes last, so one message is tried even when `nb_test` is 0 or negative.
    do {
        const BigInt message = BigInt::random_range(n);
        const BigInt signature = message.exp_mod(number(key_.get(), OSSL_PKEY_PARAM_RSA_D), n);
        if (signature == message ||
            signature.exp_mod(number(key_.get(), OSSL_PKEY_PARAM_RSA_E), n) != message)
            return false;
    } while (--nb_test > 0);
    return true;
}

QByteArray TRSAKey::sign(QByteArrayView message, QStringView hash_name) const
{
    const OpenSslErrorCleaner cleaner;
    const std::unique_ptr<THash> hash = find_hash_by_name(hash_name);
    if (!have_private_key() || !may_sign(hash.get()))
        return {};
    if (!have_public_key())
        return sign_by_private_half(key_.get(), message, hash_name);
    // hash_der() puts the digest into the structure that names its hash. The context is told of no
    // hash, so OpenSSL only adds its default PKCS #1 padding, and check_sign() gets these same
    // bytes back.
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
    // `size` now holds what was really recovered, which is less than the key size because the
    // padding is gone. Without the cut, leftover bytes would take part in the comparison.
    signed_digest.truncate(size);

    // The structure only names the hash. What counts is that it equals ours in every byte.
    const std::optional<TASN1Value> digest = parse_asn1(signed_digest);
    // The first value describes the algorithm, and the first value in that is the identifier of
    // the hash. Each level is tested before it is indexed, as the recovered bytes may hold any
    // structure.
    if (!digest || digest->values.empty() || digest->values[0].values.empty())
        return false;
    const std::unique_ptr<THash> hash = find_hash_by_oid(digest->values[0].values[0].data);
    return may_sign(hash.get()) && hash->hash_der(message) == signed_digest;
}

QString TRSAKey::ExtractKeysForBinStorage(const QString &kn_prefix) const
{
    QString source;
    const auto add = [&](const char *parameter, QLatin1StringView name) {
        // A number the key lacks comes as 0 and is left out, so a key without its primes gives no
        // empty arrays.
        if (const BigInt value = number(key_.get(), parameter); value != 0)
            source += bytes_to_array_source(kn_prefix + name, value.write()) + "\r\n"_L1;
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

#pragma once

#include "core/crypto/openssl.h"

#include <QByteArray>
#include <QString>

#include <openssl/evp.h>

// An RSA key with its public half, its private half, or both. Every load forgets the key before it.
class TRSAKey {
public:
    // Keys in PEM or bare Base64: PKCS #1, PKCS #8 without a password, or SubjectPublicKeyInfo. False when
    // there is none.
    bool Load(QByteArrayView key);
    bool LoadFromFile(const QString &path);
    // Numbers in bytes, the highest first.
    bool LoadPublicKey(QByteArrayView modulus, QByteArrayView public_exponent);
    bool LoadPrivateKey(QByteArrayView modulus, QByteArrayView public_exponent,
                        QByteArrayView private_exponent);
    bool LoadPrivateKey(QByteArrayView modulus, QByteArrayView private_exponent); // that half alone
    // Both primes begin with `msb_min` set bits; with 100 or more they would lie too close together.
    bool Generate(int keysize, int msb_min = 1);
    void clear() { key_.reset(); }

    bool have_public_key() const;
    bool have_private_key() const;
    // Whether both halves belong together, tried on that many random messages.
    bool check(int nb_test = 1) const;

    // PKCS #1 v1.5 signatures over a SHA-1 or SHA-2 hash. Empty without a private key, for another hash, or
    // when the key is too short for it.
    QByteArray sign(QByteArrayView message, QStringView hash) const;
    // The signature tells its hash.
    bool check_sign(QByteArrayView message, QByteArrayView signature) const;

    // The numbers as source code, for a program that has its key built in: named by the prefix, in the byte
    // order of the loads, the private ones behind a warning.
    QString ExtractKeysForBinStorage(const QString &kn_prefix) const;

private:
    OpenSslPtr<EVP_PKEY, EVP_PKEY_free> key_;
};

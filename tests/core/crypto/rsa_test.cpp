#include "core/crypto/asn1.h"
#include "core/crypto/rsa.h"

#include <QTemporaryFile>

#include <gtest/gtest.h>
#include <openssl/pem.h>

using namespace Qt::StringLiterals;

namespace {

// Made by `openssl genrsa` for these tests alone.
constexpr QByteArrayView private_key = R"(-----BEGIN PRIVATE KEY-----
MIICdgIBADANBgkqhkiG9w0BAQEFAASCAmAwggJcAgEAAoGBAKpamTSEZJlE1MZd
4yNw+oW2/BzQPzzY30O6R+OYHV/Qju8/33zJyIOpNWdfYIQ1YBEx12WTBFfhzHYQ
DqVmFJiRZXUi8WTpR8Xw6XZ9HYqfo20OkgkNzQ36hRkjyS03muoUBS/a4DkKF2U2
8SwzeT5ag+MITzVFrBCpO7JgDTxdAgMBAAECgYBAh2sLSq80o68ZqQzWKwCq0AK2
A2hA60G/TPvYSZGu7riGBiLpCSJsRRdWnflYe0N1n/SgpEz74Stq+XAi1QUtmxq9
aF+JAiHdX8vqbEEfPPyd6BqaPAONGuUwiXcNMia52bUtbzOXG08t8UA+BruaGCf/
hyLe+38Fy+I7XaTQAQJBAOC9/VXiDbGCPOuLRVFkL9ibK4IfhhDBWQI2whiABYs0
cQKt5zCM0hbAuKzeMBSqj77IB/J0aHSRNXwhAcMR4F0CQQDCDBlsOAINjgpHAydh
/c/m8zB5elsS7i6RDrBR+uOUehDpAnw7j/ZiPkCLs5rGCJjaJGdsKd9n6QZQImvk
4wwBAkBJNtue7OOVHl6GRXqxhzfnErXb0DU2pCZBCGG25Y3oyY6/VrPoJxgR/Xqs
Jj33nZDyj+u22qFkyCFqbL5MNDipAkEAt11JlLqkLfzf91SinXWDRSDe2Jvnfc72
z/oKYZ1r+n0Sh6ziikIyt4lN4vVYNvQexFwMIui6hG1tmsG8JPDsAQJAEpVFJ5gg
TbuEjbis2syFMkyQlTmrB9RyGteLbtQGT8SSKB8bhA++cAsqB7X2GqN/GospoC6/
X41DWRP3liwsaw==
-----END PRIVATE KEY-----
)";
constexpr QByteArrayView traditional_key = R"(-----BEGIN RSA PRIVATE KEY-----
MIICXAIBAAKBgQCqWpk0hGSZRNTGXeMjcPqFtvwc0D882N9DukfjmB1f0I7vP998
yciDqTVnX2CENWARMddlkwRX4cx2EA6lZhSYkWV1IvFk6UfF8Ol2fR2Kn6NtDpIJ
Dc0N+oUZI8ktN5rqFAUv2uA5ChdlNvEsM3k+WoPjCE81RawQqTuyYA08XQIDAQAB
AoGAQIdrC0qvNKOvGakM1isAqtACtgNoQOtBv0z72EmRru64hgYi6QkibEUXVp35
WHtDdZ/0oKRM++EravlwItUFLZsavWhfiQIh3V/L6mxBHzz8negamjwDjRrlMIl3
DTImudm1LW8zlxtPLfFAPga7mhgn/4ci3vt/BcviO12k0AECQQDgvf1V4g2xgjzr
i0VRZC/YmyuCH4YQwVkCNsIYgAWLNHECrecwjNIWwLis3jAUqo++yAfydGh0kTV8
IQHDEeBdAkEAwgwZbDgCDY4KRwMnYf3P5vMweXpbEu4ukQ6wUfrjlHoQ6QJ8O4/2
Yj5Ai7OaxgiY2iRnbCnfZ+kGUCJr5OMMAQJASTbbnuzjlR5ehkV6sYc35xK129A1
NqQmQQhhtuWN6MmOv1az6CcYEf16rCY9952Q8o/rttqhZMghamy+TDQ4qQJBALdd
SZS6pC383/dUop11g0Ug3tib533O9s/6CmGda/p9Eoes4opCMreJTeL1WDb0HsRc
DCLouoRtbZrBvCTw7AECQBKVRSeYIE27hI24rNrMhTJMkJU5qwfUchrXi27UBk/E
kigfG4QPvnALKge19hqjfxqLKaAuv1+NQ1kT95YsLGs=
-----END RSA PRIVATE KEY-----
)";
constexpr QByteArrayView public_key = R"(-----BEGIN PUBLIC KEY-----
MIGfMA0GCSqGSIb3DQEBAQUAA4GNADCBiQKBgQCqWpk0hGSZRNTGXeMjcPqFtvwc
0D882N9DukfjmB1f0I7vP998yciDqTVnX2CENWARMddlkwRX4cx2EA6lZhSYkWV1
IvFk6UfF8Ol2fR2Kn6NtDpIJDc0N+oUZI8ktN5rqFAUv2uA5ChdlNvEsM3k+WoPj
CE81RawQqTuyYA08XQIDAQAB
-----END PUBLIC KEY-----
)";

TRSAKey load(QByteArrayView text)
{
    TRSAKey key;
    EXPECT_TRUE(key.Load(text));
    return key;
}

bool openssl_accepts(QByteArrayView message, const QByteArray &signature, const EVP_MD *hash)
{
    const OpenSslPtr<BIO, BIO_free_all> text(BIO_new_mem_buf(public_key.data(), int(public_key.size())));
    const OpenSslPtr<EVP_PKEY, EVP_PKEY_free> key(PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, nullptr));
    const OpenSslPtr<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    return EVP_DigestVerifyInit(context.get(), nullptr, hash, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), reinterpret_cast<const uchar *>(signature.data()),
                            signature.size(), reinterpret_cast<const uchar *>(message.data()),
                            message.size()) == 1;
}

} // namespace

TEST(RsaKey, OpenSslAcceptsOurSignatureAndNoOther)
{
    const TRSAKey key = load(private_key);
    for (const auto &[name, hash] : {std::pair(u"sha1", EVP_sha1()), {u"sha256", EVP_sha256()}}) {
        QByteArray signature = key.sign("a=1\n", name);
        EXPECT_TRUE(openssl_accepts("a=1\n", signature, hash));
        EXPECT_FALSE(openssl_accepts("a=2\n", signature, hash));
        signature[100] = char(signature[100] ^ 1);
        EXPECT_FALSE(openssl_accepts("a=1\n", signature, hash));
    }
}

TEST(RsaKey, AcceptsTheSignatureOfOpenSslAndNoOther)
{
    // printf 'a=1\n' | openssl dgst -sha1 -sign key.pem | base64
    const QByteArray signature = QByteArray::fromBase64(
        "ngt/axJUbLk8HaEiTUliA9G1o2WzbH3yrVtt60UM7zpBDpHAZ6MzlBc7lRuocTDvN6ZBa3YQNySehyVKbs+KLj"
        "jeYiOHONVRPvKTh2MLrT3CFonmS/rmlOg0fJlj6mo4KmghQYcE/pm/g26Fl3VkzfWojE9gyLA8JamzKF7DMyw=");
    const TRSAKey key = load(public_key);
    EXPECT_TRUE(key.check_sign("a=1\n", signature));
    EXPECT_FALSE(key.check_sign("a=2\n", signature));
    EXPECT_FALSE(key.check_sign("a=1\n", signature + 'x'));
    EXPECT_FALSE(key.check_sign("a=1\n", {}));
    for (qsizetype at = 0; at < signature.size(); ++at) {
        QByteArray changed = signature;
        changed[at] = char(changed[at] ^ 1);
        EXPECT_FALSE(key.check_sign("a=1\n", changed)) << at;
    }
}

// A signature over an MD5 digest is sound arithmetic, but MD5 can be forged.
TEST(RsaKey, OnlySha1AndSha2CanSign)
{
    const TRSAKey key = load(private_key);
    for (const QStringView name : {u"md5", u"crc-32", u"rmd160", u"unknown"})
        EXPECT_TRUE(key.sign("message", name).isEmpty());

    const OpenSslPtr<BIO, BIO_free_all> text(BIO_new_mem_buf(private_key.data(), int(private_key.size())));
    const OpenSslPtr<EVP_PKEY, EVP_PKEY_free> theirs(
        PEM_read_bio_PrivateKey(text.get(), nullptr, nullptr, nullptr));
    const OpenSslPtr<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    QByteArray signature(128, '\0');
    size_t size = signature.size();
    ASSERT_EQ(EVP_DigestSignInit(context.get(), nullptr, EVP_md5(), nullptr, theirs.get()), 1);
    ASSERT_EQ(EVP_DigestSign(context.get(), reinterpret_cast<uchar *>(signature.data()), &size,
                             reinterpret_cast<const uchar *>("message"), 7),
              1);
    EXPECT_FALSE(key.check_sign("message", signature));
}

TEST(RsaKey, ReadsTheFormsOfKeyFiles)
{
    EXPECT_TRUE(load(private_key).check());
    EXPECT_TRUE(load(traditional_key).check());
    const QByteArray lines = traditional_key.toByteArray();
    EXPECT_TRUE(load(lines.sliced(32, lines.lastIndexOf("-----END") - 32)).check()); // bare Base64

    const TRSAKey half = load(public_key);
    EXPECT_FALSE(half.have_private_key());
    EXPECT_FALSE(half.check());
    EXPECT_TRUE(half.sign("message", u"sha1").isEmpty());

    QTemporaryFile file;
    ASSERT_TRUE(file.open() && file.write(private_key.data(), private_key.size()) && file.flush());
    TRSAKey key;
    EXPECT_TRUE(key.LoadFromFile(file.fileName()));
    EXPECT_FALSE(key.Load("-----BEGIN PRIVATE KEY-----\nAAAA\n-----END PRIVATE KEY-----\n"));
    EXPECT_FALSE(key.have_public_key());
    EXPECT_FALSE(key.LoadFromFile(file.fileName() + "-missing"_L1));
}

TEST(RsaKey, TakesBareNumbers)
{
    const QByteArray modulus = QByteArray::fromHex(
        "aa5a993484649944d4c65de32370fa85b6fc1cd03f3cd8df43ba47e3981d5fd08eef3fdf7cc9c883a93567"
        "5f608435601131d765930457e1cc76100ea566149891657522f164e947c5f0e9767d1d8a9fa36d0e92090d"
        "cd0dfa851923c92d379aea14052fdae0390a176536f12c33793e5a83e3084f3545ac10a93bb2600d3c5d");
    TRSAKey key;
    EXPECT_TRUE(key.LoadPublicKey(modulus, QByteArray::fromHex("010001")));
    EXPECT_TRUE(key.check_sign("message", load(private_key).sign("message", u"sha512")));
    EXPECT_FALSE(key.LoadPublicKey({}, {}));

    EXPECT_TRUE(key.LoadPrivateKey(modulus, QByteArray::fromHex("010001"), "not the private exponent"));
    EXPECT_FALSE(key.check());
}

TEST(RsaKey, WritesItsNumbersAsSourceCode)
{
    const QString half = load(public_key).ExtractKeysForBinStorage(u"key"_s);
    EXPECT_TRUE(half.startsWith(u"key_modulus: Array[0..128-1] of byte = "_s));
    EXPECT_TRUE(half.contains(u"\r\nkey_publicExponent: "_s));
    const QString whole = load(private_key).ExtractKeysForBinStorage(u"key"_s);
    EXPECT_TRUE(whole.startsWith(half + u"// **************** Do not copy below this line"_s));
    EXPECT_EQ(whole.count(u"Array["_s), 8);
    EXPECT_EQ(TRSAKey().ExtractKeysForBinStorage(u"key"_s), u"");
}

TEST(RsaKey, GeneratesKeys)
{
    TRSAKey key;
    ASSERT_TRUE(key.Generate(512));
    EXPECT_TRUE(key.check());
    EXPECT_TRUE(key.check_sign("message", key.sign("message", u"sha256")));
    EXPECT_TRUE(key.sign("message", u"sha512").isEmpty()); // 64 bytes are too few for it
    EXPECT_FALSE(key.Generate(100));
}

TEST(RsaKey, GeneratesPrimesThatBeginWithSetBits)
{
    TRSAKey key;
    ASSERT_TRUE(key.Generate(512, 24));
    EXPECT_TRUE(key.check(3));
    EXPECT_TRUE(key.check_sign("message", key.sign("message", u"sha256")));
    const QString source = key.ExtractKeysForBinStorage(u"key"_s).remove(u' ').remove(u'\r').remove(u'\n');
    for (const QString &name : {u"prime1"_s, u"prime2"_s})
        EXPECT_TRUE(source.contains(name + u":Array[0..32-1]ofbyte=($FF,$FF,$FF,"_s, Qt::CaseInsensitive));
    EXPECT_FALSE(key.Generate(512, 200));
}

TEST(RsaKey, ThePrivateHalfAloneSignsAlike)
{
    const TASN1Value numbers = pem_to_asn1(traditional_key.toByteArray()).value();
    TRSAKey key;
    ASSERT_TRUE(key.LoadPrivateKey(numbers.values.at(1).data, numbers.values.at(3).data));
    EXPECT_FALSE(key.have_public_key());
    const QByteArray signature = key.sign("message", u"sha1");
    EXPECT_EQ(signature, load(private_key).sign("message", u"sha1"));
    EXPECT_FALSE(key.check_sign("message", signature));
}

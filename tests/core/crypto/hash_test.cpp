#include "core/crypto/hash.h"
#include "core/crypto/sha1.h"
#include "tests/core/crypto/pattern.h"

#include <QBuffer>
#include <QTemporaryFile>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QList<THashDescription> all_algorithms()
{
    QList<THashDescription> all;
    for (const THashClass *hash_class : hash_list().classes())
        all += hash_class->hash_support;
    return all;
}

} // namespace

// Each value is the start of the digest of all digests of the messages of 0 to 257 bytes. Those of OpenSSL's
// algorithms come from `openssl dgst`, the others from PHP's hash().
TEST(Hash, EveryAlgorithmIsRightAroundItsBlockBorders)
{
    const std::pair<QStringView, const char *> expected[] = {
        {u"md5", "a5c7d02bf5cb2440"},        {u"sha1", "df5736ae6a869640"},
        {u"sha224", "9135bc4a6714ac95"},     {u"sha256", "3c9753cda0977fb9"},
        {u"sha384", "c5912e8971e6e684"},     {u"sha512", "01e7687bda825089"},
        {u"sha512-224", "8a453233de09df68"}, {u"sha512-256", "850d63d0eae8cf92"},
        {u"rmd160", "f74ef553587ee226"},     {u"rmd128", "f5b9ba781561e052"},
        {u"haval128.3", "1ec433a2f9bae323"}, {u"haval160.3", "12a2f8e7dc0569d5"},
        {u"haval192.3", "010e20d149973991"}, {u"haval224.3", "7ae6699b247ebc7f"},
        {u"haval256.3", "a7df62e38f5461ee"}, {u"haval128.4", "6145e5154a60fae0"},
        {u"haval160.4", "d3549c459788edf8"}, {u"haval192.4", "3f090bfca45f0ef9"},
        {u"haval224.4", "6ebb97f3add6f890"}, {u"haval256.4", "545afe60662a47bc"},
        {u"haval128.5", "3a1f9ab960fef703"}, {u"haval160.5", "443221901300f377"},
        {u"haval192.5", "cf9d94979d04a625"}, {u"haval224.5", "e36715a95ffec9b0"},
        {u"haval256.5", "5a3c44cfa6a653dd"},
    };
    EXPECT_EQ(all_algorithms().size(), std::ssize(expected) + 1); // and "crc-32"
    for (const auto &[name, start] : expected) {
        const std::unique_ptr<THash> hash = find_hash_by_name(name);
        ASSERT_TRUE(hash);
        QByteArray digests;
        for (int length = 0; length <= 257; ++length) {
            const QByteArray message = pattern(length);
            hash->Update(message.first(length / 3));
            hash->Update(message.sliced(length / 3));
            digests += hash->finalize();
        }
        EXPECT_EQ(hash->hash(digests).toHex().first(16), start) << hash->description().name.toStdString();
    }
}

TEST(Hash, PublishedDigests)
{
    const std::tuple<QStringView, const char *, const char *> published[] = {
        {u"rmd128", "", "cdf26213a150dc3ecb610f18f6b38b46"},
        {u"rmd128", "abc", "c14a12199c66e4ba84636b0f69144c77"},
        {u"haval128.3", "", "c68f39913f901f3ddf44c707357a7d70"},
        {u"haval256.5", "The quick brown fox jumps over the lazy dog",
         "b89c551cdfe2e06dbd4cea2be1bc7d557416c58ebb4d07cbc94e49f710c55be4"},
        {u"crc-32", "", "00000000"},
        {u"crc-32", "abc", "2c17398c"},
    };
    for (const auto &[name, message, digest] : published)
        EXPECT_EQ(find_hash_by_name(name)->hash(message).toHex(), digest);
}

TEST(Hash, IsFoundByNameInAnyCaseAndByItsIdentifier)
{
    EXPECT_EQ(find_hash_by_name(u"SHA256")->description().name, u"sha256");
    EXPECT_FALSE(find_hash_by_name(u"sha-256"));
    EXPECT_FALSE(find_hash_by_oid({}));
    for (const THashDescription &description : all_algorithms())
        EXPECT_EQ(find_hash_by_oid(description.OID)->description().name, description.name);
    EXPECT_EQ(find_hash_by_name(u"haval256.5")->description().OID.toHex(), "2b06010401818d390201010f");
}

TEST(Hash, TheDerFormNamesTheAlgorithm)
{
    const std::unique_ptr<THash> hash = find_hash_by_name(u"sha256");
    EXPECT_EQ(hash->hash_der("abc").toHex(),
              "3031300d060960864801650304020105000420" + hash->hash("abc").toHex());
}

TEST(Hash, FinishingTwiceIsAnError)
{
    const std::unique_ptr<THash> hash = find_hash_by_name(u"md5");
    EXPECT_THROW(hash->finalize(), EHashException);
    hash->Update({});
    EXPECT_EQ(hash->finalize().toHex(), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_THROW(hash->finalize(), EHashException);
}

TEST(Hash, AFileAboveOneMebibyteIsToldByThreeSamples)
{
    const std::unique_ptr<THash> hash = find_hash_by_name(u"sha1");
    QByteArray bytes = pattern(0x100000);
    bytes[0x80000] = 'm';
    QBuffer file(&bytes);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(hash->hash_file(file), hash->hash(bytes));
    bytes += 'x';
    EXPECT_EQ(hash->hash_file(file),
              hash->hash(bytes.first(32768) + bytes.sliced(0x80000, 32768) + bytes.last(32768)));
}

// The expected values come from a Python version.
TEST(Hash, FoldsToNumbers)
{
    const std::unique_ptr<THash> hash = find_hash_by_name(u"sha1");
    hash->Update("abc");
    EXPECT_EQ(hash->Finish64(), Q_UINT64_C(0x14E2DF6DCFD38A58));
    hash->Update("abc");
    EXPECT_EQ(hash->Finish32(), 0xC52FFC8Fu);
    hash->Update("abc");
    EXPECT_EQ(hash->Finish16(), 0x6BBDu);
    hash->Update("abc");
    EXPECT_EQ(hash->Finish08(), 0xACu);
}

TEST(Sha1, OfTextsAndFiles)
{
    EXPECT_EQ(sha1_text_hex(u"Grüße"), u"f649751d6e1bb46f8c86a8e0300237c33df07074");
    QByteArray bytes = "abc";
    QBuffer file(&bytes);
    EXPECT_FALSE(sha1_file_hex(file)); // not open
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(sha1_file_hex(file), u"a9993e364706816aba3e25717850c26c9cd0d89d");
}

TEST(Hash, ACrcGoesOnFromAnEarlierDigest)
{
    const auto crc = new_crc32_hash(0);
    crc->Update("12345");
    EXPECT_EQ(new_crc32_hash(crc->Finish32())->hash("6789").toHex(), "89a1897f");
}

TEST(Hash, TheChainedHavalRemembersEarlierMessages)
{
    const auto chained = new_chained_haval();
    const QByteArray first = chained->hash("abc");
    EXPECT_NE(first, find_hash_by_name(u"haval256.5")->hash("abc"));
    const QByteArray after_init = chained->hash("abc");
    EXPECT_NE(after_init, first);

    const auto other = new_chained_haval();
    EXPECT_EQ(other->hash("abc"), first);
    other->Update("abc");
    EXPECT_NE(other->finalize(), after_init);
}

TEST(Hash, AClassChoosesAmongItsOwnAlgorithms)
{
    const THashClass &sha2 = *hash_list().find(u"sha224"_s);
    EXPECT_EQ(sha2.Create()->description().name, u"sha256");
    EXPECT_EQ(sha2.Create(u"224"_s)->description().name, u"sha224");
    EXPECT_EQ(hash_list().find(u"haval128.5"_s)->Create(u"256"_s)->description().name, u"haval256.3");
    EXPECT_THROW(sha2.Create(u"sha384"_s), EHashException);
    EXPECT_THROW(sha2.Create(u"384"_s), EHashException);
    try {
        sha2.Create_OID(QByteArray::fromHex("2B0E03021A"));
        ADD_FAILURE();
    } catch (const EHashException &error) {
        EXPECT_STREQ(error.what(), "The hash method \"1.3.14.3.2.26\" is unsupported by this object.");
    }
}

TEST(Hash, AListFindsTheFirstClassThatIsRegistered)
{
    const THashClass *md5 = hash_list().find(u"md5"_s);
    const THashClass second = *md5;
    THashList list = hash_list();
    EXPECT_FALSE(list.registerHash(md5));
    EXPECT_TRUE(list.registerHash(&second));
    EXPECT_EQ(list.find(u"MD5"_s), md5);
    EXPECT_TRUE(list.unregisterHash(md5));
    EXPECT_FALSE(list.unregisterHash(md5));
    EXPECT_EQ(list.find(md5->hash_support.first().OID), &second);
}

TEST(Hash, ABurnedMessageIsGoneAndAStreamIsReadNoFurtherThanAsked)
{
    const auto hash = find_hash_by_name(u"md5");
    hash->Update("given up");
    hash->Burn();
    EXPECT_THROW(hash->finalize(), EHashException);

    QBuffer stream;
    stream.setData(QByteArray(100'000, 'a'));
    stream.open(QIODevice::ReadOnly);
    EXPECT_EQ(hash->Update(stream, 70'000), 70'000);
    EXPECT_EQ(stream.pos(), 70'000);
    EXPECT_EQ(hash->finalize(), find_hash_by_name(u"md5")->hash(QByteArray(70'000, 'a')));
}

TEST(Hash, SeveralFilesMakeOneSha1)
{
    QTemporaryFile first, second;
    ASSERT_TRUE(first.open() && first.write("a") && first.flush());
    ASSERT_TRUE(second.open() && second.write("bc") && second.flush());
    const FileListDigest both = sha1_file_list({first.fileName(), second.fileName()}).value();
    EXPECT_EQ(both.digest.toHex(), "a9993e364706816aba3e25717850c26c9cd0d89d");
    EXPECT_EQ(both.size, 3);
    EXPECT_FALSE(sha1_file_list({first.fileName(), first.fileName() + u".missing"_s}));
}

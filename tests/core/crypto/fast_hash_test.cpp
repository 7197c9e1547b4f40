#include "core/crypto/fast_hash.h"
#include "tests/core/crypto/pattern.h"

#include <QBuffer>
#include <QTemporaryFile>
#include <QtEndian>

#include <gtest/gtest.h>

TEST(SeaHash, MatchesThePublishedValueWithItsBytesReversed)
{
    EXPECT_EQ(seahash("to be or not to be", 0), qbswap(Q_UINT64_C(0x1B993A826F4AE575)));
}

// The expected values of the chains come from a plain Python version.
TEST(SeaHash, EveryLengthOfTail)
{
    quint64 hash = 0;
    for (int length = 0; length < 100; ++length)
        hash = seahash(pattern(length), hash);
    EXPECT_EQ(hash, Q_UINT64_C(0x0736A65D7F619F66));
}

TEST(SeaHash, ARunningHashDependsOnTheCut)
{
    THashSeaHash whole;
    whole.Update("abc");
    EXPECT_EQ(whole.HashAsUInt64(), Q_UINT64_C(0x715305160AA75AA8));
    EXPECT_EQ(whole.HashAsCardinal(), 0x0AA75AA8u);
    EXPECT_EQ(whole.HashAsString(), u"715305160AA75AA8");
    EXPECT_EQ(whole.HashAsBytes().toHex(), "a85aa70a16055371");

    THashSeaHash pieces;
    pieces.Update("ab");
    pieces.Update("c");
    EXPECT_NE(pieces.HashAsUInt64(), whole.HashAsUInt64());
}

TEST(SeaHash, ABufferIsHashedWholeAndAFileFromWhereItStands)
{
    QByteArray bytes = pattern(40000);
    QBuffer buffer(&bytes);
    QTemporaryFile file;
    ASSERT_TRUE(buffer.open(QIODevice::ReadOnly) && file.open() && file.write(bytes) == bytes.size());
    buffer.seek(4);
    file.seek(4);

    THashSeaHash of_buffer, of_file, expected;
    EXPECT_TRUE(of_buffer.Update(buffer));
    EXPECT_EQ(of_buffer.HashAsUInt64(), seahash(bytes, quint64(-59)));

    EXPECT_TRUE(of_file.Update(file));
    expected.Update(bytes.sliced(4, 32768));
    expected.Update(bytes.sliced(4 + 32768));
    EXPECT_EQ(of_file.HashAsUInt64(), expected.HashAsUInt64());

    file.close();
    EXPECT_FALSE(of_file.Update(file));
}

TEST(Murmur2Variant, KeepsItsOwnValues)
{
    EXPECT_EQ(murmur2_variant_hash({}, 0), 0u);
    EXPECT_EQ(murmur2_variant_hash("abc", 0), 0x1E0D2E06u);
    quint32 hash = 0;
    for (int length = 0; length < 9; ++length)
        hash = murmur2_variant_hash(pattern(length), hash);
    EXPECT_EQ(hash, 0x173BC6E2u);
}

/*
 * Checks the stored form of log arguments: a byte for the kind, then a value whose layout depends
 * on it. Each case is written to a buffer, compared byte by byte, and read back from the same
 * buffer. The second test reads damaged data.
 */
#include "core/log/argument_stream.h"
#include "core/streams/stream_io.h"

#include <QBuffer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Sets kind and value directly, for kinds that the test doesn't get from a constructor of TVarRec.
TVarRec argument(TVarRecKind kind, decltype(TVarRec::value) value)
{
    TVarRec argument;
    argument.kind = kind;
    argument.value = std::move(value);
    return argument;
}

TEST(StoredArgument, HasItsBytesAndComesBack)
{
    // Integers and lengths are stored in groups of seven bits, highest first, and the high bit
    // marks the last byte. -65 is -1 * 128 + 63, which gives 7f and then 3f with the high bit set,
    // bf. Texts have their length in UTF-8 bytes in front, so the euro sign has 3, stored as 83.
    // Pointers, currency and 64-bit numbers take eight bytes, lowest first.
    const std::pair<TVarRec, const char *> cases[] = {
        {TVarRec(0), "0080"},
        {TVarRec(-65), "007fbf"},
        {TVarRec(true), "0101"},
        {argument(TVarRecKind::AnsiChar, qint64('A')), "0241"},
        {TVarRec(1.5), "0300000000000000c0ff3f000000000000"},
        {argument(TVarRecKind::ShortString, "ab"_qba), "04826162"},
        {argument(TVarRecKind::Pointer, qint64(0x1234)), "053412000000000000"},
        {argument(TVarRecKind::Interface, qint64(-1)), "0effffffffffffffff"},
        {TVarRec(QChar(0x20AC)), "09ac20"},
        {TVarRec("\xff\x00"_qba), "0b82ff00"},
        {argument(TVarRecKind::Currency, qint64(15000)), "0c983a000000000000"},
        {argument(TVarRecKind::Variant, u"\u20ac"_s), "0d83e282ac"},
        {TVarRec(qint64(7)), "100700000000000000"},
        {TVarRec(u"\u20ac"_s), "1183e282ac"},
    };
    for (const auto &[original, bytes] : cases) {
        QBuffer stream;
        stream.open(QIODevice::ReadWrite);
        varrec_write(stream, original);
        EXPECT_EQ(stream.data().toHex(), bytes);
        stream.seek(0);
        const TVarRec read = varrec_read(stream);
        EXPECT_EQ(read.kind, original.kind) << bytes;
        EXPECT_EQ(read.value, original.value) << bytes;
        // Reading must use up exactly what was written, or the next argument in a log would start
        // at the wrong byte.
        EXPECT_TRUE(stream.atEnd()) << bytes;
    }
}

TEST(StoredArgument, SurvivesDamage)
{
    QBuffer stream;
    stream.setData(QByteArray::fromHex("63"
                                       "11"
                                       "087fffffff"));
    stream.open(QIODevice::ReadOnly);
    // An unknown kind takes up its own byte and no more, so the next read starts at the text. That
    // one claims more bytes than are left and has to throw.
    EXPECT_EQ(varrec_read(stream).kind, TVarRecKind(0x63)); // unknown, and without a value
    EXPECT_THROW(varrec_read(stream), EReadError);          // a text of 34 GB
}

} // namespace

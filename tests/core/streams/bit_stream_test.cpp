#include "core/streams/bit_stream.h"
#include "core/streams/byte_stream.h"
#include "core/streams/utf8_stream_reader.h"

#include <QBuffer>

#include <gtest/gtest.h>

#include <array>

using namespace Qt::StringLiterals;

namespace {

TEST(GetBitsAt, CountsFromTheLowestBit)
{
    const uchar bytes[] = {0xF0, 0x0F, 0x12, 0x34, 0x56};
    const std::tuple<int, int, quint32> cases[] = {
        {4, 8, 0xFF}, {0, 12, 0xFF0}, {8, 32, 0x5634120F}, {5, 32, 0xB1A0907F}, {39, 1, 0}, {38, 1, 1},
    };
    for (const auto &[index, count, bits] : cases)
        EXPECT_EQ(get_bits_at(bytes, index, count), bits) << index;
}

TEST(Bitstream, CountsFromTheHighestBit)
{
    std::array<uchar, 2> bytes{0xA5, 0x0F};
    TBitstream stream(bytes);
    EXPECT_EQ(stream.get_bits(4), 0xAu);
    EXPECT_EQ(stream.show_bits(4, 4), 0u);
    EXPECT_EQ(stream.get_bits(8), 0x50u);
    EXPECT_EQ(stream.get_bits(8), 0xFu); // only four were left
    EXPECT_EQ(stream.bit_index(), 16);

    bytes = {0x00, 0x7F};
    TBitstream writer(bytes, 12);
    writer.skip_bits(6);
    writer.put_bits(3, 5);
    EXPECT_EQ(bytes, (std::array<uchar, 2>{0x02, 0xFF}));
    EXPECT_EQ(writer.align_byte(), 12);
    writer.put_bits(4, 0);
    EXPECT_EQ(bytes[1], 0xFF);
    writer.skip_bits(-99);
    EXPECT_EQ(writer.bit_index(), 0);
}

TEST(ByteStream, GivesNothingWhereTooLittleIsLeft)
{
    TByteStream stream("\x12\x34\x40\x7f\x40"_qba);
    EXPECT_EQ(stream.read_big<quint16>(), 0x1234);
    stream.skip(-5);
    EXPECT_EQ(stream.read_little<quint16>(), 0x3412);
    EXPECT_EQ(stream.read_big<quint32>(), std::nullopt);
    EXPECT_EQ(stream.read_ebml64(), 127u);
    EXPECT_EQ(stream.read_ebml64(), std::nullopt);
    EXPECT_EQ(stream.size_left(), 1);
    stream.skip(100);
    EXPECT_EQ(stream.read_buffer(1), std::nullopt);
}

TEST(Utf8StreamReader, CutsAtStopCharacters)
{
    QBuffer stream;
    stream.setData("\xef\xbb\xbf"
                   "caf\xc3\xa9, t\xe2\x82\xac\xe2\x82\xacx;last");
    stream.open(QIODevice::ReadOnly);
    TUTF8StreamReader reader(&stream);
    EXPECT_EQ(reader.ReadText(u",;", false), u"caf\u00e9"_s);
    EXPECT_EQ(reader.ReadText(u"\u20ac", true), u" t\u20ac"_s);
    EXPECT_EQ(reader.ReadText(u"\u20ac", false), u""_s);
    EXPECT_EQ(reader.ReadText(u";", false), u"x"_s);
    EXPECT_EQ(reader.ReadText(u";", false), u"last"_s);
    EXPECT_EQ(reader.ReadText(u";", false), std::nullopt);
}

} // namespace

/*
 * Pins down how bits, bytes and characters are taken from memory or from a device. get_bits_at
 * counts from the low end of a byte and TBitstream from the high end, so the same index means
 * different bits. TBitstream and a writable TByteStream work directly in the caller's array and
 * keep a position that stays inside it. TUTF8StreamReader reads its device ahead in pages, so the
 * device's position does not tell how much text was handed out.
 */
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
    // As a little-endian number the bytes are 0x5634120FF0, and a field is that number shifted
    // right by the index. Index 5 with 32 bits touches all five bytes and gives 0xB1A0907F.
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
    // Looks at bits 8 to 11, four past the position, without moving: the next read still starts at
    // bit 4 and joins 5 and 0 to 0x50.
    EXPECT_EQ(stream.show_bits(4, 4), 0u);
    EXPECT_EQ(stream.get_bits(8), 0x50u);
    EXPECT_EQ(stream.get_bits(8), 0xFu); // only four were left
    EXPECT_EQ(stream.bit_index(), 16);

    bytes = {0x00, 0x7F};
    // The limit of 12 bits lies inside the second byte. 5 is 101, so bits 6, 7 and 8 change and
    // their neighbours stay. From bit 9, aligning would reach 16 but stops at 12, where put_bits
    // finds no room and changes nothing.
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
    // Three bytes are left, too few for a quint32, and the position stays: the next read still
    // finds 40 7f, which holds 127. The last 40 announces two bytes as well, but its second is
    // absent.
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
    // The literal is split because c, a and f are hex digits and would be drawn into the escape
    // before them.
    stream.setData("\xef\xbb\xbf"
                   "caf\xc3\xa9, t\xe2\x82\xac\xe2\x82\xacx;last");
    stream.open(QIODevice::ReadOnly);
    TUTF8StreamReader reader(&stream);
    EXPECT_EQ(reader.ReadText(u",;", false), u"caf\u00e9"_s);
    EXPECT_EQ(reader.ReadText(u"\u20ac", true), u" t\u20ac"_s);
    // Two stop characters in a row enclose an empty text, which is still a result. nullopt means
    // that nothing is left; a last piece without a stop character is given as usual.
    EXPECT_EQ(reader.ReadText(u"\u20ac", false), u""_s);
    EXPECT_EQ(reader.ReadText(u";", false), u"x"_s);
    EXPECT_EQ(reader.ReadText(u";", false), u"last"_s);
    EXPECT_EQ(reader.ReadText(u";", false), std::nullopt);
}

TEST(Bitstream, PassesWideFieldsAndBytesAtAnyBit)
{
    std::array<uchar, 9> bytes{};
    TBitstream stream(bytes);
    stream.put_bits(4, 0xF);
    stream.put_bits(64, 0x0123456789ABCDEF);
    EXPECT_EQ(bytes, (std::array<uchar, 9>{0xF0, 0x12, 0x34, 0x56, 0x78, 0x9A, 0xBC, 0xDE, 0xF0}));
    stream.skip_bits(-64);
    EXPECT_EQ(stream.show_bits(64), 0x0123456789ABCDEFu);

    std::array<uchar, 3> buffer{};
    EXPECT_EQ(stream.get_buffer(buffer), 3);
    EXPECT_EQ(buffer, (std::array<uchar, 3>{0x01, 0x23, 0x45}));
    stream.skip_bits(28);
    // The position is 56 of 72 bits, so two bytes are left and the third in the buffer keeps its
    // old 0x45.
    EXPECT_EQ(stream.get_buffer(buffer), 2);
    EXPECT_EQ(buffer, (std::array<uchar, 3>{0xDE, 0xF0, 0x45}));
}

TEST(ByteStream, WritesWhatHasRoom)
{
    std::array<char, 9> bytes{};
    auto stream = TByteStream::writable(bytes);
    // The extra parentheses keep the macro from splitting its argument at the comma of the
    // template list.
    EXPECT_TRUE((stream.write_big<quint32, 3>(0x123456)));
    EXPECT_TRUE((stream.write_little<quint32, 3>(0x123456)));
    EXPECT_TRUE(stream.write_ebml64(127));
    // 3 + 3 + 2 bytes are used and one is free; half a number is not written.
    EXPECT_FALSE(stream.write_big<quint16>(0xFFFF));
    EXPECT_EQ(QByteArray(bytes.data(), 9).toHex(), "123456563412407f00");

    stream.skip(-8);
    EXPECT_EQ((stream.read_big<quint32, 3>()), 0x123456u);
    EXPECT_EQ((stream.read_little<quint32, 3>()), 0x123456u);
    EXPECT_FALSE(TByteStream("constant").write_buffer("x"));
}

TEST(Utf8StreamReader, ReadsAheadOnePage)
{
    // Asking for 1 gives a page of 128 bytes, asking for 201 gives 204, the next multiple of four.
    for (const auto &[wanted, page] : {std::pair{1, 128}, {201, 204}}) {
        QBuffer stream;
        stream.setData(QByteArray("word;").repeated(100));
        stream.open(QIODevice::ReadOnly);
        EXPECT_EQ(TUTF8StreamReader(&stream, {}, true, wanted).ReadText(u";", false), u"word"_s);
        EXPECT_EQ(stream.pos(), page);
    }
}

TEST(Utf8StreamReader, PeeksAndStopsAtWholeCharacters)
{
    // Both faces begin with the same unit, and the first one straddles two pages.
    const QString first = u" \u00a0"_s + QString(2045, u'a') + u"\U0001F600"_s;
    QBuffer stream;
    stream.setData(QStringEncoder(QStringConverter::Utf16BE)(first + u"\U0001F601rest"_s));
    stream.open(QIODevice::ReadOnly);
    TUTF8StreamReader reader(&stream, QStringConverter::Utf16BE);

    qsizetype position = 0;
    // The spaces and letters fill 2047 units, so the surrogates of the first face lie on both
    // sides of byte 4096. Both faces start with D83D, and a match on single units would stop too
    // early.
    const auto piece = reader.PeekText(u";\U0001F601", position, false, true).value();
    EXPECT_EQ(piece.text, first.sliced(2));
    EXPECT_EQ(piece.stop_character, U'\U0001F601');
    // position has moved past the stop character, but the reader has not: ReadText below starts at
    // the beginning and keeps the two spaces that the first peek dropped.
    EXPECT_EQ(reader.PeekText(u";", position, false).value().text, u"rest"_s);
    EXPECT_EQ(reader.ReadText(u"\U0001F601", false), first);
}

} // namespace

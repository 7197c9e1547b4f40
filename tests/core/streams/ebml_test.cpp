/*
 * Checks numbers of variable length, whose leading zero bits tell how many bytes they take. The
 * tables fix the exact bytes, and the loop then checks that decoding undoes encoding. A number
 * that does not fit into nine bytes yields an empty code, which the tables see as an empty hex
 * text.
 */
#include "core/streams/ebml.h"

#include <QByteArray>

#include <gtest/gtest.h>

#include <limits>

namespace {

QByteArray hex(const EbmlCode &code)
{
    return QByteArray(reinterpret_cast<const char *>(code.data()), code.size()).toHex();
}

TEST(Ebml, WritesTheStoredBytes)
{
    // Each byte of length gives seven data bits, minus the all-ones pattern, so the size grows at
    // 127 and at 16383. With nine bytes the first is 00 and the marker opens the second, which
    // leaves 63 bits.
    const std::pair<quint64, const char *> numbers[] = {
        {0, "80"},
        {126, "fe"},
        {127, "407f"}, // not ff: data bits that are all ones are avoided
        {16382, "7ffe"},
        {16383, "203fff"},
        {(quint64(1) << 56) - 2, "01fffffffffffffe"},
        {(quint64(1) << 56) - 1, "0080ffffffffffffff"},
        {(quint64(1) << 63) - 2, "00fffffffffffffffe"},
        {(quint64(1) << 63) - 1, ""},
        {~quint64(0), ""},
    };
    for (const auto &[number, bytes] : numbers)
        EXPECT_EQ(hex(ebml_encode(number)), bytes) << number;
    EXPECT_EQ(hex(ebml_encode(5, 3)), "200005");

    // The data bits hold two's complement, so one byte reaches from -64 to 63 and all ones is a
    // plain -1. -65 in 14 bits is 3fbf, and with the marker 4000 it becomes 7fbf.
    const std::pair<qint64, const char *> signed_numbers[] = {
        {0, "80"},
        {-1, "ff"},
        {63, "bf"},
        {64, "4040"},
        {100, "4064"},
        {-65, "7fbf"},
        {-(qint64(1) << 62), "00c000000000000000"},
        {qint64(1) << 62, ""},
    };
    for (const auto &[number, bytes] : signed_numbers)
        EXPECT_EQ(hex(ebml_encode_signed(number)), bytes) << number;
    EXPECT_EQ(hex(ebml_encode_signed(-1, 3)), "3fffff");
}

TEST(Ebml, ReadsWhatItWroteInEveryLength)
{
    for (int shift = 0; shift < 62; ++shift) {
        for (const qint64 near : {-1, 0, 1}) {
            const qint64 number = (qint64(1) << shift) + near;
            for (int length = 1; length <= 9; ++length) {
                const EbmlCode code = ebml_encode(number, length);
                EXPECT_EQ(ebml_length(code[0]), code.size());
                EXPECT_EQ(ebml_decode(code), quint64(number));
                // A number that is not negative has a zero sign bit, so the unsigned decoder reads
                // its signed code too.
                EXPECT_EQ(ebml_decode(ebml_encode_signed(number, length)), quint64(number));
                EXPECT_EQ(ebml_decode_signed(ebml_encode_signed(-number, length)), -number);
            }
        }
    }
    EXPECT_EQ(ebml_decode({0, 0x7F, 1, 1, 1, 1, 1, 1, 1}), 0u); // nine bytes without a marker
}

TEST(Ebml, TakesNoMoreThanNineBytes)
{
    EXPECT_EQ(ebml_encode(5, 12), ebml_encode(5, 9));
    EXPECT_EQ(ebml_encode_signed(-5, 12), ebml_encode_signed(-5, 9));
}

} // namespace

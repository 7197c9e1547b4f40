#include "core/crypto/crc.h"

#include <QByteArray>

#include <gtest/gtest.h>

TEST(FastCrc, GivesTheCheckValuesOfTheCatalogues)
{
    constexpr quint64 ones = ~quint64(0);
    const struct {
        TCrcStyle style;
        bool le;
        quint64 initial, final_xor, check;
    } catalogue[] = {
        {TCrcStyle::CRC4_ITU, true, 0, 0, 0x7},
        {TCrcStyle::CRC5_EPC, false, 0x09, 0, 0x00},
        {TCrcStyle::CRC5_ITU, true, 0, 0, 0x07},
        {TCrcStyle::CRC5_USB, true, 0x1F, 0x1F, 0x19},
        {TCrcStyle::CRC6_ITU, true, 0, 0, 0x06},
        {TCrcStyle::CRC7, false, 0, 0, 0x75},
        {TCrcStyle::CRC8_CCIT, false, 0, 0, 0xF4},
        {TCrcStyle::CRC8_Dallas, true, 0, 0, 0xA1},
        {TCrcStyle::CRC8, false, 0, 0, 0xBC},
        {TCrcStyle::CRC8_SAE, false, 0xFF, 0xFF, 0x4B},
        {TCrcStyle::CRC8_WCDMA, true, 0, 0, 0x25},
        {TCrcStyle::CRC10, false, 0, 0, 0x199},
        {TCrcStyle::CRC11, false, 0x1A, 0, 0x5A3},
        {TCrcStyle::CRC12, false, 0, 0, 0xF5B},
        {TCrcStyle::CRC15_CAN, false, 0, 0, 0x059E},
        {TCrcStyle::CRC16_IBM, true, 0, 0, 0xBB3D},
        {TCrcStyle::CRC16_CCITT, false, 0xFFFF, 0, 0x29B1},
        {TCrcStyle::CRC16_T10_DIF, false, 0, 0, 0xD0DB},
        {TCrcStyle::CRC16_DNP, true, 0, 0xFFFF, 0xEA82},
        {TCrcStyle::CRC16_DECT, false, 0, 0, 0x007F},
        {TCrcStyle::CRC24, false, 0xFEDCBA, 0, 0x7979BD},
        {TCrcStyle::CRC24_Radix_64, false, 0xB704CE, 0, 0x21CF02},
        {TCrcStyle::CRC30, false, 0x3FFFFFFF, 0x3FFFFFFF, 0x04C34ABF},
        {TCrcStyle::CRC32_IEEE, false, 0, 0, 0x89A1897F},
        {TCrcStyle::CRC32_IEEE, true, 0xFFFFFFFF, 0xFFFFFFFF, 0xCBF43926},
        {TCrcStyle::CRC32C, true, 0xFFFFFFFF, 0xFFFFFFFF, 0xE3069283},
        {TCrcStyle::CRC32K, true, 0xFFFFFFFF, 0, 0xD2C22F51},
        {TCrcStyle::CRC32Q, false, 0, 0, 0x3010BF7F},
        {TCrcStyle::CRC64_ISO, true, ones, ones, 0xB90956C775A41001},
        {TCrcStyle::CRC64_ECMA_182, false, 0, 0, 0x6C40DF5F0B497347},
    };
    for (const auto &row : catalogue) {
        const TFastCrc crc = TFastCrc::Create(row.style, row.le);
        EXPECT_EQ(crc("123456789", row.initial) ^ row.final_xor, row.check) << int(row.style);
    }
}

TEST(FastCrc, PiecesGiveTheSameAsTheWhole)
{
    QByteArray bytes(200011, '\0');
    for (int index = 0; index < bytes.size(); ++index)
        bytes[index] = char(index ^ index >> 9);
    for (const bool le : {true, false}) {
        const TFastCrc crc = TFastCrc::Create(TCrcStyle::CRC32C, le);
        quint64 in_pieces = 0x12345678;
        for (qsizetype at = 0, length = 0; at < bytes.size(); at += length++)
            in_pieces =
                crc(QByteArrayView(bytes).sliced(at).first(qMin(length, bytes.size() - at)), in_pieces);
        EXPECT_EQ(crc(bytes, 0x12345678), in_pieces);
    }
}

TEST(FastCrc, APolynomialMustFitItsWidth)
{
    EXPECT_FALSE(TFastCrc::Create(0, 1, true));
    EXPECT_FALSE(TFastCrc::Create(65, 1, true));
    EXPECT_FALSE(TFastCrc::Create(8, 0x100, true));
    EXPECT_TRUE(TFastCrc::Create(8, 0xFF, true));
}

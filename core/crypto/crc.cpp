/*
 * Computes CRCs of 1 to 64 bits with either bit order, eight bytes at a time. The constructor
 * fills eight tables from the polynomial, and the call operator runs the data through them, or
 * through the processor's own instruction for CRC-32C. Nothing is inverted at the start or the
 * end, so a result can be passed as `start` to continue with more data.
 */
#include "core/crypto/crc.h"

#include <QtEndian>

#include <immintrin.h>

namespace {

struct CrcDescriptor {
    int bits;
    quint64 poly;
};

// Indexed by TCrcStyle, so the order must match the enum; the assertion below compares only the
// count. The highest term is left out: 0x1021 with 16 bits stands for x^16 + x^12 + x^5 + 1.
constexpr CrcDescriptor crc_descriptors[] = {
    {1, 0x1},                 // CRC1
    {4, 0x3},                 // CRC4_ITU
    {5, 0x09},                // CRC5_EPC
    {5, 0x15},                // CRC5_ITU
    {5, 0x05},                // CRC5_USB
    {6, 0x03},                // CRC6_ITU
    {7, 0x09},                // CRC7
    {8, 0x07},                // CRC8_CCIT
    {8, 0x31},                // CRC8_Dallas
    {8, 0xD5},                // CRC8
    {8, 0x1D},                // CRC8_SAE
    {8, 0x9B},                // CRC8_WCDMA
    {10, 0x233},              // CRC10
    {11, 0x385},              // CRC11
    {12, 0x80F},              // CRC12
    {15, 0x4599},             // CRC15_CAN
    {16, 0x8005},             // CRC16_IBM
    {16, 0x1021},             // CRC16_CCITT
    {16, 0x8BB7},             // CRC16_T10_DIF
    {16, 0x3D65},             // CRC16_DNP
    {16, 0x0589},             // CRC16_DECT
    {24, 0x5D6DCB},           // CRC24
    {24, 0x864CFB},           // CRC24_Radix_64
    {30, 0x2030B9C7},         // CRC30
    {32, 0x04C11DB7},         // CRC32_IEEE
    {32, 0x1EDC6F41},         // CRC32C
    {32, 0x741B8CD7},         // CRC32K
    {32, 0x814141AB},         // CRC32Q
    {64, 0x1B},               // CRC64_ISO
    {64, 0x42F0E1EBA9EA3693}, // CRC64_ECMA_182
};
static_assert(std::size(crc_descriptors) == std::size_t(TCrcStyle::CRC64_ECMA_182) + 1);

constexpr quint64 reverse_bits(quint64 value)
{
    quint64 reversed = 0;
    for (int bit = 0; bit < 64; ++bit, value >>= 1)
        reversed = reversed << 1 | (value & 1);
    return reversed;
}

// The attribute allows the instruction in this function alone, so call it only where the processor
// has been found to support it.
__attribute__((target("sse4.2"))) quint32 crc32c(QByteArrayView data, quint64 crc)
{
    const char *from = data.begin();
    for (; data.end() - from >= 8; from += 8)
        crc = _mm_crc32_u64(crc, qFromUnaligned<quint64>(from));
    for (; from != data.end(); ++from)
        crc = _mm_crc32_u8(quint32(crc), quint8(*from));
    return quint32(crc);
}

} // namespace

std::optional<TFastCrc> TFastCrc::Create(int bits, quint64 poly, bool le)
{
    // A shift by 64 is undefined, hence the test before it. With 8 bits, 0x131 is refused because
    // its ninth bit is set.
    if (bits < 1 || bits > 64 || (bits < 64 && poly >> bits))
        return std::nullopt;
    return TFastCrc(bits, poly, le);
}

TFastCrc TFastCrc::Create(TCrcStyle style, bool le)
{
    const CrcDescriptor &descriptor = crc_descriptors[int(style)];
    return TFastCrc(descriptor.bits, descriptor.poly, le);
}

// One loop serves both kinds: it takes the lowest byte of the register first. Where the highest bit comes
// first, the tables and the register therefore have their bytes swapped.
TFastCrc::TFastCrc(int bits, quint64 poly, bool le)
    : unused_bits_(64 - bits),
      le_(le),
      hardware_(bits == 32 && poly == 0x1EDC6F41 && le && __builtin_cpu_supports("sse4.2"))
{
    // Moves the polynomial to the top of 64 bits, so that one loop serves all widths. Reversing
    // then brings it to the bottom: 0x04C11DB7 with 32 bits becomes 0xEDB88320.
    const quint64 aligned = poly << unused_bits_;
    const quint64 reversed = reverse_bits(aligned);
    for (int byte = 0; byte < 256; ++byte) {
        quint64 value = le ? byte : quint64(byte) << 56;
        for (int bit = 0; bit < 8; ++bit) {
            if (le)
                value = value >> 1 ^ (value & 1 ? reversed : 0);
            else
                value = value << 1 ^ (value >> 63 ? aligned : 0);
        }
        table_[0][byte] = le ? value : qbswap(value);
    }
    // table_[n][b] is the effect of byte b after n further zero bytes, made by running the entry
    // for n - 1 through one more step.
    for (int followers = 1; followers < 8; ++followers) {
        for (int byte = 0; byte < 256; ++byte) {
            const quint64 value = table_[followers - 1][byte];
            table_[followers][byte] = value >> 8 ^ table_[0][value & 0xFF];
        }
    }
}

quint64 TFastCrc::operator()(QByteArrayView data, quint64 start) const
{
    if (hardware_)
        return crc32c(data, start);
    // With 16 bits, 0xFFFF moves to the top two bytes and the swap brings it to the lowest two,
    // where the next data is mixed in.
    quint64 crc = le_ ? start : qbswap(start << unused_bits_);
    const char *from = data.begin();
    for (; data.end() - from >= 8; from += 8) {
        const quint64 mixed = crc ^ qFromLittleEndian<quint64>(from);
        crc = 0;
        // The first byte has seven more behind it in this group and therefore uses table 7; the
        // last uses table 0.
        for (int byte = 0; byte < 8; ++byte)
            crc ^= table_[7 - byte][mixed >> 8 * byte & 0xFF];
    }
    // The remaining bytes, at most seven, go one by one through the first table.
    for (; from != data.end(); ++from)
        crc = crc >> 8 ^ table_[0][(crc ^ quint8(*from)) & 0xFF];
    return le_ ? crc : qbswap(crc) >> unused_bits_;
}

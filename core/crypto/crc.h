#pragma once

#include <QByteArrayView>

#include <array>
#include <optional>

enum class TCrcStyle {
    CRC1,
    CRC4_ITU,
    CRC5_EPC,
    CRC5_ITU,
    CRC5_USB,
    CRC6_ITU,
    CRC7,
    CRC8_CCIT,
    CRC8_Dallas,
    CRC8,
    CRC8_SAE,
    CRC8_WCDMA,
    CRC10,
    CRC11,
    CRC12,
    CRC15_CAN,
    CRC16_IBM,
    CRC16_CCITT,
    CRC16_T10_DIF,
    CRC16_DNP,
    CRC16_DECT,
    CRC24,
    CRC24_Radix_64,
    CRC30,
    CRC32_IEEE,
    CRC32C,
    CRC32K,
    CRC32Q,
    CRC64_ISO,
    CRC64_ECMA_182
};

// A cyclic redundancy check of 1 to 64 bits. Building one makes its tables: keep it for the next message.
class TFastCrc {
public:
    // The polynomial is in normal form, without its highest term. With `le`, the lowest bit of a byte comes
    // first. Nothing where the polynomial does not fit the width.
    static std::optional<TFastCrc> Create(int bits, quint64 poly, bool le);
    static TFastCrc Create(TCrcStyle style, bool le);

    // The register after these bytes. A catalogue's initial value and final xor are the caller's.
    quint64 operator()(QByteArrayView data, quint64 start) const;

private:
    TFastCrc(int bits, quint64 poly, bool le);

    int unused_bits_;
    bool le_;
    bool hardware_;
    std::array<std::array<quint64, 256>, 8> table_; // of a byte that 0 to 7 others follow
};

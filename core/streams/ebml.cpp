#include "core/streams/ebml.h"

#include <QtEndian>

#include <algorithm>
#include <bit>

namespace {

constexpr int max_length = 9;

constexpr quint64 data_mask(int length)
{
    return (quint64(1) << 7 * length) - 1;
}

EbmlCode encode(quint64 value, int length)
{
    // The marker bit stands right above the data; with 9 bytes the first one is left empty.
    const quint64 marked = (value & data_mask(length)) | quint64(1) << 7 * length;
    uchar bytes[max_length] = {};
    qToBigEndian(marked, bytes + 1);
    return EbmlCode(std::end(bytes) - length, std::end(bytes));
}

} // namespace

EbmlCode ebml_encode(quint64 value, int min_length)
{
    // The bits of value + 1, since data bits that are all ones are avoided.
    const int bits = int(std::bit_width(value + 1));
    if (bits == 0 || bits > 63)
        return {};
    return encode(value, std::clamp(min_length, (bits + 6) / 7, max_length));
}

EbmlCode ebml_encode_signed(qint64 value, int min_length)
{
    const int bits = int(std::bit_width(quint64(value < 0 ? ~value : value)));
    if (bits > 62)
        return {};
    return encode(quint64(value), std::clamp(min_length, bits / 7 + 1, max_length));
}

int ebml_length(uchar first)
{
    return std::countl_zero(first) + 1;
}

quint64 ebml_decode(const EbmlCode &code)
{
    quint64 marked = 0;
    for (const uchar byte : code)
        marked = marked << 8 | byte;
    const bool has_marker = marked >> 7 * code.size() != 0;
    return has_marker ? marked & data_mask(int(code.size())) : 0;
}

qint64 ebml_decode_signed(const EbmlCode &code)
{
    const int unused = 64 - 7 * int(code.size());
    return qint64(ebml_decode(code) << unused) >> unused;
}

#include "core/streams/bit_stream.h"

#include <algorithm>

quint32 get_bits_at(std::span<const uchar> bytes, qsizetype index, int count)
{
    quint32 bits = 0;
    for (int i = 0; i < count; ++i, ++index)
        bits |= quint32(bytes[index / 8] >> index % 8 & 1) << i;
    return bits;
}

quint64 TBitstream::get_bits(int count)
{
    quint64 bits = 0;
    for (; count > 0 && bit_index_ < bit_size_; --count, ++bit_index_)
        bits = bits << 1 | (bytes_[bit_index_ / 8] >> (7 - bit_index_ % 8) & 1);
    return bits;
}

quint64 TBitstream::show_bits(int count, qint64 ahead) const
{
    TBitstream copy = *this;
    copy.skip_bits(ahead);
    return copy.get_bits(count);
}

void TBitstream::put_bits(int count, quint64 value)
{
    for (; count > 0 && bit_index_ < bit_size_; ++bit_index_) {
        const uchar bit = 0x80 >> bit_index_ % 8;
        uchar &byte = bytes_[bit_index_ / 8];
        byte = value >> --count & 1 ? byte | bit : byte & ~bit;
    }
}

void TBitstream::skip_bits(qint64 count)
{
    bit_index_ += std::clamp(count, -bit_index_, bit_size_ - bit_index_);
}

qint64 TBitstream::align_byte()
{
    skip_bits(-bit_index_ & 7);
    return bit_index_;
}

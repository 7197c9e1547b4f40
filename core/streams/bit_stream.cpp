#include "core/streams/bit_stream.h"

#include <algorithm>

quint32 get_bits_at(std::span<const uchar> bytes, qsizetype index, int count)
{
    quint32 bits = 0;
    for (int i = 0; i < count; ++i, ++index)
        bits |= quint32(bytes[index / 8] >> index % 8 & 1) << i;
    return bits;
}

// As many of the bits as lie in the present byte.
int TBitstream::next_step(int count) const
{
    return int(std::min<qint64>({count, 8 - bit_index_ % 8, bit_size_ - bit_index_}));
}

quint64 TBitstream::get_bits(int count)
{
    quint64 bits = 0;
    for (int step = next_step(count); step > 0; step = next_step(count)) {
        const int below = 8 - int(bit_index_ % 8) - step;
        bits = bits << step | (bytes_[bit_index_ / 8] >> below & ((1u << step) - 1));
        bit_index_ += step;
        count -= step;
    }
    return bits;
}

qsizetype TBitstream::get_buffer(std::span<uchar> buffer)
{
    const qsizetype count = std::min<qsizetype>(std::ssize(buffer), (bit_size_ - bit_index_) / 8);
    if (bit_index_ % 8 == 0) {
        std::copy_n(bytes_.begin() + bit_index_ / 8, count, buffer.begin());
        bit_index_ += count * 8;
    } else {
        std::generate_n(buffer.begin(), count, [this] { return uchar(get_bits(8)); });
    }
    return count;
}

quint64 TBitstream::show_bits(int count, qint64 ahead) const
{
    TBitstream copy = *this;
    copy.skip_bits(ahead);
    return copy.get_bits(count);
}

void TBitstream::put_bits(int count, quint64 value)
{
    for (int step = next_step(count); step > 0; step = next_step(count)) {
        const int below = 8 - int(bit_index_ % 8) - step;
        const uint mask = ((1u << step) - 1) << below;
        count -= step;
        uchar &byte = bytes_[bit_index_ / 8];
        byte = uchar((byte & ~mask) | (value >> count << below & mask));
        bit_index_ += step;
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

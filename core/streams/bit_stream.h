#pragma once

#include <QtGlobal>

#include <span>

// Up to 32 bits from bit `index` on, where bit 0 is the lowest of the first byte: the order of registers.
quint32 get_bits_at(std::span<const uchar> bytes, qsizetype index, int count);

// A position in bits that stay with the caller, where bit 0 is the highest of the first byte: the order of
// media formats. At the end, reads give fewer bits and writes drop what has no room.
class TBitstream {
public:
    explicit TBitstream(std::span<uchar> bytes) : TBitstream(bytes, qint64(bytes.size()) * 8) {}
    TBitstream(std::span<uchar> bytes, qint64 bit_size) : bytes_(bytes), bit_size_(bit_size) {}

    qint64 bit_size() const { return bit_size_; }
    qint64 bit_index() const { return bit_index_; }

    quint64 get_bits(int count);
    quint64 show_bits(int count, qint64 ahead = 0) const;
    void put_bits(int count, quint64 value);
    qsizetype get_buffer(std::span<uchar> buffer); // as many whole bytes as are left; their number

    void skip_bits(qint64 count);
    qint64 align_byte();

private:
    int next_step(int count) const;

    std::span<uchar> bytes_;
    qint64 bit_size_;
    qint64 bit_index_ = 0;
};

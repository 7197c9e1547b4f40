/*
 * Runs the part that block digests share: it cuts the message into blocks, pads the end and leaves
 * the mixing to compress and tailor of the derived class. The calls go start, any number of add,
 * then finish, with the unprocessed tail carried in rest_.
 */
#include "core/crypto/block_hash.h"

#include <QtEndian>

BlockHash::BlockHash(THashDescription description, qsizetype block_size, State initial_state, Padding padding)
    : THash(std::move(description)),
      block_size_(block_size),
      initial_state_(initial_state),
      padding_(std::move(padding))
{
}

void BlockHash::start()
{
    state_ = initial_state_;
    rest_.clear();
    length_ = 0;
}

void BlockHash::add(QByteArrayView data)
{
    length_ += data.size();
    if (!rest_.isEmpty()) {
        const qsizetype missing = qMin(block_size_ - rest_.size(), data.size());
        rest_ += data.first(missing);
        data = data.sliced(missing);
        if (rest_.size() < block_size_)
            return;
        compress_block(rest_.data());
        rest_.clear();
    }
    for (; data.size() >= block_size_; data = data.sliced(block_size_))
        compress_block(data.data());
    rest_ += data;
}

QByteArray BlockHash::finish()
{
    QByteArray trailer = padding_.trailer + QByteArray(sizeof length_, Qt::Uninitialized);
    // Taken before the padding goes through add, which raises length_ as well.
    const quint64 total = earlier_length_ + length_;
    qToLittleEndian(total * 8, trailer.end() - sizeof length_);
    const qsizetype used = rest_.size() + 1 + trailer.size();
    // With blocks of 64 bytes, a trailer of 8 and 60 bytes left over, 69 are used, so 59 zeros
    // complete the second block.
    const qsizetype zeros = (2 * block_size_ - used) % block_size_;
    add(padding_.mark + QByteArray(zeros, '\0') + trailer);
    earlier_length_ = is_chained() ? total : 0;
    length_ = 0;

    tailor(state_);
    QByteArray digest(sizeof state_, Qt::Uninitialized);
    qToLittleEndian<quint32>(state_.data(), state_.size(), digest.data());
    return digest.first(description().BitLength / 8);
}

void BlockHash::compress_block(const char *block)
{
    // Room for blocks of up to 128 bytes.
    quint32 words[32];
    qFromLittleEndian<quint32>(block, block_size_ / 4, words);
    compress(state_, words);
}

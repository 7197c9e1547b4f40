#pragma once

#include "core/crypto/hash_base.h"

#include <array>

// The digests that OpenSSL lacks. Both take a message in blocks of little-endian words; a mark, zeros and
// a trailer that ends in the number of bits fill up the last block.
class BlockHash : public THash {
protected:
    using State = std::array<quint32, 8>;
    struct Padding {
        char mark;
        QByteArray trailer;
        bool is_chained = false;
    };

    BlockHash(THashDescription description, qsizetype block_size, State initial_state, Padding padding);

    virtual void compress(State &state, const quint32 *words) const = 0;
    // Folds the words that a shorter digest leaves out into the others.
    virtual void tailor(State &) const {}

private:
    void start() override;
    void add(QByteArrayView data) override;
    QByteArray finish() override;
    bool is_chained() const override { return padding_.is_chained; }
    void compress_block(const char *block);

    const qsizetype block_size_;
    const State initial_state_;
    const Padding padding_;

    State state_;
    QByteArray rest_; // less than a block
    quint64 length_;
    quint64 earlier_length_ = 0; // of the messages before, where they are chained
};

class TRipeMD128 : public BlockHash {
public:
    explicit TRipeMD128(THashDescription description);

private:
    void compress(State &state, const quint32 *words) const override;
};

class THaval : public BlockHash {
public:
    explicit THaval(THashDescription description, bool is_chained = false);

private:
    void compress(State &state, const quint32 *words) const override;
    void tailor(State &state) const override;
};

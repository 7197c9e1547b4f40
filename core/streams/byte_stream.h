#pragma once

#include "core/streams/ebml.h"

#include <QByteArrayView>
#include <QtEndian>

#include <algorithm>
#include <optional>

// A reading position in bytes that stay with the caller. What wants more than is left gets nothing and leaves
// the position where it is.
class TByteStream {
public:
    explicit TByteStream(QByteArrayView bytes, qsizetype offset = 0) : bytes_(bytes), index_(offset) {}

    qsizetype size_left() const { return bytes_.size() - index_; }
    void skip(qsizetype count) { index_ += std::clamp(count, -index_, size_left()); }

    std::optional<QByteArrayView> read_buffer(quint64 size)
    {
        if (size > quint64(size_left()))
            return std::nullopt;
        const QByteArrayView read = bytes_.sliced(index_, qsizetype(size));
        index_ += qsizetype(size);
        return read;
    }

    template <class T>
    std::optional<T> read_little()
    {
        const auto bytes = read_buffer(sizeof(T));
        return bytes ? std::optional(qFromLittleEndian<T>(bytes->data())) : std::nullopt;
    }

    template <class T>
    std::optional<T> read_big()
    {
        const auto bytes = read_buffer(sizeof(T));
        return bytes ? std::optional(qFromBigEndian<T>(bytes->data())) : std::nullopt;
    }

    std::optional<quint64> read_ebml64()
    {
        const int length = size_left() > 0 ? ebml_length(uchar(bytes_[index_])) : 1;
        const auto code = read_buffer(length);
        return code ? std::optional(ebml_decode(EbmlCode(code->begin(), code->end()))) : std::nullopt;
    }

private:
    QByteArrayView bytes_;
    qsizetype index_;
};

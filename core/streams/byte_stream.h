#pragma once

#include "core/streams/ebml.h"

#include <QByteArrayView>
#include <QtEndian>

#include <algorithm>
#include <optional>
#include <span>

// A position in bytes that stay with the caller. What wants more than is left gets or does nothing, and
// leaves the position where it is. Numbers may take fewer bytes than their type has: read_big<quint32, 3>.
class TByteStream {
public:
    explicit TByteStream(QByteArrayView bytes, qsizetype offset = 0) : bytes_(bytes), index_(offset) {}
    // Only such a one can write.
    static TByteStream writable(std::span<char> bytes, qsizetype offset = 0)
    {
        TByteStream stream(QByteArrayView(bytes.data(), qsizetype(bytes.size())), offset);
        stream.target_ = bytes.data();
        return stream;
    }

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

    template <class T, int size = sizeof(T)>
    std::optional<T> read_little()
    {
        char bytes[sizeof(T)] = {};
        return read_into(bytes, size) ? std::optional(qFromLittleEndian<T>(bytes)) : std::nullopt;
    }

    template <class T, int size = sizeof(T)>
    std::optional<T> read_big()
    {
        char bytes[sizeof(T)] = {};
        return read_into(std::end(bytes) - size, size) ? std::optional(qFromBigEndian<T>(bytes))
                                                       : std::nullopt;
    }

    std::optional<quint64> read_ebml64()
    {
        const int length = size_left() > 0 ? ebml_length(uchar(bytes_[index_])) : 1;
        const auto code = read_buffer(length);
        return code ? std::optional(ebml_decode(EbmlCode(code->begin(), code->end()))) : std::nullopt;
    }

    bool write_buffer(QByteArrayView bytes)
    {
        if (!target_ || bytes.size() > size_left())
            return false;
        std::ranges::copy(bytes, target_ + index_);
        index_ += bytes.size();
        return true;
    }

    template <class T, int size = sizeof(T)>
    bool write_little(T value)
    {
        char bytes[sizeof(T)];
        qToLittleEndian(value, bytes);
        return write_buffer({bytes, size});
    }

    template <class T, int size = sizeof(T)>
    bool write_big(T value)
    {
        char bytes[sizeof(T)];
        qToBigEndian(value, bytes);
        return write_buffer({std::end(bytes) - size, size});
    }

    bool write_ebml64(quint64 value)
    {
        const EbmlCode code = ebml_encode(value);
        return !code.isEmpty() && write_buffer(code);
    }

private:
    bool read_into(char *target, int size)
    {
        const auto bytes = read_buffer(size);
        if (bytes)
            std::ranges::copy(*bytes, target);
        return bytes.has_value();
    }

    QByteArrayView bytes_;
    char *target_ = nullptr;
    qsizetype index_;
};

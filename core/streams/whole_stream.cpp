/*
 * Compares, reads and copies a QIODevice in pieces or as a whole. AsString decodes what
 * AsRawByteString gives, so its size_max counts bytes before decoding, not characters.
 * AsRawByteString seeks to 0 first, whereas Compare without match_size and a copy with a count go
 * on from the current position.
 */
#include "core/streams/whole_stream.h"

#include "core/streams/stream_io.h"

#include <algorithm>

bool Compare(QIODevice &stream, QByteArrayView bytes, bool match_size)
{
    if (match_size && (stream.size() != bytes.size() || !stream.seek(0)))
        return false;
    // Too few bytes settle it without reading; a sequential device may still get more, so it is
    // read.
    if (!stream.isSequential() && stream.bytesAvailable() < bytes.size())
        return false;
    while (!bytes.isEmpty()) {
        const QByteArrayView piece = bytes.first(std::min<qsizetype>(bytes.size(), 128 << 10));
        if (stream.read(piece.size()) != piece)
            return false;
        bytes = bytes.sliced(piece.size());
    }
    return true;
}

QByteArray AsRawByteString(QIODevice &stream, bool preserve_position, qint64 size_max)
{
    // With -100, a stream of 101 bytes gives nothing and one of 100 is read whole.
    if (size_max < 0 && stream.size() > -size_max)
        return {};
    const qint64 position = stream.pos();
    stream.seek(0);
    QByteArray content = stream.read(size_max > 0 ? std::min(stream.size(), size_max) : stream.size());
    if (preserve_position)
        stream.seek(position);
    return content;
}

QString AsString(QIODevice &stream, std::optional<QStringConverter::Encoding> encoding,
                 bool preserve_position, qint64 size_max)
{
    const QByteArray content = AsRawByteString(stream, preserve_position, size_max);
    if (!encoding)
        encoding = QStringConverter::encodingForData(content);
    return QStringDecoder(encoding.value_or(QStringConverter::Utf8)).decode(content);
}

qint64 CopyFromWithProgress(QIODevice &target, QIODevice &source, const TCopyProgressCallback &progress,
                            qint64 count, qint64 buffer_size)
{
    if (count < 1) {
        if (!source.seek(0))
            throw EReadError("the source can't be read from its start");
        count = source.size();
    }
    QByteArray buffer(std::min(buffer_size < 1 ? 4096 : buffer_size, count), Qt::Uninitialized);
    qint64 copied = 0;
    // The full count is not reported: 10000 bytes in pieces of 4096 give calls with 0, 4096 and
    // 8192.
    while (copied < count && (!progress || progress(copied, count))) {
        const qint64 piece = std::min(buffer.size(), count - copied);
        check_read(source, buffer.data(), piece);
        check_write(target, QByteArrayView(buffer).first(piece));
        copied += piece;
    }
    return copied;
}

#pragma once

#include <QIODevice>
#include <QStringConverter>

#include <functional>
#include <optional>

// Whole streams: comparing, reading and copying them.

// Whether the stream goes on with these bytes; with match_size, whether it consists of them from its start.
bool Compare(QIODevice &stream, QByteArrayView bytes, bool match_size);

// The content from the start. size_max above 0 cuts it there; below 0 it gives nothing for a stream that is
// longer than that.
QByteArray AsRawByteString(QIODevice &stream, bool preserve_position, qint64 size_max = 0);
// Without an encoding, the byte-order mark tells it, else it is UTF-8.
QString AsString(QIODevice &stream, std::optional<QStringConverter::Encoding> encoding,
                 bool preserve_position, qint64 size_max = 0);

// Called before each piece; false ends the copy there.
using TCopyProgressCallback = std::function<bool(qint64 copied, qint64 total)>;

// Copies `count` bytes, or the whole source from its start when there is no count, and gives the number
// copied. What can't be read or written raises EReadError or EWriteError.
qint64 CopyFromWithProgress(QIODevice &target, QIODevice &source, const TCopyProgressCallback &progress,
                            qint64 count = 0, qint64 buffer_size = 4096);

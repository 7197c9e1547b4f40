#pragma once

#include "core/streams/stream_io.h"

#include <limits>

// Blocks with their length in front, 4 or 8 bytes little-endian, which is filled in once the content is
// written:
//
//     const qint64 start = mark_start<quint32>(stream);
//     write_content(stream);
//     mark_end<quint32>(stream, start);

// True when the stream stood elsewhere.
bool mark_goto(QIODevice &stream, qint64 position);

template <class Length>
qint64 mark_start(QIODevice &stream)
{
    write_little<Length>(stream, 0);
    return stream.pos();
}

template <class Length>
void mark_end(QIODevice &stream, qint64 start)
{
    const qint64 end = stream.pos();
    const auto length = quint64(end - start);
    if (length > std::numeric_limits<Length>::max())
        throw EWriteError("Write error at offset " + std::to_string(start) +
                          ". Distance exceed 4 Gb. Use 64 bits values");
    mark_goto(stream, start - qint64(sizeof(Length)));
    write_little(stream, Length(length));
    mark_goto(stream, end);
}

// Reads the length and gives the position behind the block, which must lie within the stream.
template <class Length>
qint64 mark_read(QIODevice &stream)
{
    const auto length = read_little<Length>(stream);
    if (length > quint64(stream.size() - stream.pos()))
        throw EReadError("a block is longer than its stream");
    return stream.pos() + qint64(length);
}

// Zero bytes: so many, up to a multiple of `granularity` (a power of two), or up to a position. All give the
// number written.

qint64 write_reserved(QIODevice &stream, qint64 size);
qint64 write_padding(QIODevice &stream, qint64 granularity);
qint64 write_reserved_to(QIODevice &stream, qint64 position);

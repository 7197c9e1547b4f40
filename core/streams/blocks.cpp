#include "core/streams/blocks.h"

#include <algorithm>

bool mark_goto(QIODevice &stream, qint64 position)
{
    if (stream.pos() == position)
        return false;
    if (!stream.seek(position))
        throw EReadError("a block leads out of its stream");
    return true;
}

qint64 write_reserved(QIODevice &stream, qint64 size)
{
    static constexpr char zeros[16384] = {};
    for (qint64 left = size; left > 0; left -= sizeof zeros)
        check_write(stream, {zeros, std::min<qint64>(left, sizeof zeros)});
    return std::max<qint64>(size, 0);
}

qint64 write_padding(QIODevice &stream, qint64 granularity)
{
    return write_reserved(stream, -stream.pos() & (granularity - 1));
}

qint64 write_reserved_to(QIODevice &stream, qint64 position)
{
    return write_reserved(stream, position - stream.pos());
}

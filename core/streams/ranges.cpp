/*
 * Joins byte ranges that overlap or lie close together.
 */
#include "core/streams/ranges.h"

#include <algorithm>

bool TRange::Merge(const TRange &other, qint64 magnet_size)
{
    if (other.Empty())
        return true;
    if (Empty()) {
        *this = other;
        return true;
    }
    // Without a magnet, even neighbours stay apart.
    const qint64 reach = magnet_size > 0 ? magnet_size + 1 : 0;
    // With a magnet of 10 the reach is 11: a range ending at 9 takes in one starting at 20, but
    // not at 21.
    if (End_Pos + reach < other.Start_Pos || other.End_Pos + reach < Start_Pos)
        return false;
    *this = {std::min(Start_Pos, other.Start_Pos), std::max(End_Pos, other.End_Pos)};
    return true;
}

QList<TRange> normalise_ranges(QList<TRange> ranges, qint64 magnet_size)
{
    // Once sorted by start, a range needs comparing with the last merged one alone.
    std::ranges::sort(ranges, {}, &TRange::Start_Pos);
    QList<TRange> merged;
    for (const TRange &range : std::as_const(ranges))
        if (!range.Empty() && (merged.isEmpty() || !merged.last().Merge(range, magnet_size)))
            merged += range;
    return merged;
}

#pragma once

#include <QList>

// Bytes of a stream from the first to the last, both included.
struct TRange {
    qint64 Start_Pos = 0;
    qint64 End_Pos = -1;

    bool Empty() const { return End_Pos < Start_Pos; }
    bool Before(qint64 position) const { return position < Start_Pos; }
    bool After(qint64 position) const { return End_Pos < position; }
    bool Inside(qint64 position) const { return !Before(position) && !After(position); }

    // Takes the other range in when they overlap, or lie at most `magnet_size` (above 0) bytes apart.
    bool Merge(const TRange &other, qint64 magnet_size);

    bool operator==(const TRange &) const = default;
};

// In order, and merged where they can be.
QList<TRange> normalise_ranges(QList<TRange> ranges, qint64 magnet_size);

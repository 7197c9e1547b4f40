#pragma once

#include <QList>

#include <span>

// Part of a file on a disc: sectors of 2048 bytes.
struct Tfile_fragment {
    static constexpr qint64 sector_size = 2048;

    quint32 LBA = 0; // the first sector
    quint32 alloc_len = 0;
    qint64 Len = 0; // in bytes; the last sector may be filled in part

    static Tfile_fragment between(quint32 start, quint32 end)
    {
        return {start, end - start, (end - start) * sector_size};
    }
    quint32 end() const { return LBA + alloc_len; }

    bool operator==(const Tfile_fragment &) const = default;
};

// What two lists have in common, pair by pair. A fragment does not overlap with itself, nor a list with
// itself.
QList<Tfile_fragment> GetOverlaping(std::span<const Tfile_fragment> a, std::span<const Tfile_fragment> b);
// In sectors.
quint64 GetOverlapSize(std::span<const Tfile_fragment> a, std::span<const Tfile_fragment> b);

// What remains of a fragment without the other one.
QList<Tfile_fragment> exclude(const Tfile_fragment &fragment, const Tfile_fragment &other);

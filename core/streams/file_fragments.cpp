#include "core/streams/file_fragments.h"

#include <algorithm>

QList<Tfile_fragment> GetOverlaping(std::span<const Tfile_fragment> a, std::span<const Tfile_fragment> b)
{
    QList<Tfile_fragment> overlaps;
    if (a.data() == b.data() && a.size() == b.size())
        return overlaps;
    for (const Tfile_fragment &left : a) {
        for (const Tfile_fragment &right : b) {
            const quint32 start = std::max(left.LBA, right.LBA);
            const quint32 end = std::min(left.end(), right.end());
            if (&left != &right && start < end)
                overlaps += Tfile_fragment::between(start, end);
        }
    }
    return overlaps;
}

quint64 GetOverlapSize(std::span<const Tfile_fragment> a, std::span<const Tfile_fragment> b)
{
    quint64 sectors = 0;
    for (const Tfile_fragment &overlap : GetOverlaping(a, b))
        sectors += overlap.alloc_len;
    return sectors;
}

QList<Tfile_fragment> exclude(const Tfile_fragment &fragment, const Tfile_fragment &other)
{
    QList<Tfile_fragment> rest;
    if (fragment.LBA < other.LBA)
        rest += Tfile_fragment::between(fragment.LBA, std::min(fragment.end(), other.LBA));
    if (other.end() < fragment.end())
        rest += Tfile_fragment::between(std::max(fragment.LBA, other.end()), fragment.end());
    return rest;
}

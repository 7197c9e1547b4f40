/*
 * Checks the arithmetic on ranges, file fragments and aligned sizes with small worked cases.
 */
#include "core/streams/align_up.h"
#include "core/streams/file_fragments.h"
#include "core/streams/ranges.h"

#include <gtest/gtest.h>

namespace {

TEST(NormaliseRanges, SortsAndBridgesSmallGaps)
{
    struct Case {
        QList<TRange> ranges;
        qint64 magnet_size;
        QList<TRange> merged;
    };
    // Both ends belong to a range: between 9 and 12 two positions are absent, which a magnet of 2
    // bridges and 1 does not. With 0 even the neighbours 9 and 10 stay apart. A range that ends
    // before it starts is dropped, not turned round.
    const Case cases[] = {
        {{{0, 9}, {10, 20}}, 0, {{0, 9}, {10, 20}}},
        {{{0, 9}, {10, 20}}, 1, {{0, 20}}},
        {{{12, 20}, {0, 9}}, 1, {{0, 9}, {12, 20}}},
        {{{12, 20}, {0, 9}}, 2, {{0, 20}}},
        {{{0, 9}, {5, 7}, {9, 12}}, 0, {{0, 12}}},
        {{{5, 4}, {1, 2}}, 0, {{1, 2}}},
        {{{5, 4}}, 0, {}},
    };
    for (const Case &c : cases)
        EXPECT_EQ(normalise_ranges(c.ranges, c.magnet_size), c.merged);
}

TEST(FileFragments, OverlapAndExclude)
{
    // A fragment is a start, a count and a size in bytes, here 2048 per unit: 10 to 14 and 12 to
    // 21 share 12 to 14, or 6144 bytes.
    const QList<Tfile_fragment> a{{10, 5, 10240}, {100, 1, 2048}};
    const QList<Tfile_fragment> b{{12, 10, 20480}};
    EXPECT_EQ(GetOverlaping(a, b), (QList<Tfile_fragment>{{12, 3, 6144}}));
    EXPECT_EQ(GetOverlapSize(a, b), 3u);
    // A list measured against itself counts as no overlap, although it holds 6 units.
    EXPECT_EQ(GetOverlapSize(a, a), 0u);

    const Tfile_fragment whole{10, 10, 20480};
    EXPECT_EQ(exclude(whole, {12, 2, 4096}), (QList<Tfile_fragment>{{10, 2, 4096}, {14, 6, 12288}}));
    EXPECT_EQ(exclude(whole, {5, 10, 20480}), (QList<Tfile_fragment>{{15, 5, 10240}}));
    EXPECT_EQ(exclude(whole, {5, 20, 40960}), (QList<Tfile_fragment>{}));
}

static_assert(align_up(5, 4) == 8 && align_up(8, 4) == 8 && align_up(0, 4096) == 0);
// Bit 40 is set to show that the mask is as wide as the number; one of 32 bits would clear it.
static_assert(align_up(quint64(1) << 40 | 1, 4096) == ((quint64(1) << 40) + 4096));

} // namespace

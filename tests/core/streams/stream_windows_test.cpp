#include "core/streams/stream_windows.h"

#include <QBuffer>

#include <gtest/gtest.h>

namespace {

struct Source : QBuffer {
    explicit Source(const QByteArray &content)
    {
        setData(content);
        open(ReadWrite);
    }
};

TEST(SubStream, ShowsItsPartOnly)
{
    struct Case {
        qint64 start, size;
        QByteArray content;
    };
    const Case cases[] = {{6, -1, "6789"}, {2, 3, "234"}, {8, 100, "89"}, {50, -1, ""}, {0, 0, ""}};
    for (const Case &c : cases) {
        Source source("0123456789");
        TsubStream window(&source, c.start, c.size);
        EXPECT_EQ(window.size(), c.content.size());
        EXPECT_EQ(window.read(80), c.content);
        EXPECT_TRUE(window.atEnd());
    }
}

TEST(SubStream, SharesItsSourceWithOthers)
{
    Source source("0123456789");
    TsubStream first(&source, 0, 5);
    TsubStream second(&source, 5, 5);
    EXPECT_EQ(first.read(2), "01");
    EXPECT_EQ(second.read(2), "56");
    EXPECT_EQ(first.read(2), "23");
    EXPECT_TRUE(second.seek(1));
    EXPECT_EQ(second.write("abcdefg"), 4); // no further than its end
    EXPECT_EQ(source.data(), "012345abcd");
}

TEST(FragmentedStream, PutsAFileTogether)
{
    QByteArray disc;
    for (const char sector : {'a', 'b', 'c', 'd'})
        disc += QByteArray(2048, sector);
    Source source(disc);
    TFragmented_stream file(&source, {{103, 1, 2048}, {101, 1, 10}}, 100);
    EXPECT_EQ(file.size(), 2058);
    EXPECT_TRUE(file.seek(2046));
    EXPECT_EQ(file.read(100), "ddbbbbbbbbbb");
    file.seek(2047);
    EXPECT_EQ(file.write("xyz"), 3);
    EXPECT_EQ(source.data().sliced(2048, 3), "yzb");
    EXPECT_EQ(source.data().back(), 'x');
}

TEST(SkippedZonesStream, HidesZonesAndLeavesThemAlone)
{
    Source source("0123456789");
    TSkipped_zones_Stream stream(&source, {{3, 4}, {5, 5}});
    EXPECT_EQ(stream.read(20), "012\0\0\0"
                               "6789"_qba);
    stream.seek(0);
    EXPECT_EQ(stream.write("abcdefghij"), 10);
    EXPECT_EQ(source.data(), "abc345ghij");
}

TEST(HookedStream, TellsWhatPasses)
{
    Source source("0123456789");
    QByteArrayList seen;
    const auto watch = [&](qint64 position, QByteArrayView bytes) {
        seen += QByteArray::number(position) + ':' + bytes.toByteArray();
    };
    THookedStream stream(&source, watch, watch);
    stream.seek(8);
    EXPECT_EQ(stream.read(5), "89");
    stream.seek(9);
    EXPECT_EQ(stream.write("xyz"), 3);
    EXPECT_EQ(seen, (QByteArrayList{"8:89", "9:xyz"}));
    EXPECT_EQ(source.data(), "012345678xyz");
}

TEST(SectorStream, CountsInSectors)
{
    Source source(QByteArray(5000, 'x'));
    TSectorStream stream(&source);
    QByteArray sector(2048, ' ');
    EXPECT_EQ(stream.size(), 2);
    EXPECT_TRUE(stream.seek(1));
    EXPECT_EQ(stream.read(sector.data(), 1), 1);
    EXPECT_EQ(source.pos(), 4096);
}

} // namespace

#include "core/streams/stream_windows.h"

#include <QBuffer>

#include <gtest/gtest.h>

#include <numeric>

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

TEST(SubStream, StaysWithinItsBounds)
{
    Source source("0123456789");
    TsubStream window(&source, 4, 3);
    EXPECT_TRUE(window.seek(60));
    EXPECT_EQ(window.pos(), 3);
    EXPECT_TRUE(window.seek(-5));
    EXPECT_EQ(window.read(9), "456");

    EXPECT_TRUE(SetSize(window, 8));
    EXPECT_EQ(window.write("abcdefgh"), 5);
    EXPECT_EQ(source.data(), "0123456abcde");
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

    EXPECT_FALSE(file.resize(9));
    EXPECT_TRUE(file.resize(12));
    EXPECT_EQ(file.pos(), 12);
    file.seek(-1);
    EXPECT_EQ(file.read(5), "ddyzb");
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

TEST(SkippedZonesStream, TakesNewZonesAndFills)
{
    Source source("0123456789");
    TSkipped_zones_Stream stream(&source, {{4, 5}}, 1);
    stream.AddZones({{1, 2}});
    EXPECT_EQ(stream.zones(), (QList<TRange>{{1, 5}}));
    stream.set_fill('-');
    EXPECT_EQ(stream.read(3), "0--");
    stream.set_fill([](qint64 position, std::span<char> bytes) {
        std::iota(bytes.begin(), bytes.end(), 'a' + position);
    });
    EXPECT_EQ(stream.read(4), "def6");

    stream.ClearZones();
    EXPECT_TRUE(stream.resize(4));
    stream.seek(0);
    EXPECT_EQ(stream.read(20), "0123");
}

TEST(SkippedZonesStream, FillsWhatTheSourceFailsToGive)
{
    struct Scratched : QBuffer {
        qint64 readData(char *data, qint64 size) override
        {
            return pos() >= 3 ? -1 : QBuffer::readData(data, std::min(size, 3 - pos()));
        }
    } source;
    source.setData("012345");
    source.open(QIODevice::ReadOnly | QIODevice::Unbuffered);
    TSkipped_zones_Stream stream(&source, {});
    stream.set_fill('-');
    EXPECT_EQ(stream.read(5), "012--");
    EXPECT_EQ(stream.read(5), "-");

    char sector[2048];
    EXPECT_EQ(TSectorStream(&source).read(sector, 1), -1); // and there an error is not the end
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

    THookedStream unwatched(&source, {}, {});
    EXPECT_TRUE(unwatched.seek(0) && unwatched.write("a") == 1);
    EXPECT_EQ(unwatched.read(2), "12");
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
    EXPECT_TRUE(stream.resize(3));
    EXPECT_EQ(source.size(), 6144);
}

} // namespace

#include "core/streams/stream_io.h"
#include "core/streams/whole_stream.h"

#include <QBuffer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Stream : QBuffer {
    explicit Stream(const QByteArray &content, qint64 position = 0)
    {
        setData(content);
        open(ReadWrite);
        seek(position);
    }
};

TEST(Compare, LooksAtTheRestOrAtTheWhole)
{
    struct Case {
        qint64 position;
        QByteArray bytes;
        bool match_size;
        bool equal;
    };
    const Case cases[] = {
        {2, "cd", false, true}, {2, "cx", false, false},  {2, "cdef", false, false},
        {2, "", false, true},   {2, "abcde", true, true}, {0, "abcd", true, false},
    };
    for (const Case &c : cases) {
        Stream stream("abcde", c.position);
        EXPECT_EQ(Compare(stream, c.bytes, c.match_size), c.equal) << c.bytes.data();
    }
}

TEST(AsRawByteString, CutsOrRefusesByTheLimit)
{
    struct Case {
        qint64 size_max;
        bool preserve_position;
        QByteArray content;
        qint64 position;
    };
    const Case cases[] = {
        {0, true, "0123456789", 7}, {5, true, "01234", 7},        {5, false, "01234", 5},
        {-9, false, "", 7},         {-10, true, "0123456789", 7},
    };
    for (const Case &c : cases) {
        Stream stream("0123456789", 7);
        EXPECT_EQ(AsRawByteString(stream, c.preserve_position, c.size_max), c.content) << c.size_max;
        EXPECT_EQ(stream.pos(), c.position) << c.size_max;
    }
}

TEST(AsString, KnowsTheEncodingByItsMark)
{
    const std::pair<QByteArray, std::optional<QStringConverter::Encoding>> cases[] = {
        {"a\xe2\x82\xac", std::nullopt},
        {"\xef\xbb\xbf"
         "a\xe2\x82\xac",
         std::nullopt},
        {"\xff\xfe"
         "a\0\xac\x20"_qba,
         std::nullopt},
        {"a\0\xac\x20"_qba, QStringConverter::Utf16LE},
    };
    for (const auto &[content, encoding] : cases) {
        Stream stream(content);
        EXPECT_EQ(AsString(stream, encoding, true), u"a\u20ac"_s) << content.toHex().data();
    }
}

TEST(CopyFromWithProgress, ReportsEachPieceAndStopsWhenTold)
{
    const QByteArray content(10000, 'x');
    Stream source(content, 5);
    Stream target("");
    QList<qint64> reports;
    EXPECT_EQ(CopyFromWithProgress(target, source,
                                   [&](qint64 copied, qint64 total) {
                                       reports += copied;
                                       return total == 10000;
                                   }),
              10000);
    EXPECT_EQ(reports, (QList<qint64>{0, 4096, 8192}));
    EXPECT_EQ(target.data(), content);

    source.seek(0);
    EXPECT_EQ(CopyFromWithProgress(
                  target, source, [](qint64 copied, qint64) { return copied < 200; }, 500, 100),
              200);
    EXPECT_EQ(source.pos(), 200);
    EXPECT_THROW(CopyFromWithProgress(target, source, {}, 10001), EReadError);
}

} // namespace

TEST(WholeStream, ALongComparisonSeesTheLastByteAndTooShortAStreamIsNotRead)
{
    const QByteArray bytes(300'000, 'a');
    Stream stream(bytes + 'b');
    EXPECT_FALSE(Compare(stream, bytes + "bb", false));
    EXPECT_EQ(stream.pos(), 0);
    EXPECT_FALSE(Compare(stream, bytes + 'c', true));
    EXPECT_TRUE(Compare(stream, bytes + 'b', true));
}

#include "core/streams/stream_text.h"

#include <QBuffer>

#include <gtest/gtest.h>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

TEST(StreamText, HasTheStoredLayouts)
{
    const QString text = u"a\u20ac"_s;
    struct Case {
        std::function<void(QIODevice &)> write;
        std::function<QString(QIODevice &)> read;
        QByteArray bytes;
    };
    const Case cases[] = {
        {[&](QIODevice &s) { write_ebml_str(s, text); }, read_ebml_str, "84 61e282ac"},
        {[&](QIODevice &s) { write_str(s, text); }, read_str, "04000000 61e282ac"},
        {[&](QIODevice &s) { write_string(s, text); }, read_string, "02000000 6100ac20"},
        {[&](QIODevice &s) { string_write(s, text, true); }, [](QIODevice &s) { return string_read(s); },
         "0184 61e282ac"},
        {[&](QIODevice &s) { string_write(s, text, false); }, [](QIODevice &s) { return string_read(s); },
         "0282 6100ac20"},
    };
    for (const Case &c : cases) {
        QBuffer stream;
        stream.open(QIODevice::ReadWrite);
        c.write(stream);
        EXPECT_EQ(stream.data(), QByteArray::fromHex(c.bytes)) << c.bytes.data();
        stream.seek(0);
        EXPECT_EQ(c.read(stream), text) << c.bytes.data();

        QByteArray cut = stream.data();
        cut.chop(1);
        QBuffer damaged(&cut);
        damaged.open(QIODevice::ReadOnly);
        EXPECT_THROW(c.read(damaged), EReadError) << c.bytes.data();
    }
}

// Files depend on the difference: a length of 100 is signed in one layout and unsigned in the other.
TEST(StreamText, LengthsAreSignedOrNotByLayout)
{
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    write_ebml_rbs(stream, QByteArray(100, 'x'));
    EXPECT_EQ(stream.data().first(3), "\x40\x64x");
    stream.seek(0);
    string_write(stream, QString(100, u'x'), true);
    EXPECT_EQ(stream.data().first(3), "\x01\xe4x");
}

TEST(StringArray, ComesBackInBothForms)
{
    const QStringList texts{u"a"_s, u""_s, u"\u20ac"_s};
    for (const bool ebml_size : {true, false}) {
        QBuffer stream;
        stream.open(QIODevice::ReadWrite);
        write_string_array(stream, texts, ebml_size);
        EXPECT_EQ(stream.size(), ebml_size ? 8 : 20);
        stream.seek(0);
        EXPECT_EQ(read_string_array(stream, ebml_size), texts);
    }
}

TEST(ReadLine, KeepsTheEndingInAnyForm)
{
    const std::pair<QByteArray, QByteArrayList> cases[] = {
        {"ab\r\ncd", {"ab\r\n", "cd"}},
        {"ab\rcd\n", {"ab\r", "cd\n"}},
        {"a\n\rb\n\nc", {"a\n\r", "b\n", "\n", "c"}},
        {"ab\0cd"_qba, {"ab", "cd"}},
    };
    for (const auto &[content, lines] : cases) {
        QBuffer stream;
        stream.setData(content);
        stream.open(QIODevice::ReadOnly);
        for (const QByteArray &line : lines)
            EXPECT_EQ(read_line(stream), line);
        EXPECT_EQ(read_line(stream), "");
    }
}

TEST(ReadZbstring, GoesOnWithAStringThatTheStreamCutShort)
{
    QByteArray text;
    QBuffer stream;
    stream.setData("abc");
    stream.open(QIODevice::ReadOnly);
    EXPECT_FALSE(read_zbstring(stream, text));
    stream.close();
    stream.setData("de\0f"_qba);
    stream.open(QIODevice::ReadOnly);
    EXPECT_TRUE(read_zbstring(stream, text));
    EXPECT_EQ(text, "abcde");
    EXPECT_EQ(stream.pos(), 3);
}

} // namespace

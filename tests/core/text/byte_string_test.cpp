#include "core/text/byte_string.h"
#include "core/text/parse_int.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace TRawByteStringHelper;

TEST(ByteString, TheEmptyTextIsFoundNowhere)
{
    EXPECT_FALSE(StartsWith("abc", ""));
    EXPECT_FALSE(EndWith("abc", ""));
    EXPECT_FALSE(Contains("abc", ""));
    EXPECT_EQ(IndexOf("", ""), -1);
    EXPECT_TRUE(Same("", ""));
}

TEST(ByteString, ComparesWholeTexts)
{
    EXPECT_TRUE(StartsWith("abcdef", "ABC", Qt::CaseInsensitive));
    EXPECT_FALSE(StartsWith("abcdef", "ABC"));
    EXPECT_TRUE(EndWith("def", "def"));
    EXPECT_FALSE(EndWith("def", "xdef"));
    EXPECT_FALSE(Same("good\0evil"_ba, "good"));
    EXPECT_TRUE(Same("K\xC9"_ba, "k\xC9", Qt::CaseInsensitive));
    EXPECT_FALSE(Same("\xC9", "\xE9", Qt::CaseInsensitive));
    EXPECT_EQ(AnyOf("A", {"b"_ba, "a"_ba, "A"_ba}, Qt::CaseInsensitive), 1);
    EXPECT_EQ(AnyOf("A", {"b"_ba, "a"_ba}), std::nullopt);
}

TEST(ByteString, FindsFromAnIndexOn)
{
    EXPECT_EQ(IndexOf("abcabc", "c", 3), 5);
    EXPECT_EQ(IndexOf("abcabc", "bc", 2), 4);
    EXPECT_EQ(IndexOf("a\0b"_ba, "B", 0, Qt::CaseInsensitive), 2);
    EXPECT_EQ(IndexOf("abc", "a", 7), -1);
    EXPECT_EQ(IndexOfAny("a;b,c", ",;"), 1);
    EXPECT_EQ(IndexOfAny("a;b,c", ",;", 2), 3);
    EXPECT_EQ(IndexOfAny("a;", ";", 2), -1);
    EXPECT_EQ(IndexOfAny("a;", ";", -1), -1);
}

TEST(ByteString, CutsAndTrims)
{
    EXPECT_EQ(Trim("\t\0ab c\r\n"_ba), "ab c"_ba);
    EXPECT_EQ(Trim(" "), ""_ba);
    EXPECT_EQ(TrimLeft("00100", '0'), "100"_ba);
    EXPECT_EQ(EnsureEndWith("a"_ba, '/'), "a/"_ba);
    EXPECT_EQ(EnsureEndWith("a/"_ba, '/'), "a/"_ba);
    EXPECT_EQ(getansichar("ab", 1), 'b');
    EXPECT_EQ(getansichar("ab", 2), '\0');

    const struct {
        qsizetype size;
        QByteArray text;
    } cuts[] = {{3, "abc"_ba}, {9, "abcdef"_ba}, {0, "abcdef"_ba}, {-2, "abcd"_ba}, {-9, ""_ba}};
    for (const auto &cut : cuts)
        EXPECT_EQ(Cut("abcdef", cut.size), cut.text);

    EXPECT_EQ(SubString("/a/b?x=1", '?', false, -1), "/a/b"_ba);
    EXPECT_EQ(SubString("/a/b?x=1", '?', false, 0), "/a/b?"_ba);
    EXPECT_EQ(SubString("/a/b?x=1", '?', true, 1), "x=1"_ba);
    EXPECT_EQ(SubString("/a/b?", '?', true, 9), ""_ba);
    EXPECT_EQ(SubString("/a/b", '?', true, 1), "/a/b"_ba);
    EXPECT_EQ(Extract("a \"b c\" d", '"', '"'), "b c"_ba);
    EXPECT_EQ(Extract("a \"b", '"', '"'), ""_ba);
}

TEST(ByteString, SplitsAtEachSeparator)
{
    const struct {
        QByteArray text;
        QByteArray separators;
        ESplitOpts options;
        qsizetype max_split;
        QByteArrayList pieces;
    } cases[] = {
        {"a,,b,"_ba, ","_ba, {}, 99, {"a"_ba, "b"_ba}},
        {"a,,b,"_ba, ","_ba, include_empty, 99, {"a"_ba, ""_ba, "b"_ba}},
        {"a,,b,"_ba, ","_ba, include_split_chars, 99, {"a,"_ba, ","_ba, "b,"_ba}},
        {"a,,b,"_ba, ","_ba, {}, 1, {"a"_ba, ",b,"_ba}},
        {"a,,b,"_ba, ","_ba, {}, 0, {"a,,b,"_ba}},
        {"a,,b,"_ba, ""_ba, {}, 99, {}},
        {""_ba, ","_ba, include_empty, 99, {}},
        {" x ; y, z "_ba, ";,"_ba, trim_result, 99, {"x"_ba, "y"_ba, "z"_ba}},
        {"a; "_ba, ";"_ba, trim_result, 99, {"a"_ba, ""_ba}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(Split(c.text, c.separators, c.options, c.max_split), c.pieces) << c.text.toStdString();
}

TEST(ByteString, SplitsNameAndValue)
{
    const auto is = [](const QByteArray &name, const QByteArray &value, bool found) {
        return testing::AllOf(testing::Field(&NameValue::name, name),
                              testing::Field(&NameValue::value, value),
                              testing::Field(&NameValue::found, found));
    };
    EXPECT_THAT(GetNameValue("Host: a:b ", ":", true), is("Host"_ba, "a:b"_ba, true));
    EXPECT_THAT(GetNameValue("Host: a", ":", false), is("Host"_ba, " a"_ba, true));
    EXPECT_THAT(GetNameValue("a => b", "=>", true), is("a"_ba, "b"_ba, true));
    EXPECT_THAT(GetNameValue(" novalue", ":", true), is(""_ba, "novalue"_ba, false));
}

TEST(ParseInt, ReadsSignsAndBothBases)
{
    const struct {
        QByteArray text;
        qint64 value;
        qsizetype end;
    } cases[] = {
        {"  -0x1F"_ba, -31, 7},
        {"$ff"_ba, 255, 3},
        {"+- +5"_ba, -5, 5},
        {"12abc"_ba, 12, 2},
        {"089"_ba, 89, 3},
        {" -abc"_ba, 0, 0},
        {"0x"_ba, 0, 0},
        {"9223372036854775807"_ba, std::numeric_limits<qint64>::max(), 19},
        {"-9223372036854775808"_ba, std::numeric_limits<qint64>::min(), 20},
        {"9223372036854775808"_ba, std::numeric_limits<qint64>::max(), 0},
    };
    for (const auto &c : cases) {
        const auto number = parse_int_ansi(c.text);
        EXPECT_EQ(number.value, c.value) << c.text.toStdString();
        EXPECT_EQ(number.end, c.end) << c.text.toStdString();
        EXPECT_EQ(parse_int_wide(QString::fromLatin1(c.text)).value, c.value);
    }
    EXPECT_EQ(parse_int_wide(u"1\u0132").end, 1);
}

TEST(ParseInt, ANumberThatDoesNotFitIsNone)
{
    EXPECT_EQ(TryInt("12 abc"), 12);
    EXPECT_EQ(TryInt("12abc"), std::nullopt);
    EXPECT_EQ(TryInt(" abc"), std::nullopt);
    EXPECT_EQ(TryInt("  "), 0);
    EXPECT_EQ(TryInt("4294967297"), std::nullopt);
    EXPECT_EQ(TryInt64("4294967297"), 4294967297);
    EXPECT_EQ(TryInt64("99999999999999999999"), std::nullopt);
    EXPECT_EQ(ToInt("4294967297"), std::numeric_limits<qint32>::max());
    EXPECT_EQ(ToInt("12abc"), 12);
    for (const char *text : {"1a", "0X1A", "$1A"})
        EXPECT_EQ(TryInt64(text, true), 26) << text;
    EXPECT_EQ(ToInt64("1a;name=value", true), 26);
    EXPECT_EQ(TryInt64("xyz", true), std::nullopt);
}

TEST(ParseLength, TakesDigitsOnly)
{
    EXPECT_EQ(parse_length("0"), 0);
    EXPECT_EQ(parse_length("1aF", 16), 0x1AF);
    for (const char *text : {"", "+1", "-1", "-0", " 1", "1 ", "0x1", "1,1", "9223372036854775808"})
        EXPECT_EQ(parse_length(text), std::nullopt) << text;
}

TEST(ByteString, FindInArrayTakesTheLastMatch)
{
    const QByteArrayList list{"a", "", "A", "a", "b"};
    EXPECT_EQ(FindInArray("a", list), 3);
    EXPECT_EQ(FindInArray("B", list, Qt::CaseInsensitive), 4);
    EXPECT_EQ(FindInArray("", list), std::nullopt);
}

TEST(ByteString, IsSeparatedWithinItsBounds)
{
    EXPECT_EQ(Separate(" a := b ", 3, 2, true), std::pair("a"_ba, "b"_ba));
    EXPECT_EQ(Separate("ab", 1, 9, false), std::pair("a"_ba, ""_ba));
    EXPECT_EQ(Separate("ab", 9, 1, false), std::pair("ab"_ba, ""_ba));
}

TEST(ByteString, ChangesTheCaseOfEveryLetter)
{
    EXPECT_EQ(TRawByteStringHelper::toupper("été"), "ÉTÉ"_ba);
    EXPECT_EQ(TRawByteStringHelper::tolower("ÉTÉ"), "été"_ba);
}

TEST(CompareAnsi, GoesByBytesAndThenByLength)
{
    EXPECT_EQ(compare_ansi("ab", "abcd"), -2);
    EXPECT_EQ(compare_ansi("\xE9", "abc"), 0xE9 - 'a');
    EXPECT_EQ(compare_ansi_nocase("ABC", "abc"), 0);
    EXPECT_EQ(compare_ansi_nocase("_", "a"), '_' - 'A');
}

TEST(IntToHex, PadsButNeverCuts)
{
    EXPECT_EQ(int_to_hex_ansi(0x1A, 4), "001A"_ba);
    EXPECT_EQ(int_to_hex_ansi(0x1A, 4, true, true), "  1a"_ba);
    EXPECT_EQ(int_to_hex_ansi(~quint64(0), 2), QByteArray(16, 'F'));
}

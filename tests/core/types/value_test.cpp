/*
 * Exercises a value that carries its type at run time: copying, taking arrays apart, text,
 * comparison, raw bits and defaults. Comparison has a loose form, which converts between kinds,
 * and a strict one, which also wants the same kind. Text serves both as a result and to name the
 * failing case, so the exact notation matters to several tests.
 */
#include "core/types/value.h"

#include <QVariant>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

enum class Color { red, green };
BOOST_DESCRIBE_ENUM(Color, red, green)

struct Point {
    int x = 1;
    QString y = u"z"_s;
};
BOOST_DESCRIBE_STRUCT(Point, (), (x, y))

struct Message {
    // These two characters, two bytes of padding and the int make the 8 bytes expected further
    // down. The text form has no notation for such an array and shows a question mark.
    char header[2] = {'O', 'K'};
    int code = 0;
};
BOOST_DESCRIBE_STRUCT(Message, (), (header, code))

TEST(TValue, CopiesPartWhenOneChanges)
{
    const TValue original(u"first"_s);
    TValue copy = original;
    *static_cast<QString *>(copy.data()) = u"second"_s;
    // Writing through data() of the copy must not reach the original, even if the two shared their
    // contents until then.
    EXPECT_EQ(*original.get<QString>(), u"first"_s);
    EXPECT_EQ(*copy.get<QString>(), u"second"_s);
    EXPECT_EQ(copy.get<int>(), nullptr);
}

TEST(TValue, TakesAnArrayApartAndBuildsOne)
{
    const TValue list(QList<QString>{u"a"_s, u"b"_s});
    ASSERT_EQ(list.length(), 2);
    // Items are themselves values, and one may be used more than once. The list type has to be
    // passed because the items don't tell it.
    const TValue turned = TValue::array(*list.type(), {list.item(1), list.item(0), list.item(1)});
    EXPECT_EQ(*turned.get<QList<QString>>(), (QList<QString>{u"b"_s, u"a"_s, u"b"_s}));
    EXPECT_EQ(TValue(5).length(), 0);
}

TEST(TValueToText, ShowsEveryKind)
{
    // Sets show their bits, here 1 + 2 = 3, floating-point numbers 15 significant digits, and
    // pointers 16 hexadecimal ones. Byte strings are read as Latin-1. Quotes inside an item are
    // doubled, and each field of a record, even the last, is followed by a comma.
    const std::pair<TValue, QString> cases[] = {
        {TValue(), u""_s},
        {TValue(-5), u"-5"_s},
        {TValue(~quint64(0)), u"18446744073709551615"_s},
        {TValue(true), u"1"_s},
        {TValue(EnumSet{Color::red, Color::green}), u"3"_s},
        {TValue(0.1f + 0.2), u"0.300000001490116"_s},
        {TValue("caf\xe9"_qba), u"caf\u00e9"_s},
        {TValue(QList<QString>{u"a"_s, u"say \"b\""_s}), u"#2[@tkUString:\"a\",\"say \"\"b\"\"\"]"_s},
        {TValue(QChar(u'é')), u"é"_s},
        {TValue(QVariant(1.5)), u"1.5"_s},
        {TValue(reinterpret_cast<void *>(0xAB)), u"$00000000000000AB"_s},
        {TValue(std::array<int, 0>{}), u"#0[]"_s},
        {TValue(Point{}), u"(\"x=1\",\"y=z\",)"_s},
        {TValue(Message{}), u"(\"header=?\",\"code=0\",)"_s},
    };
    for (const auto &[value, text] : cases)
        EXPECT_EQ(tvalue_to_text(value), text);
    EXPECT_EQ(tvalue_to_text(TValue(5), true), u"@tkInteger:5"_s);
    // The kind goes before the whole and again before the value of each field.
    EXPECT_EQ(tvalue_to_text(TValue(Point{}), true), u"@tkRecord:(\"x=@tkInteger:1\",\"y=@tkUString:z\",)"_s);
}

TEST(TValueEquals, ComparesByTheKindOfTheFirst)
{
    struct Case {
        TValue a, b;
        bool equal, equal_strictly;
    };
    // Two values without a type are not equal. Loosely, 12 equals its text in either direction,
    // and a character equals its code. 0.1 is rounded differently as double and long double, while
    // 0.5 is exact in both and equal even strictly, since floating-point widths share a kind.
    // Lists compare item by item, so their lengths must agree.
    const Case cases[] = {
        {TValue(), TValue(), false, false},
        {TValue(12), TValue(qint64(12)), true, false},
        {TValue(12), TValue(u"12"_s), true, false},
        {TValue(u"12"_s), TValue(12), true, false},
        {TValue(12), TValue(u"twelve"_s), false, false},
        {TValue(u"a"_s), TValue(u"A"_s), false, false},
        {TValue(QChar(u'A')), TValue(65), true, false},
        {TValue(QVariant(1)), TValue(QVariant(2)), false, false},
        {TValue(0.1), TValue(0.1L), false, false},
        {TValue(0.5f), TValue(0.5L), true, true},
        {TValue(EnumSet{Color::red}), TValue(EnumSet{Color::red}), true, true},
        {TValue(EnumSet{Color::red}), TValue(EnumSet{Color::green}), false, false},
        {TValue(Point{}), TValue(Point{}), true, true},
        {TValue(Point{}), TValue(Point{.x = 2}), false, false},
        {TValue(Message{}), TValue(Message{}), true, true},
        {TValue(QList<int>{1, 2}), TValue(QList<QString>{u"1"_s, u"2"_s}), true, false},
        {TValue(QList<int>{1, 2}), TValue(QList<int>{1}), false, false},
    };
    for (const Case &c : cases) {
        EXPECT_EQ(tvalue_equals(c.a, c.b, false), c.equal) << qPrintable(tvalue_to_text(c.a, true));
        EXPECT_EQ(tvalue_equals(c.a, c.b, true), c.equal_strictly) << qPrintable(tvalue_to_text(c.a, true));
    }
}

TEST(TValueOrdinalBits, AreTheBytesOfPlainValuesOnly)
{
    // The bits are zero-extended from the width of the type: -1 in 16 bits gives 0xFFFF and not 64
    // set bits.
    EXPECT_EQ(tvalue_ordinal_bits(TValue(qint16(-1))), 0xFFFFu);
    EXPECT_EQ(tvalue_ordinal_bits(TValue(1.0)), 0x3FF0000000000000u);
    EXPECT_EQ(tvalue_ordinal_bits(TValue(u"text"_s)), std::nullopt);
    EXPECT_EQ(tvalue_to_bytes(TValue(Message{})).size(), 8);

    TValue color(type_info<Color>(), nullptr);
    EXPECT_TRUE(tvalue_set_ordinal_bits(color, 1));
    EXPECT_EQ(*color.get<Color>(), Color::green);
    // No enumerator has the value 9, so the call fails and the colour stays green.
    EXPECT_FALSE(tvalue_set_ordinal_bits(color, 9));
    EXPECT_EQ(*color.get<Color>(), Color::green);
}

TEST(TValueDefault, ExistsOnlyForKindsThatNeedNoType)
{
    TValue value(7);
    // The unknown kind counts as a success but leaves the value alone, as the 7 below shows. A
    // record kind alone doesn't say which record, so it fails.
    EXPECT_TRUE(tvalue_default_for_kind(TTypeKind::tkUnknown, value));
    EXPECT_FALSE(tvalue_default_for_kind(TTypeKind::tkRecord, value));
    EXPECT_EQ(*value.get<int>(), 7);

    const std::pair<TTypeKind, QString> cases[] = {
        {TTypeKind::tkInt64, u"@tkInt64:0"_s},
        {TTypeKind::tkEnumeration, u"@tkEnumeration:0"_s},
        {TTypeKind::tkWChar, u"@tkUString:\0"_s},
        {TTypeKind::tkClass, u"@tkClass:$0000000000000000"_s},
    };
    for (const auto &[kind, text] : cases) {
        // A character kind yields a text of one zero character, hence the other kind in its
        // expected text.
        EXPECT_TRUE(tvalue_default_for_kind(kind, value));
        EXPECT_EQ(tvalue_to_text(value, true), text);
    }
}

} // namespace

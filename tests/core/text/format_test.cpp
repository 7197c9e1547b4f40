/*
 * Checks the three ways to fill a format text. format_text gives the exact result or nothing when
 * an argument does not fit; format_tolerant writes a plain form or a note in that place instead.
 * format_safe has to agree with the first where that succeeds and with the second where it does
 * not, so the tables are run through both. Separators come from the default QLocale, which the
 * fixture sets before each test.
 */
#include "core/text/format.h"
#include "tests/print.h"

#include <QLocale>

#include <gtest/gtest.h>

#include <limits>

using namespace Qt::StringLiterals;

namespace {

struct Case {
    QString format;
    TVarRecArray arguments;
    QString text;
};

class Format : public testing::Test {
protected:
    Format() { QLocale::setDefault(QLocale::c()); }
    // Undoes the change of the process-wide locale, so that the German one set in the last test
    // does not reach other tests.
    ~Format() override { QLocale::setDefault(QLocale::system()); }
};

TVarRec of_kind(TVarRecKind kind, qint64 value)
{
    // The number is stored as a raw integer and then given another kind. As Currency, 12345 means
    // 1.2345, which "%f" shows as 1.23.
    TVarRec argument(value);
    argument.kind = kind;
    return argument;
}

} // namespace

TEST_F(Format, EachLetterShowsItsKind)
{
    // The size of an argument counts: an int of -1 gives eight hex digits with "%.8X", a qint64
    // sixteen with "%x". A plain "%s" goes on after the last index used, so after "%0:s" it takes
    // argument 1. Each "*" uses up an argument before the value itself.
    const Case cases[] = {
        {u"100 %%"_s, {}, u"100 %"_s},
        {u"%d|%5d|%-5d|%.4d|%D"_s, {-7, 42, 42, -42, 1}, u"-7|   42|42   |-0042|1"_s},
        {u"%d %u"_s, {std::numeric_limits<qint64>::min(), -1}, u"-9223372036854775808 4294967295"_s},
        {u"0x%.8X $%.4x %x"_s, {-1, 1252, qint64(-1)}, u"0xFFFFFFFF $04E4 FFFFFFFFFFFFFFFF"_s},
        {u"%s-%s-%s"_s, {u"é"_s, "é"_ba, QChar(u'c')}, u"é-é-c"_s},
        {u"%.2s|%5s|%-5s|"_s, {u"abc"_s, u"abc"_s, u"abc"_s}, u"ab|  abc|abc  |"_s},
        {u"%f %.0f %8.3f"_s, {1.005, 2.5001, -3.14159}, u"1.00 3   -3.142"_s},
        {u"%n %.1n"_s, {1234567.891, 999.96}, u"1,234,567.89 1,000.0"_s},
        {u"%1.2g %g %g %.2e"_s, {0.5, 0.1 + 0.2, 1e20, 12345.0}, u"0.5 0.3 1e+20 1.23e+04"_s},
        {u"%f"_s, {of_kind(TVarRecKind::Currency, 12345)}, u"1.23"_s},
        {u"%p"_s, {of_kind(TVarRecKind::Pointer, 0xABC)}, u"0000000000000ABC"_s},
        {u"%1:s %0:s %s"_s, {u"x"_s, u"y"_s}, u"y x y"_s},
        {u"%*d|%-*.*f"_s, {4, 7, 6, 1, 2.26}, u"   7|2.3   "_s},
    };
    for (const Case &c : cases) {
        EXPECT_EQ(format_text(c.format, c.arguments), c.text) << c.format.toStdString();
        EXPECT_EQ(format_safe(c.format, c.arguments), c.text);
    }
}

TEST_F(Format, WhatDoesNotFitGivesNothingOrPlainForms)
{
    // Each format breaks a different rule, yet the tolerant form keeps the surrounding text. A "%"
    // at the end still takes an argument, so "50%" with 5 gives "505". A width that is not a
    // number is passed over and the next argument is shown.
    const Case cases[] = {
        {u"%s and %1:s"_s, {u"x"_s}, u"x and [arg. out of range]"_s},
        {u"%d"_s, {u"x"_s}, u"x"_s},
        {u"%s"_s, {5}, u"5"_s},
        {u"%.1f %s"_s, {1, true}, u"1 True"_s},
        {u"%p"_s, {1.5}, u"1.5"_s},
        {u"%*d"_s, {u"wide"_s, 5}, u"5"_s},
        {u"%%%q"_s, {5}, u"%5"_s},
        {u"50%"_s, {5}, u"505"_s},
        {u"%99999999999:s"_s, {5}, u"[arg. out of range]"_s},
        {u"%1:2:s"_s, {5, 6}, u"6"_s},
        {u"%n"_s, {}, u"[arg. out of range]"_s},
    };
    for (const Case &c : cases) {
        EXPECT_EQ(format_text(c.format, c.arguments), std::nullopt) << c.format.toStdString();
        EXPECT_EQ(format_tolerant(c.format, c.arguments), c.text) << c.format.toStdString();
        EXPECT_EQ(format_safe(c.format, c.arguments), c.text);
    }
}

TEST_F(Format, AFormatTextCannotAskForEndlessPadding)
{
    // Width and precision stop at 255. The float has 255 decimals plus "1" and the separator,
    // which makes 257.
    EXPECT_EQ(format_safe(u"%999999999999d%.999999999d%.999999999f", {1, 1, 1.0}).size(), 255 + 255 + 257);
    // For a string the precision can merely shorten, so all 1000 characters stay.
    EXPECT_EQ(format_safe(u"%.999999999s", {QString(1000, u'x')}).size(), 1000);
}

TEST_F(Format, AFormatTextCannotRepeatAnArgumentEndlessly)
{
    const QString argument(10'000, u'x');
    EXPECT_EQ(format_text(u"%0:s"_s.repeated(3), {argument}), argument.repeated(3));
    // Written out in full this would be ten million characters; the result must stay below
    // 200,000.
    EXPECT_LT(format_safe(u"%0:s"_s.repeated(1000), {argument}).size(), 20 * argument.size());
}

TEST_F(Format, FloatsCarryTheSeparatorsOfTheUser)
{
    QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany));
    // "%f" takes the decimal comma but no grouping, "%n" takes both, and "%d" takes neither.
    EXPECT_EQ(format_text(u"%.2f %n %d", {0.5, 12345.678, 1234}), u"0,50 12.345,68 1234"_s);
    EXPECT_EQ(format_text(u"%m", {1234.5}), u"1.234,50\u00a0€"_s);
}

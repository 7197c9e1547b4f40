/*
 * Checks the parsing of an integer at the front of a UTF-16 text, by tables of text, base,
 * expected value and the position where reading stops. Values out of range must stop at the limits
 * of the type.
 */
#include "core/text/primitives/fast_runtime.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

TEST(NumberAtFront, StopsBehindTheLastDigitAndNeverWrapsAround)
{
    // 4294967297 is 2^32 + 1 and would wrap around to 1; it must give the highest value instead.
    constexpr qint32 highest = std::numeric_limits<qint32>::max(),
                     lowest = std::numeric_limits<qint32>::min();
    // The end counts skipped spaces, sign and prefix: "  -12" ends at 5. Base 0 takes the base
    // from the prefix, so "08" is octal and stops before the 8. Digits end at 'z' even in base 40,
    // where "1z!" is 40 + 35 = 75.
    const struct {
        QStringView text;
        int base;
        qint32 value;
        qsizetype end;
    } cases[] = {
        {u"  -12", 10, -12, 5},
        {u"\u00A0\u2003+7 ", 10, 7, 4},
        {u"0x1F", 0, 31, 4},
        {u"$ff", 16, 255, 3},
        {u"fF", 16, 255, 2},
        {u"0777", 0, 511, 4},
        {u"08", 0, 0, 1},
        {u"12A", 10, 12, 2},
        {u"1é", 16, 1, 1},
        {u"zZ", 36, 35 * 36 + 35, 2},
        {u"1z!", 40, 75, 2},
        {u"001", 1, 0, 2},
        {u"1", -2, 0, 0},
        {u"2147483647", 10, highest, 10},
        {u"2147483648", 10, highest, 10},
        {u"-2147483648", 10, lowest, 11},
        {u"-99999999999", 10, lowest, 12},
        {u"4294967297", 10, highest, 10},
        {u"", 10, 0, 0},
        {u"x", 10, 0, 0},
        {u"0x", 0, 0, 2},
    };
    for (const auto &[text, base, value, end] : cases) {
        const auto number = str_to_int_w(text, base);
        EXPECT_EQ(number.value, value) << text.toString().toStdString();
        EXPECT_EQ(number.end, end) << text.toString().toStdString();
    }
}

TEST(NumberAtFront, HoldsSixtyFourBits)
{
    EXPECT_EQ(str_to_int64_w(u"9223372036854775807", 10).value, std::numeric_limits<qint64>::max());
    EXPECT_EQ(str_to_int64_w(u"-9223372036854775808", 10).value, std::numeric_limits<qint64>::min());
    EXPECT_EQ(str_to_int64_w(u"-92233720368547758080", 10).value, std::numeric_limits<qint64>::min());
}

} // namespace

/*
 * Checks a duration kept as a whole number of ticks, a billionth of a second each: reading it from
 * text, showing it, changing units and meeting the limits of its range. Expected values are mostly
 * built with InitSeconds or InitDays, so these two carry many of the other checks.
 */
#include "core/time/time_stamp.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(THRTimeStamp, ReadsDurationsFromTheRight)
{
    // Parts count from the right as seconds, minutes, hours and days, and a fifth is ignored:
    // 1:2:3:4:5 is 5 + 240 + 10800 + 172800 = 183845. An empty first part is zero, but the empty
    // last part in "5:" below is refused.
    const std::pair<QStringView, double> cases[] = {
        {u"5:30", 330},    {u"1:02:03", 3723},     {u"00:03:25.12", 205.12},
        {u" 7 : 5 ", 425}, {u"1:2:3:4:5", 183845}, {u"-1.5", -1.5},
        {u":30", 30},      {u"1:0:0:0", 86400},
    };
    for (const auto &[text, seconds] : cases) {
        const auto time = THRTimeStamp::Create(text);
        ASSERT_TRUE(time) << text.toUtf8().data();
        EXPECT_EQ(*time, THRTimeStamp::InitSeconds(seconds)) << text.toUtf8().data();
    }
    for (QStringView text : {u"abc", u"5:", u"1:x:3", u"1,5", u"inf", u"nan"})
        EXPECT_FALSE(THRTimeStamp::Create(text)) << text.toUtf8().data();
}

TEST(THRTimeStamp, ShowsHoursOnlyWhenThereAreAny)
{
    // Fractions are cut, not rounded, so 59.9 shows 0:59. Hours run on past 24, and the minus sign
    // stands once in front.
    const std::tuple<double, QString, QString> cases[] = {
        {59.9, u"0:59"_s, u"0:59.900"_s},       {61.25, u"1:01"_s, u"1:01.250"_s},
        {3600, u"1:00:00"_s, u"1:00:00.000"_s}, {90061.001, u"25:01:01"_s, u"25:01:01.001"_s},
        {-65.5, u"-1:05"_s, u"-1:05.500"_s},
    };
    for (const auto &[seconds, text, text_ms] : cases) {
        const THRTimeStamp time = THRTimeStamp::InitSeconds(seconds);
        EXPECT_EQ(time.ToString(), text);
        EXPECT_EQ(time.ToStringMs(), text_ms);
    }
}

TEST(THRTimeStamp, ConvertsBetweenUnits)
{
    // The arguments are days, hours, minutes, seconds and milliseconds: 86400 + 7200 + 180 + 4
    // seconds and 5 ms.
    constexpr THRTimeStamp time = THRTimeStamp::Create(1, 2, 3, 4, 5);
    EXPECT_EQ(time.AsMilliseconds(), 93784005);
    EXPECT_EQ(time.AsWholeSeconds(), 93784);
    EXPECT_DOUBLE_EQ(time.AsHours(), 93784.005 / 3600);
    EXPECT_EQ(time.GetChronoResult(1), 93784.0);
    EXPECT_EQ(THRTimeStamp::InitDays(time.AsDays()).AsMilliseconds(), time.AsMilliseconds());
    EXPECT_EQ(THRTimeStamp::InitSeconds(2.5e-9).Ticks, 2) << "halves go to the even tick";
    const QDateTime noon(QDate(2024, 2, 28), QTime(12, 0), Qt::UTC);
    EXPECT_EQ(THRTimeStamp::FromDateTimeSpan(noon.addDays(2), noon), THRTimeStamp::InitDays(2));
}

TEST(THRTimeStamp, StaysInRangeWithNumbersFromOutside)
{
    EXPECT_EQ(THRTimeStamp::InitDays(1e30), THRTimeStamp::Max());
    EXPECT_EQ(THRTimeStamp::InitSeconds(qQNaN()), THRTimeStamp{});
    // Addition does not stop at the limit as InitDays does: one tick past Max comes out negative.
    EXPECT_LT(THRTimeStamp::Max() + THRTimeStamp{1}, THRTimeStamp{});
    // One below 0xFFFFFFFF, which Windows wait functions take as waiting forever. Negative
    // durations give zero.
    EXPECT_EQ(THRTimeStamp::Max().AsTimeoutMs(), 0xFFFFFFFE);
    EXPECT_EQ((-THRTimeStamp::Max()).AsTimeoutMs(), 0u);
}

} // namespace

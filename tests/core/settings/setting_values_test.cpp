#include "core/settings/setting_values.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum EAppSettingValueSetResult;

namespace {

TEST(SettingValues, AValueIsReadInTheShapesThatItCanHave)
{
    for (const QString &no : {u" FALSE "_s, u"0"_s, u""_s})
        EXPECT_FALSE(as_boolean(TValue(no))) << qPrintable(no);
    for (const QString &yes : {u"no"_s, u"0.0"_s})
        EXPECT_TRUE(as_boolean(TValue(yes)));
    EXPECT_EQ(value_boolean(TValue(u"no"_s)), std::nullopt);
    EXPECT_EQ(value_boolean(TValue()), false);

    const std::pair<TValue, std::optional<qint64>> integers[] = {
        {TValue(-2.9), -2},  {TValue(u"-12"_s), -12}, {TValue(true), 1}, {TValue(1e30), {}},
        {TValue(~0ull), {}}, {TValue(u"x"_s), {}},    {TValue(), {}},
    };
    for (const auto &[value, integer] : integers)
        EXPECT_EQ(as_integer(value), integer) << qPrintable(tvalue_to_text(value));
    EXPECT_EQ(as_unsigned(TValue(-1)), ~0ull);
    EXPECT_EQ(as_bitmask(TValue(QList{1, 4, 5})), 5u);
    EXPECT_EQ(as_date(TValue(0)), QDateTime::fromSecsSinceEpoch(0));
    EXPECT_EQ(as_date(TValue(2.5)), QDateTime(QDate(1900, 1, 1), QTime(12, 0)));
    EXPECT_EQ(value_from_string(TValue(QStringList()), u"a b"_s).length(), 2);
    EXPECT_FALSE(value_from_string(TValue(u"c"_s), u"a b"_s).is_array());
    EXPECT_EQ(as_binary(TValue(u"é"_s)), "\xc3\xa9");
    EXPECT_EQ(as_binary(TValue(QList<quint16>{0x6261, 0x6463})), "abcd");
    EXPECT_EQ(as_binary(TValue(QStringList{u"a"_s})), std::nullopt);
}

TEST(SettingValues, AListIsEditedWithoutTouchingItsCopies)
{
    const TValue initial(QList{1, 2, 3});
    TValue list = initial;
    EXPECT_EQ(array_set_value(list, 1, TValue(7)), valueset_ok);
    EXPECT_EQ(array_set_value(list, 1, TValue(7)), valueset_nochange);
    EXPECT_EQ(array_set_value(list, 3, TValue(7)), valueset_badindex);
    EXPECT_EQ(array_insert_value(list, TValue(u"7"_s), 0), valueset_badtype);
    EXPECT_EQ(array_insert_value(list, TValue(0), -5), valueset_ok);
    EXPECT_EQ(array_insert_value(list, TValue(9), 50), valueset_ok);
    EXPECT_EQ(array_delete_values(list, {3, 1, 3, 8}), 2);
    EXPECT_EQ(as_string(list), u"0 7 9"_s);
    EXPECT_EQ(as_string(initial), u"1 2 3"_s);
    EXPECT_EQ(*find_value(list, u"7"_s).value().get<int>(), 7);

    TValue single(7);
    EXPECT_EQ(array_insert_value(single, TValue(1), 0), valueset_badindex);
    EXPECT_EQ(array_delete_values(single, {0}), -1);
    EXPECT_FALSE(find_value(single, u"7"_s));
}

} // namespace

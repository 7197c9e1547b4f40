/*
 * Compares described records field by field and reads single fields by a path of names.
 * Differences come back as a list with field names and both values, path lookups as text, or as
 * nullopt where a step leads nowhere. Paths pass through nested records and through the properties
 * of QObjects alike.
 */
#include "core/types/records.h"

#include <QTimer>
#include <QVariant>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Size {
    int width = 1;
    int height = 2;
};
BOOST_DESCRIBE_STRUCT(Size, (), (width, height))

struct Picture {
    QString title = {};
    Size size = {};
    QList<int> levels = {};
};
BOOST_DESCRIBE_STRUCT(Picture, (), (title, size, levels))

struct Alarm {
    QTimer *timer = nullptr;
};
BOOST_DESCRIBE_STRUCT(Alarm, (), (timer))

QStringList names(const QList<TRttiDifference> &differences)
{
    QStringList names;
    for (const TRttiDifference &difference : differences)
        names += difference.field_name;
    return names;
}

TEST(RecordDiff, NamesTheFieldsThatDiffer)
{
    const TValue left(Picture{.title = u"a"_s, .levels = {1, 2}});
    const TValue right(Picture{.title = u"a"_s, .size = {1, 3}, .levels = {1}});
    // A differing inner field is listed before the record that contains it, so height precedes
    // size. The last argument caps the list, and a cap of 2 cuts off levels.
    EXPECT_EQ(names(record_diff(left, right, 10)), QStringList({u"height"_s, u"size"_s, u"levels"_s}));
    EXPECT_EQ(names(record_diff(left, right, 2)), QStringList({u"height"_s, u"size"_s}));
    EXPECT_EQ(*record_diff(left, right, 1)[0].right.get<int>(), 3);
    // The index is passed through to each difference looked at here, and the prefix is joined to
    // the field name with a dot.
    const TRttiDifference last = record_diff(left, right, 10, 7, u"picture"_s).last();
    EXPECT_EQ(last.field_name, u"picture.levels"_s);
    EXPECT_EQ(last.index, 7);

    EXPECT_FALSE(records_equal(left, right));
    EXPECT_TRUE(records_equal(left, TValue(*left.get<Picture>())));
    // Records of different types are an error by the caller, not merely unequal.
    EXPECT_THROW(records_equal(left, TValue(1)), std::invalid_argument);
}

TEST(ValueAtPath, FollowsNestedRecords)
{
    const TValue picture(Picture{.title = u"sunrise"_s});
    EXPECT_EQ(value_at_path(picture, u"title"), u"sunrise"_s);
    EXPECT_EQ(value_at_path(picture, u"size.height"), u"2"_s);
    EXPECT_EQ(value_at_path(picture, u"size-width"), u"1"_s);
    // Names are case-sensitive, a string has no fields to descend into, and an empty name matches
    // nothing, be it the whole path or what follows a final dot.
    for (const QStringView path : {u"Title"_qs, u"title.length"_qs, u"size."_qs, u""_qs})
        EXPECT_EQ(value_at_path(picture, path), std::nullopt) << qPrintable(path.toString());
}

TEST(ValueAtPath, FollowsThePropertiesOfObjects)
{
    QObject owner;
    owner.setObjectName(u"kitchen"_s);
    QTimer timer;
    timer.setInterval(250);
    // A dynamic property that holds an object can be a step of the path, just like a declared one.
    timer.setProperty("owner", QVariant::fromValue(&owner));
    const TValue alarm(Alarm{&timer});
    EXPECT_EQ(value_at_path(alarm, u"timer.interval"), u"250"_s);
    EXPECT_EQ(value_at_path(alarm, u"timer.owner-objectName"), u"kitchen"_s);
    EXPECT_EQ(value_at_path(alarm, u"timer.interval.unit"), std::nullopt);
    EXPECT_EQ(value_at_path(alarm, u"timer.colour"), std::nullopt);
    // A null pointer on the way ends the lookup with nullopt and is not followed.
    EXPECT_EQ(value_at_path(TValue(Alarm{}), u"timer.interval"), std::nullopt);
}

} // namespace

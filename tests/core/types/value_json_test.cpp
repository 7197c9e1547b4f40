/*
 * Writes values as JSON and reads them back into values that already have a type. The type held by
 * the target decides what is accepted, and the kind stored beside the value is checked against it.
 * Reading returns true when all of the value was taken; a refused one stays as it was, but lists
 * and records may be taken in part.
 */
#include "core/types/value_json.h"

#include <QJsonDocument>
#include <QVariant>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

enum class Color { red, green };
BOOST_DESCRIBE_ENUM(Color, red, green)

struct Login {
    QString user;
    int port = 80;
};
BOOST_DESCRIBE_STRUCT(Login, (), (user, port))

struct Site {
    QList<Login> logins;
    Color color = Color::green;
    std::array<qint16, 2> range = {1, 2};
};
BOOST_DESCRIBE_STRUCT(Site, (), (logins, color, range))

QJsonObject json(const char *text)
{
    return QJsonDocument::fromJson(text).object();
}

QByteArray text(const TValue &value, bool with_type = true)
{
    // QJsonObject keeps its keys sorted, which is why the expected texts have them in alphabetical
    // order.
    return QJsonDocument(tvalue_to_json(value, with_type)).toJson(QJsonDocument::Compact);
}

TEST(TValueJson, IsTheStoredForm)
{
    EXPECT_EQ(text(TValue(true)), R"({"tk":3,"v":1})");
    EXPECT_EQ(text(TValue(u"a"_s)), R"({"tk":18,"v":"a"})");
    EXPECT_EQ(text(TValue(0.5)), R"({"tk":4,"v":0.5})");
    EXPECT_EQ(text(TValue()), R"({"tk":0,"v":null})");
    // A list has its number of items in ni and their common kind in itk, so the items go without a
    // tk. An empty list has neither itk nor v.
    EXPECT_EQ(text(TValue(QList<QString>{u"a"_s, u"b"_s})),
              R"({"itk":18,"ni":2,"tk":17,"v":[{"v":"a"},{"v":"b"}]})");
    EXPECT_EQ(text(TValue(QList<QString>{})), R"({"ni":0,"tk":17})");
    EXPECT_EQ(text(TValue(Login{u"me"_s}), false), R"({"nf":2,"v":{"port":{"v":80},"user":{"v":"me"}}})");
}

TEST(TValueJson, ComesBackAsItWas)
{
    const Site site{.logins = {{u"me"_s, 1}, {u"you"_s, 2}}, .color = Color::red, .range = {-7, 300}};
    // Among these are 64-bit limits that a double could not hold exactly, bytes that are not valid
    // UTF-8, and an empty list inside another.
    const TValue values[] = {
        TValue(site),
        TValue(std::numeric_limits<qint64>::min()),
        TValue(~quint64(0)),
        TValue(0.1f),
        TValue(QChar(u'é')),
        TValue(QVariant(u"any"_s)),
        TValue(type_info<void *>(), nullptr),
        TValue(EnumSet{Color::green}),
        TValue("\x00\xff bytes"_qba),
        TValue(QList<QList<QString>>{{u"a"_s}, {}}),
    };
    for (const TValue &value : values) {
        // The target needs the right type beforehand, but starts with that type's default value.
        TValue read(*value.type(), nullptr);
        EXPECT_TRUE(tvalue_from_json(read, QJsonDocument::fromJson(text(value)).object()))
            << text(value).data();
        EXPECT_TRUE(tvalue_equals(read, value, true)) << text(value).data();
    }
}

TEST(TValueFromJson, KeepsAValueThatTheJsonDoesNotFit)
{
    // Each pair is the value held and a JSON that it must refuse: another kind, no v, a fraction
    // for an integer, a number without an enumerator, a missing or wrong item count, items of
    // another kind or record type, or an array where fields belong.
    const std::pair<TValue, const char *> cases[] = {
        {TValue(7), R"({"tk":3,"v":1})"},
        {TValue(7), R"({"tk":1})"},
        {TValue(7), R"({"v":1.5})"},
        {TValue(true), R"({"v":2})"},
        {TValue(Color::green), R"({"v":2})"},
        {TValue(u"a"_s), R"({"v":5})"},
        {TValue(QChar(u'a')), R"({"v":"bc"})"},
        {TValue(type_info<QObject *>(), nullptr), R"({"tk":7,"v":"$00007F0000001000"})"},
        {TValue(0.5), R"({"v":"0.5"})"},
        {TValue(QList<int>{7}), R"({"v":[{"v":1}]})"},
        {TValue(QList<int>{7}), R"({"ni":1,"itk":18,"v":[{"v":"a"}]})"},
        {TValue(QList<int>{7}), R"({"ni":1,"itk":1})"},
        {TValue(QList<Login>{{u"me"_s, 1}}), R"({"ni":1,"itk":14,"iqn":"Other","v":[{"nf":0,"v":{}}]})"},
        {TValue(std::array<int, 2>{7, 8}), R"({"ni":1,"itk":1,"v":[{"v":1}]})"},
        {TValue(Login{u"me"_s}), R"({"nf":2,"v":[]})"},
    };
    for (const auto &[before, stored] : cases) {
        TValue value = before;
        EXPECT_FALSE(tvalue_from_json(value, json(stored))) << stored;
        EXPECT_TRUE(tvalue_equals(value, before, true)) << stored;
    }
}

TEST(TValueFromJson, GivesAValueWithoutATypeAText)
{
    TValue value;
    // Without a type or a kind to go by, a string is taken as text, but a number is refused.
    EXPECT_FALSE(tvalue_from_json(value, json(R"({"v":5})")));
    ASSERT_TRUE(tvalue_from_json(value, json(R"({"v":"a"})")));
    EXPECT_EQ(*value.get<QString>(), u"a"_s);
}

TEST(TValueFromJson, AcceptsIntegersOfAnotherWidth)
{
    TValue wide(qint64(0));
    EXPECT_TRUE(tvalue_from_json(wide, json(R"({"tk":1,"v":5})")));
    EXPECT_EQ(*wide.get<qint64>(), 5);
    TValue narrow(quint16(0));
    // The differing integer kind is accepted, and the number is cut to the target's width: 70000 -
    // 65536 = 4464.
    EXPECT_TRUE(tvalue_from_json(narrow, json(R"({"tk":16,"v":70000})")));
    EXPECT_EQ(*narrow.get<quint16>(), 70000 & 0xFFFF);
}

// A list that the user emptied must not come back with its default entries.
TEST(TValueFromJson, AnEmptiedListStaysEmpty)
{
    TValue list(QList<QString>{u"default"_s});
    // A count of zero makes a missing v complete, whereas a count of one without v is refused.
    EXPECT_TRUE(tvalue_from_json(list, json(R"({"tk":17,"ni":0})")));
    EXPECT_EQ(list.length(), 0);
}

TEST(TValueFromJson, TakesWhatFitsAndSaysThatItIsNotAll)
{
    TValue login(Login{u"old"_s, 443});
    // The field that is there is taken, the missing port keeps its 443, and false tells that one
    // of the two was lacking.
    EXPECT_FALSE(tvalue_from_json(login, json(R"({"nf":1,"v":{"user":{"v":"new"}}})")));
    EXPECT_EQ(login.get<Login>()->user, u"new"_s);
    EXPECT_EQ(login.get<Login>()->port, 443);

    TValue list(QList<int>{7, 8, 9});
    // Reading stops at the first item that doesn't fit: 1 is kept, the valid 3 behind it is
    // dropped, and the old items are gone as well. A wrong itk, by contrast, leaves the old list
    // untouched.
    EXPECT_FALSE(tvalue_from_json(list, json(R"({"ni":3,"itk":1,"v":[{"v":1},{"v":"x"},{"v":3}]})")));
    EXPECT_EQ(*list.get<QList<int>>(), QList<int>{1});
}

} // namespace

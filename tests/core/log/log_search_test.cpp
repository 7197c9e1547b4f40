#include "core/log/log.h"
#include "core/log/log_search.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(LogSearch, FindsGroupsAndWhatTheyStandIn)
{
    const ObjectLog log(std::make_shared<TLogGroup>(u"root"_s));
    const ObjectLog outer(log, u"a"_s), inner(outer, u"b"_s), other(log, u"b"_s);
    const LogGroupPtr root = log.log_group();

    for (const QString &path : {u".a.b"_s, u"root.a.b"_s})
        EXPECT_EQ(find_group(root, path), inner.log_group());
    for (const QString &path : {u".a.c"_s, u".c.b"_s, u"a.b"_s, u"roota"_s})
        EXPECT_FALSE(find_group(root, path));
    EXPECT_EQ(find_group(root, u"."_s), root);
    EXPECT_EQ(find_group(root, inner.log_group()->uid), inner.log_group());

    EXPECT_EQ(find_root(*inner.log_group()), root);
    EXPECT_EQ(find_root(*root), root);
    EXPECT_TRUE(is_child_of(*inner.log_group(), *root));
    EXPECT_FALSE(is_child_of(*inner.log_group(), *other.log_group()));
}

TEST(LogSearch, AddsWhatAPathLacksAndSelectsAmongIt)
{
    const auto root = std::make_shared<TLogGroup>(u"root"_s);
    const ObjectLog b(find_or_add_group(root, u".a.b"_s)), c(find_or_add_group(root, u"root.a.c"_s));
    EXPECT_FALSE(find_or_add_group(root, u"elsewhere.d"_s));
    b.AddLog(LK_INFO, u"1"_s);
    const LogEventPtr stop = b.commit(TLogEvent(LK_INFO, u"2"_s));
    c.AddLog(LK_INFO, u"3"_s);

    const auto texts = [&](const LogSelection &selection) {
        QString all;
        for (const LogEventPtr &event : select_all(*root, selection))
            all += event->text();
        return all.toStdString();
    };
    EXPECT_EQ(texts({}), "abc123");
    EXPECT_EQ(texts({.discard = {LK_GROUP}, .stop_at = stop}), "13");
    EXPECT_EQ(texts({.depth = 1}), "abc");
}

TEST(LogSearch, AHashIsOfWhatAnEventSays)
{
    const TLogEvent event(LK_INFO, u"a"_s);
    TLogEvent later = event;
    later.when = later.when.addSecs(1);
    EXPECT_EQ(event_hash(later), event_hash(event));
    EXPECT_NE(event_hash(TLogEvent(LK_INFO, u"b"_s)), event_hash(event));
    later.context = std::make_shared<TLogContext>();
    EXPECT_NE(event_hash(later), event_hash(event));
}

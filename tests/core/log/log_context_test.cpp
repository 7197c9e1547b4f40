#include "core/log/json_log.h"
#include "core/log/log.h"

#include <QJsonObject>

#include <gtest/gtest.h>

#include <thread>

using namespace Qt::StringLiterals;

TEST(LogContext, IsFoundByNameObjectAndContent)
{
    const int object = 0;
    TLogContext job{.name = u"job"_s};
    EXPECT_TRUE(job.add_opaque(&object));
    EXPECT_FALSE(job.add_opaque(&object));
    job.add_thread(quint32(current_thread_id()));
    EXPECT_TRUE(job.allowed_thread());
    std::jthread([&] { EXPECT_FALSE(job.allowed_thread()); }).join();

    TLogContextDictionary contexts;
    const auto stored = std::make_shared<const TLogContext>(job);
    EXPECT_EQ(contexts.find(stored, false), nullptr);
    EXPECT_EQ(contexts.find(stored, true), stored);
    EXPECT_FALSE(contexts.add(stored));
    job.uid = TLogContext::next_uid();
    EXPECT_EQ(contexts.find(std::make_shared<const TLogContext>(job), true), stored);
    EXPECT_EQ(contexts.find_opaque(&object), stored);
    EXPECT_EQ(contexts.find(u"job"_s, true), stored);
    EXPECT_EQ(contexts.find(u"other"_s, false), nullptr);
    EXPECT_EQ(contexts.find(u"other"_s, true)->name, u"other"_s);

    QJsonObject json;
    save_to_json(contexts, json);
    TLogContextDictionary loaded;
    load_from_json(loaded, json);
    ASSERT_EQ(loaded.contexts().size(), 2);
    EXPECT_EQ(loaded.find(stored->uid)->state_hash(), stored->state_hash());
}

TEST(LogCategory, ListsItsEventsUnderTheHashOfItsName)
{
    const ObjectLog log(u"categories"_s);
    for (const QString &category : {u"a"_s, u""_s, u"b"_s, u"a"_s}) {
        TLogEvent event(LK_INFO, u"text"_s);
        event.category = category;
        log.AddLog(event);
    }
    const TLogCategoryDictionary categories = categories_of(select_all(*log.log_group()));
    EXPECT_EQ(categories.keys(), (QStringList{u"a"_s, u"b"_s}));
    EXPECT_EQ(categories[u"a"_s].events.size(), 2);

    QJsonObject json;
    save_to_json(categories, json);
    TLogCategoryDictionary loaded;
    load_from_json(loaded, json);
    EXPECT_EQ(loaded[u"a"_s].uid, 0xE40C292Cu * 0x01000193u) << "the known hash of 'a', and a zero byte";
}

#include "core/log/log.h"

#include <gtest/gtest.h>

#include <thread>

using namespace Qt::StringLiterals;

namespace {

// Notes what it is told, as "+text", "*text" and "-text".
struct Notes : LogObserver {
    QStringList notes;

    void added(const LogEventPtr &event) override
    {
        if (event->text() == "fail"_L1)
            throw std::runtime_error("as asked");
        notes += u'+' + event->text();
    }
    void changed(const LogEventPtr &event) override { notes += u'*' + event->text(); }
    void removed(const LogEventPtr &event) override { notes += u'-' + event->text(); }
};

// One after the other, each with a ";".
std::string texts_of(const TLogEvent &group)
{
    QString texts;
    for (const LogEventPtr &event : group.child_list())
        texts += event->text() + u';';
    return texts.toStdString();
}

} // namespace

TEST(Log, AnEventLikeTheLastOneOnlyCountsThere)
{
    const ObjectLog log(u"repeats"_s);
    for (int i = 0; i < 3; ++i)
        log.AddLog(LK_WARNING, u"%s is busy"_s, u"disk"_s);
    log.AddLog(LK_ERROR, u"%s is busy"_s, u"disk"_s);
    std::jthread([&] { log.AddLog(LK_ERROR, u"%s is busy"_s, u"disk"_s); }).join();

    const QList<LogEventPtr> events = log.log_group()->child_list();
    ASSERT_EQ(events.size(), 3) << "another kind and another thread are no repetition";
    EXPECT_EQ(events[0]->repeat_count, 2u);
    EXPECT_GT(events[0]->last_ticks, events[0]->when_ticks);
    EXPECT_EQ(events[1]->repeat_count, 0u);
}

TEST(Log, ObjectsWithOneIdShareTheirGroupHoweverManyThreadsMakeIt)
{
    const ObjectLog parent(u"parent"_s);
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&, i] {
                for (int id = 0; id < 100; ++id)
                    ObjectLog(parent, QString::number(id)).AddLog(LK_INFO, u"%d"_s, i);
            });
    }
    const QList<LogEventPtr> groups = parent.log_group()->child_list();
    ASSERT_EQ(groups.size(), 100);
    for (const LogEventPtr &group : groups)
        EXPECT_EQ(group->child_list().size(), 8);
}

TEST(Log, WithoutAGroupNothingIsLogged)
{
    const ObjectLog none;
    none.AddLog(LK_ERROR, u"lost"_s);
    ObjectLog(none, u"child"_s).AddLog(LK_ERROR, u"lost"_s);
    EXPECT_EQ(none.log_generate_report(false), QString());
}

TEST(Log, DebugEventsStayOutUntilAGroupTakesThem)
{
    const ObjectLog log(u"kinds"_s);
    log.AddLog(LK_DEBUG, u"a"_s);
    log.set_discard({LK_INFO});
    log.AddLog(LK_DEBUG, u"b"_s);
    log.AddLog(LK_INFO, u"c"_s);
    log.AddLog(LK_UNDEFINED, u"d"_s);
    EXPECT_EQ(texts_of(*log.log_group()), "b;");
}

TEST(Log, AnObserverThatFailsDoesNotDisturbWhoeverLogs)
{
    const ObjectLog log(std::make_shared<TLogGroup>(u"root"_s));
    Notes observer;
    log.log_group()->register_observer(&observer);
    for (const QString &text : {u"a"_s, u"fail"_s, u"b"_s})
        log.AddLog(LK_INFO, text);
    log.log_group()->unregister_observer(&observer);
    EXPECT_EQ(observer.notes, QStringList{u"+a"_s});
    EXPECT_EQ(texts_of(*log.log_group()), "a;fail;b;");
}

TEST(Log, AnObserverHearsOfEveryChangeUntilItLeaves)
{
    const ObjectLog log(std::make_shared<TLogGroup>(u"root"_s));
    Notes observer;
    log.log_group()->register_observer(&observer);
    const ObjectLog group(log, u"group"_s, u"title"_s);
    group.AddLog(LK_INFO, u"a"_s);
    group.AddLog(LK_INFO, u"a"_s);
    log.clear();
    log.log_group()->unregister_observer(&observer);
    log.AddLog(LK_INFO, u"b"_s);
    EXPECT_EQ(observer.notes.join(u' '), u"+title +a *a -title"_s);
    EXPECT_EQ(texts_of(*log.log_group()), "b;");
}

TEST(Log, AFormatThatDoesNotFitIsLoggedWithItsArguments)
{
    const ObjectLog log(u"formats"_s);
    log.AddLog(LK_INFO, u"100% of %s"_s);
    log.AddLog(LK_INFO, u"%d \"items\""_s, u"three"_s);
    EXPECT_EQ(texts_of(*log.log_group()),
              "100% of %s;"
              "Log entry \"%d \"\"items\"\"\" led to exception the arguments don't fit the format\n"
              "Param(s) dump (1)\n  Widestring = \"three\";");
}

TEST(Log, ResultsAndExceptionsTellWhatHappened)
{
    const ObjectLog log(u"results"_s);
    log.AddResultLog(u"Open"_s, true);
    log.AddResultLog(u"Close"_s, false, EBADF);
    log.AddLog(
        TLogEvent(LK_ERROR, u"closed"_s).add_exception(std::runtime_error("no <file>"), u"while closing"_s));
    EXPECT_EQ(texts_of(*log.log_group()),
              "Open : SUCCESS;"
              "Close : FAILED\nOS Error 0x00000009 - \"Bad file descriptor\";"
              "closed\nClass name: std::runtime_error\nMessage: no <file>\nwhile closing;");
    EXPECT_EQ(log.log_generate_report(true),
              u"results<br>Open : SUCCESS<br>Close : FAILED<br>OS Error 0x00000009 - &quot;Bad file "
              "descriptor&quot;<br>closed<br>Class name: std::runtime_error<br>"
              "Message: no &lt;file&gt;<br>while closing<br>"_s);
}

TEST(Log, AnEventThatIsCommittedAgainKeepsItsPlace)
{
    const ObjectLog log(u"changes"_s);
    const LogEventPtr first = log.commit(TLogEvent(LK_INFO, u"Open"_s));
    log.AddLog(LK_INFO, u"later"_s);
    log.AddLog(LK_INFO, u"later"_s);
    log.AddResultLog(TLogEvent(*first).AddLogText(u"token=abc"_s), false, 0, LK_INFO, LK_WARNING);
    EXPECT_EQ(texts_of(*log.log_group()), "Open\ntoken=********\n👎Result: FAILED;later;");
    EXPECT_EQ(log.log_group()->child_list().first()->kind, LK_WARNING);
    EXPECT_EQ(first->text(), u"Open"_s) << "other threads may be reading it";
    EXPECT_EQ(log.log_group()->kind_count(LK_INFO), 2);

    log.AddLog(*first);
    EXPECT_NE(log.log_group()->child_list().last()->uid, first->uid) << "logged again, it is another event";
}

TEST(Log, AHugeTextIsCutAfterItsSecretsAreHidden)
{
    const ObjectLog log(u"huge"_s);
    log.AddLog(LK_INFO, u"%s https://me:%s@host/ %s"_s, QString(8000, u'a'), QString(500, u'S'),
               QString(3'000'000, u'b'));
    const std::string text = texts_of(*log.log_group());
    EXPECT_LT(text.size(), 9000u);
    EXPECT_EQ(text.find('S'), std::string::npos);
    EXPECT_TRUE(text.ends_with(" more characters);"));

    log.commit(*log.log_group()->child_list().first());
    EXPECT_EQ(texts_of(*log.log_group()), text) << "it still tells how much is missing";
}

TEST(Log, TheFirstEventBringsTheHeaderAndStoppingTheFooter)
{
    const ObjectLog log(std::make_shared<TLogGroup>(u"framed"_s));
    const ObjectLog inner(log, u"inner"_s);
    inner.set_frame({u"begin in {group}"_s, u"end after {child_count}"_s});
    inner.stop();
    inner.AddLog(LK_DEBUG, u"left out"_s);
    EXPECT_EQ(texts_of(*inner.log_group()), "");
    inner.AddLog(LK_INFO, u"a"_s);
    inner.AddLog(LK_INFO, u"b"_s);
    log.stop();
    EXPECT_EQ(texts_of(*inner.log_group()), "begin in framed;a;b;end after 3;");
    EXPECT_EQ(inner.log_group()->path(), u"framed.inner"_s);
}

TEST(Log, WhatIsLoggedLateSortsByItsOwnTimeAndCanBeRemoved)
{
    const auto root = std::make_shared<TLogGroup>(u"root"_s);
    const ObjectLog group(ObjectLog(root), u"id"_s);
    group.AddLog(LK_INFO, u"now"_s);
    const THRTimeStamp earlier = THRTimeStamp::Now() - THRTimeStamp::InitMilliseconds(60'000);
    group.AddLogDefered(TLogEvent(LK_INFO, u"before"_s), earlier, 7, 2);
    root->sort(true);
    EXPECT_EQ(texts_of(*group.log_group()), "before;now;");
    const QList<LogEventPtr> events = group.log_group()->child_list();
    EXPECT_GE(events[0]->when.secsTo(events[1]->when), 50);
    EXPECT_EQ(events[0]->thread_id, 7u);

    root->event_remove(*group.log_group());
    EXPECT_NE(ObjectLog(ObjectLog(root), u"id"_s, u"new"_s).log_group(), group.log_group());
    EXPECT_EQ(texts_of(*root), "new;");
}

/*
 * Checks that the rows of the log model keep up with a tree of log groups while it grows, is
 * cleared, sorted or opened, and while several threads write to it. The fixture shows one root
 * group and reads the rows back as a single string. Rows for new events arrive later, so these are
 * waited for, whereas opening and closing a group takes effect at once.
 */
#include "core/log/log.h"
#include "gui/log/log_model.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"

#include <QAbstractItemModelTester>

#include <gtest/gtest.h>

#include <thread>

using namespace Qt::StringLiterals;

namespace {

class LogRows : public testing::Test {
protected:
    LogRows() { model_.set_display_root(root_); }

    QString texts() const
    {
        QStringList texts;
        for (int row = 0; row < model_.rowCount(); ++row)
            texts += model_.index(row).data().toString();
        return texts.join(u' ');
    }
    bool comes_to(const QString &wanted) const
    {
        return wait_for([&] { return texts() == wanted; });
    }

    const std::shared_ptr<TLogGroup> root_ = std::make_shared<TLogGroup>(u"root"_s);
    const ObjectLog log_{root_};
    LogModel model_;
};

TEST_F(LogRows, FollowEveryChangeAndKeepTheirPlaces)
{
    // The tester follows the model's signals and ends the run as soon as they don't fit its rows.
    const QAbstractItemModelTester tester(&model_, QAbstractItemModelTester::FailureReportingMode::Fatal);
    const ObjectLog one(log_, u"one"_s);
    const ObjectLog two(log_, u"two"_s);
    one.AddLog(LK_INFO, u"a"_s);
    ASSERT_TRUE(comes_to(u"one two"_s));
    const QPersistentModelIndex selected = model_.index(1);
    // The lower group is opened first, while it is still row 1; the rows of the upper one would
    // push it down.
    model_.set_open(1, true);
    model_.set_open(0, true);
    EXPECT_EQ(texts(), u"one a two"_s);

    one.clear();
    one.AddLog(LK_INFO, u"b"_s);
    one.AddLog(LK_INFO, u"c"_s);
    two.AddLog(LK_INFO, u"d"_s);
    ASSERT_TRUE(comes_to(u"one b c two d"_s));
    // The rows are one, b, c, two, d: the persistent index has moved from 1 to 3 with its group.
    EXPECT_EQ(selected.row(), 3);
    // The same text again makes no new row but counts as one repetition of row 4.
    two.AddLog(LK_INFO, u"d"_s);
    EXPECT_TRUE(wait_for([&] { return model_.row(4).event->repeat_count == 1; }));

    two.AddLogDefered(TLogEvent(LK_INFO, u"early"_s), {});
    ASSERT_TRUE(comes_to(u"one b c two d early"_s));
    root_->sort(true);
    model_.set_open(0, false);
    // The deferred event stood last until the sort put it before d; closing the first group hides
    // b and c.
    EXPECT_EQ(texts(), u"one two early d"_s);
}

TEST_F(LogRows, AGroupShowsAThousandButTheTopAll)
{
    const ObjectLog group(log_, u"group"_s);
    for (int i = 0; i < 1500; ++i) {
        group.AddLog(LK_INFO, u"%d"_s, i);
        // The numbers keep the texts apart, since a text that repeats the one before would not get
        // a row.
        log_.AddLog(LK_INFO, u"%d"_s, i);
    }
    // One row for the group and 1500 for the events beside it, which are at the top and not cut
    // off.
    ASSERT_TRUE(wait_for([&] { return model_.rowCount() == 1501; }));
    model_.set_open(0, true);
    // The open group adds 1000 rows to the 1501, though its count still says 1500. A limit of 0
    // means no limit: 1501 + 1500 = 3001.
    EXPECT_EQ(model_.rowCount(), 2501);
    EXPECT_EQ(model_.row(0).child_count, 1500);
    model_.set_events_display_limit(0);
    EXPECT_EQ(model_.rowCount(), 3001);
}

TEST_F(LogRows, NothingIsLostOrDoubledWhileEightThreadsLog)
{
    // Declared before the threads, which use it until their destructors have joined them, also
    // when an assertion leaves the test early.
    std::atomic<int> running = 8;
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([&] {
            for (int event = 0; event < 10'000; ++event)
                log_.AddLog(LK_INFO, u"%d"_s, event);
            --running;
        });
    // The root is taken away and shown again in the middle of the writing. Events from before that
    // moment and those that arrive during it must each get one row.
    model_.set_display_root(nullptr);
    model_.set_display_root(root_);
    ASSERT_TRUE(
        wait_for([&] { return running == 0 && model_.rowCount() == 80'000; }, std::chrono::minutes(2)));
    const QList<LogEventPtr> events = root_->child_list();
    // Comparing the pointers row by row shows that the order is right too, which the count of
    // 80,000 alone would not.
    for (int row = 0; row < model_.rowCount(); ++row)
        ASSERT_EQ(model_.row(row).event, events[row]);
}

} // namespace

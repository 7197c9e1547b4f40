#include "core/tasks/wait.h"

#include <QCoreApplication>
#include <QTimer>

#include <gtest/gtest.h>

#include <thread>

using namespace std::chrono_literals;
using enum TWaitResult;

namespace {

class GenericWait : public testing::Test {
protected:
    int argument_count_ = 0;
    QCoreApplication application_{argument_count_, nullptr};
    const TGenericWait wait_;
};

TEST_F(GenericWait, EndsWithTheWorkWhileEventsGoOn)
{
    std::jthread worker;
    QTimer::singleShot(0, [&] { worker = std::jthread([this] { wait_.complete_with_result(false, 7); }); });
    EXPECT_EQ(wait_.GuiReactiveWait(), wrSignaled);
    EXPECT_FALSE(wait_.success());
    EXPECT_EQ(wait_.get_result(), 7);
    EXPECT_EQ(wait_.GuiReactiveWait(0ms), wrSignaled);
}

TEST_F(GenericWait, EndsWithItsTimeWithoutAnyOtherEvent)
{
    wait_.set_result(1);
    EXPECT_EQ(wait_.Wait(0ms), wrTimeout);
    EXPECT_EQ(wait_.GuiReactiveWait(10ms), wrTimeout);
    EXPECT_FALSE(wait_.completed());
    wait_.complete(true); // nobody waits any more
    QCoreApplication::processEvents();
}

TEST_F(GenericWait, EndsWithTheProgram)
{
    std::optional<TWaitResult> result;
    QTimer::singleShot(0, [&] {
        QTimer::singleShot(0, [] { QCoreApplication::exit(); });
        result = wait_.GuiReactiveWait();
    });
    application_.exec();
    EXPECT_EQ(result, wrAbandoned);
}

TEST_F(GenericWait, CallsBackOnceOnTheThreadThatWasAskedFor)
{
    std::vector<bool> on_main_thread;
    const auto note = [&, main = std::this_thread::get_id()](const TGenericWait &) {
        on_main_thread.push_back(std::this_thread::get_id() == main);
    };
    wait_.InstallCompletionCallback(note, true);
    wait_.InstallCompletionCallback(note, false);
    std::jthread worker([this] { wait_.complete(true); });
    EXPECT_EQ(wait_.Wait(), wrSignaled);
    worker.join();
    wait_.complete(true);
    wait_.InstallCompletionCallback(note, true); // late
    QCoreApplication::processEvents();
    EXPECT_EQ(on_main_thread, (std::vector{false, true, true}));
}

} // namespace

/*
 * Checks that one copy of a program runs for each uid and that later copies pass it their
 * arguments and end. Most tests start real processes and judge them by what they print and by
 * their exit code: 7 after handing over to another copy, 1 when only the shared lock stopped them.
 * The last test runs TAppInstanceControl in this process and compares its JSON answers to a
 * TPipeClient. Every test takes a new name, which keeps its copies apart from those of the others.
 */
#include "core/os/ipc/runtime_path.h"
#include "core/os/ipc/single_instance.h"
#include "tests/core/os/ipc_fixture.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <vector>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

std::unique_ptr<Partner> start_copy(const QString &uid, const QStringList &arguments = {})
{
    return std::make_unique<Partner>(u"TEST_COPY_OF"_s, uid, arguments);
}

TEST(SingleInstance, OfManyStartsAtOnceOneRunsAndAnswersTheOthers)
{
    const QString uid = new_name();
    std::vector<std::unique_ptr<Partner>> copies;
    for (int number = 0; number < 8; ++number)
        copies.push_back(start_copy(uid, {u"copy"_s, QString::number(number)}));

    const auto runs = [](const auto &copy) { return copy->state() != QProcess::NotRunning; };
    // Any of the eight may win the race, so the test first waits until seven have ended and then
    // looks for the one still running.
    ASSERT_TRUE(wait_for([&] { return std::ranges::count_if(copies, runs) == 1; }));
    const auto first = std::ranges::find_if(copies, runs);
    for (auto copy = copies.begin(); copy != copies.end(); ++copy) {
        if (copy == first)
            continue;
        EXPECT_EQ((*copy)->exitCode(), 7);
        // A copy's place in the vector is also the number it was started with. The line end makes
        // sure that the whole number is compared.
        EXPECT_TRUE((*first)->has_said("told copy " + QByteArray::number(copy - copies.begin()) + '\n'));
    }
}

TEST(SingleInstance, AKilledCopyKeepsNobodyOut)
{
    const QString uid = new_name();
    const auto killed = start_copy(uid);
    ASSERT_TRUE(killed->has_said("runs"));
    // A killed process can't tidy up, so whatever it leaves behind must not stop the next copy.
    killed->kill();
    ASSERT_TRUE(killed->has_ended());

    const auto next = start_copy(uid);
    EXPECT_TRUE(next->has_said("runs"));
    const auto later = start_copy(uid);
    EXPECT_TRUE(later->has_ended());
    EXPECT_EQ(later->exitCode(), 7);
}

TEST(SingleInstance, CopiesThatCanNotMeetStillShareTheLock)
{
    const QTemporaryDir folder;
    const QByteArray meeting_place = qgetenv("XDG_RUNTIME_DIR");
    // The copies inherit the environment at their start, so it has to be set before each of them.
    // The folder "new" does not exist yet and has to be created for the lock.
    qputenv("TEST_LOCK", QFile::encodeName(folder.filePath(u"new/lock"_s)));
    const QString uid = new_name();
    const auto first = start_copy(uid);
    EXPECT_TRUE(first->has_said("runs"));
    // With another runtime directory the second copy can't reach the first one to hand over its
    // arguments. The lock file, which is the same for both, still keeps it from running.
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(folder.path()));
    const auto second = start_copy(uid);
    // The variables belong to the whole test process, so they are put back before later tests
    // depend on them.
    qputenv("XDG_RUNTIME_DIR", meeting_place);
    qunsetenv("TEST_LOCK");
    EXPECT_TRUE(second->has_ended());
    EXPECT_EQ(second->exitCode(), 1);
}

TEST(SingleInstance, ARestartedProgramRunsWhenTheOldCopyHasEnded)
{
    const QString uid = new_name();
    const auto old = start_copy(uid);
    ASSERT_TRUE(old->has_said("runs"));
    const auto later = start_copy(uid, {u"restart"_s});
    EXPECT_TRUE(later->has_ended());
    EXPECT_EQ(later->exitCode(), 7);
    EXPECT_TRUE(old->has_ended());

    // We did not start the new copy, but it answers.
    TPipeClient client(uid);
    QByteArray answer;
    const auto take = [&](const auto &reply) { answer = reply.value_or(QByteArray()); };
    // The new copy may not be listening yet, so sending is repeated until it is accepted. The
    // answer comes later through take, which is why a second wait follows.
    EXPECT_TRUE(wait_for(
        [&] { return client.send_message(R"({"new_instance":true,"params":["","quit"]})", 10s, take); }));
    EXPECT_TRUE(wait_for([&] { return answer.contains(R"("exit_code":7)"); }));
}

TEST(SingleInstance, LaterCopiesAreCountedUpToTheLimit)
{
    const QString uid = new_name();
    TAppInstanceControl control(uid, runtime_path(uid));
    ASSERT_EQ(control.start(), std::nullopt);
    TPipeClient client(uid);
    const QByteArray request = R"({"new_instance":true})";
    // The first request is admitted as instance 1. The next one finds the limit reached: it gets
    // exit code 1, and the count stays at 1.
    EXPECT_EQ(client.send_message(request, 10s), R"({"exit_code":0,"instance_count":1,"instance_id":1})");
    EXPECT_EQ(client.send_message(request, 10s), R"({"exit_code":1,"instance_count":1,"instance_id":1})");
    EXPECT_EQ(client.send_message("no JSON", 10s), "no JSON");
    // JSON without a known request gets no answer. The wait is short because it has to pass in
    // full.
    EXPECT_EQ(client.send_message("{}", 300ms), std::nullopt);
    // Another client is admitted with a count of 1 again, but the number 1 is not given out a
    // second time.
    EXPECT_EQ(TPipeClient(uid).send_message(request, 10s),
              R"({"exit_code":0,"instance_count":1,"instance_id":2})");

    // After this one successor is let in, and the request after it is refused again.
    control.make_way();
    EXPECT_TRUE(client.send_message(request, 10s).value_or("").contains(R"("allow":true)"));
    EXPECT_TRUE(client.send_message(request, 10s).value_or("").contains(R"("exit_code":1)")) << "one follows";
}

} // namespace

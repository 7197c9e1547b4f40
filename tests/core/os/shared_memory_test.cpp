/*
 * Checks named blocks of data that one owner opens and others read or change by name. A block is a
 * file in the runtime directory, accompanied by a lock named after it, and some tests look at that
 * file directly. The owner has to open the block and write to it once before others can read or
 * change it. Threads play the competing readers and writers, and a Partner process plays the owner
 * that gets killed.
 */
#include "core/os/ipc/runtime_path.h"
#include "core/os/ipc/shared_memory.h"
#include "tests/core/os/ipc_fixture.h"

#include <QFile>
#include <QtEndian>

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <cerrno>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

TEST(SharedMemory, ABlockBelongsToItsUserAndEndsWithItsOwner)
{
    const QString name = u"{E0EADC28-7B41-46CF-A6EE-C2124FCE8682}"_s;
    // The file name follows from the block's name alone. It is spelled out here because programs
    // that derive it differently would not find each other's blocks.
    const QByteArray path = QFile::encodeName(runtime_path(u"b36c9b86c7967420"_s));
    struct stat status = {};
    {
        TSharedMemory block(name, 1024 * 1024);
        ASSERT_EQ(block.open(), 0);
        ASSERT_EQ(block.write_data("state"), 0);
        ASSERT_EQ(::stat(path, &status), 0);
        EXPECT_EQ(status.st_mode & 0777, 0600u);
        // A second owner is turned away while the first one lives, and the attempt must leave the
        // state readable.
        EXPECT_EQ(TSharedMemory(name, 10).open(), EAGAIN);
        EXPECT_TRUE(TSharedMemory::read_data(name));
    }
    EXPECT_NE(::stat(path, &status), 0);
    EXPECT_FALSE(TSharedMemory::read_data(name));
}

TEST(SharedMemory, TheHeaderTellsWhoWroteHowMuch)
{
    const QString name = new_name();
    TSharedMemory block(name, 4096);
    ASSERT_EQ(block.open(), 0);
    ASSERT_EQ(block.write_data("{}"), 0);
    // The 4096 bytes asked for and the 64 of the header need two pages, 8192 bytes. That leaves
    // room for 8128 bytes of data, and this is one more.
    EXPECT_EQ(block.write_data(QByteArray(8192 - 64 + 1, 'x')), EFBIG);

    QFile file(runtime_path(object_name(u"sharedmem_"_s + name)));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray content = file.readAll();
    // The file is only as long as the header and the data in use, and the refused write has left
    // no trace in it.
    ASSERT_EQ(content.size(), 64 + 2);
    const auto number = [&](int offset) { return qFromLittleEndian<qint32>(content.constData() + offset); };
    EXPECT_EQ(content.first(4), "ZSM2");
    EXPECT_EQ(number(4), QCoreApplication::applicationPid());
    EXPECT_EQ(number(48), 8192);
    EXPECT_EQ(number(56), 2);
    EXPECT_EQ(content.sliced(64), "{}");
}

TEST(SharedMemory, AReaderNeverSeesHalfAState)
{
    const QString name = new_name();
    TSharedMemory block(name, 1024 * 1024);
    ASSERT_EQ(block.open(), 0);
    ASSERT_EQ(block.write_data("a"), 0);
    std::atomic<bool> done = false;
    std::thread writer([&] {
        // Each state repeats a single letter, so a mixture of two would show a second one. The
        // lengths go up and down between 1 and 50000: state 1 has 7920 letters, state 7 only 5434.
        for (int state = 0; !done; ++state)
            block.write_data(QByteArray(1 + state * 7919 % 50'000, char('a' + state % 26)));
    });
    for (int i = 0; i < 300; ++i) {
        const auto content = TSharedMemory::read_data(name);
        ASSERT_TRUE(content);
        EXPECT_EQ(content->data.count(content->data.front()), content->data.size());
    }
    // The writer loops until it sees this, so it must be set before the join.
    done = true;
    writer.join();
}

TEST(SharedMemory, ChangesOfSeveralWritersAreNeverLost)
{
    const QUuid tag = QUuid::createUuid();
    TSharedMemory block({}, 200, tag);
    const auto add = [&](int count) {
        return TSharedMemory::change_data(block.name(), [=](QByteArray &data) { data.append(count, 'x'); });
    };
    ASSERT_EQ(block.open(), 0);
    // An opened block without a first write does not exist for others yet. Writing empty data is
    // enough to change that.
    EXPECT_EQ(add(1), ENOENT);
    ASSERT_EQ(block.write_data({}), 0);
    // Both threads add 100 single bytes. If two changes started from the same old data, one byte
    // would be lost and the sum would stay below 200.
    const auto add_hundred = [&] {
        for (int i = 0; i < 100; ++i)
            EXPECT_EQ(add(1), 0);
    };
    std::thread other(add_hundred);
    add_hundred();
    other.join();
    // 200 and 4096 bytes together do not fit, and the refused change must leave the 200 as they
    // are.
    EXPECT_EQ(add(4096), EFBIG);
    const auto content = TSharedMemory::read_data(block.name());
    ASSERT_TRUE(content);
    EXPECT_EQ(content->data.size(), 200);
    EXPECT_EQ(content->tag, tag);
}

TEST(SharedMemory, AKilledOwnerLeavesNothingBehind)
{
    const QString name = new_name();
    Partner owner(u"TEST_PUBLISH"_s, name);
    ASSERT_TRUE(owner.has_said("published"));
    const auto content = TSharedMemory::read_data(name);
    ASSERT_TRUE(content);
    EXPECT_EQ(content->creator_pid, owner.processId());
    EXPECT_EQ(content->data, "state");

    owner.kill();
    ASSERT_TRUE(owner.has_ended());
    EXPECT_FALSE(TSharedMemory::read_data(name));
    ProcessLock successor; // half-way through its open()
    // A successor that holds the lock but has written nothing must not make the dead owner's state
    // look alive again.
    ASSERT_EQ(successor.take(object_name(u"mutex_"_s + name)), 0);
    EXPECT_FALSE(TSharedMemory::read_data(name));
    successor.release();
    EXPECT_EQ(TSharedMemory(name, 100).open(), 0);
}

} // namespace

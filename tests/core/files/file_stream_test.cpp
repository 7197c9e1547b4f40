/*
 * Drives file streams, buffered and unbuffered, against real files in a folder made for each test.
 * A seeded random run compares them with a byte array; the other tests look behind the stream, at
 * the kernel's offset, at the file while bytes are still pending, and at the error kept after a
 * failure. Several tests use an inner scope, because what they check depends on a stream or a
 * FullDisk being destroyed first.
 */
#include "core/files/file_stream.h"
#include "tests/core/files/fixture.h"

#include <QElapsedTimer>
#include <QRandomGenerator>

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

using namespace Qt::StringLiterals;
using enum EFileShareMode;

namespace {

using FileStream = Files;

// Any reads, writes, seeks and cuts, held against the same done in memory.
void compare_with_memory(QFile &file, quint32 seed)
{
    // A seed repeats its run exactly, so the seed and step in a failure message are enough to
    // replay it. ASSERT_* leaves just this helper; the caller goes on with the next stream.
    QRandomGenerator random(seed);
    QByteArray memory;
    qint64 position = 0;
    for (int step = 0; step < 400; ++step) {
        const int size = random.bounded(10) == 0 ? random.bounded(40000) : random.bounded(300);
        switch (random.bounded(8)) {
        case 0:
        case 1:
        case 2: {
            const QByteArray bytes(size, char(random.bounded(256)));
            ASSERT_EQ(file.write(bytes), size);
            // The position never lies beyond the end, so no gap can open: with 100 bytes and
            // position 80, writing 50 grows the array to 130 and then replaces bytes 80 to 129.
            memory.resize(std::max(memory.size(), position + size));
            memory.replace(position, size, bytes);
            position += size;
            break;
        }
        case 3:
        case 4:
        case 5:
            // mid() stops at the end, so a read of 50 at position 90 of 100 must give 10 bytes and
            // leave the position at 100.
            ASSERT_EQ(file.read(size), memory.mid(position, size)) << "seed " << seed << " step " << step;
            position = std::min(position + size, memory.size());
            break;
        case 6:
            // The added one lets a seek reach the very end and keeps the bound above zero while
            // the file is empty.
            position = random.bounded(int(memory.size()) + 1);
            ASSERT_TRUE(file.seek(position));
            break;
        case 7:
            // The new size lies between 0 and 99 bytes above the old one, so this both cuts and
            // grows.
            memory.resize(random.bounded(int(memory.size()) + 100), '\0');
            ASSERT_TRUE(file.resize(memory.size()));
            position = std::min(position, memory.size());
            break;
        }
        ASSERT_EQ(file.size(), memory.size()) << "seed " << seed << " step " << step;
        ASSERT_EQ(file.pos(), position) << "seed " << seed << " step " << step;
    }
    ASSERT_TRUE(file.seek(0));
    ASSERT_EQ(file.readAll(), memory);
}

} // namespace

TEST_F(FileStream, HoldsWhatWasWrittenInAnyOrder)
{
    for (quint32 seed = 0; seed < 40; ++seed) {
        const QString name = path(QString::number(seed));
        compare_with_memory(*TFile::NewRWStream(name, share_deny, true), seed);
        compare_with_memory(*TFile::NewRWStream(name + u'u', share_deny, false), seed);
        // Many of the random sizes exceed this window of 200 bytes. The suffixes give each stream
        // a new name, since fom_create_new refuses a file that exists.
        TZEMCachedFileStream small(
            name + u's', {.access = EFileAccess::rw_access, .mode = EFileOpenMode::fom_create_new}, 200);
        compare_with_memory(small, seed);
    }
}

TEST_F(FileStream, ABufferedOneStopsAtItsEnd)
{
    put(path(u"a"_s), "0123456789");
    const auto file = TFile::ROStream(path(u"a"_s), share_allow_all, true);
    // Seeking past these ten bytes succeeds but stops at 10, so the read finds nothing.
    EXPECT_TRUE(file->seek(100));
    EXPECT_EQ(file->pos(), 10);
    EXPECT_EQ(file->read(1), "");
}

TEST_F(FileStream, TheWindowHasTheSizeThatIsAskedFor)
{
    put(path(u"a"_s), QByteArray(1000, 'a'));
    {
        TZEMCachedFileStream file(path(u"a"_s), {.access = EFileAccess::rw_access}, 100);
        // Moving by zero returns the kernel's own offset, which shows how much the stream has
        // really fetched.
        const auto read_so_far = [&] { return ::lseek(file.handle(), 0, SEEK_CUR); };
        file.read(10);
        EXPECT_EQ(read_so_far(), 100);
        // The window still holds 90 bytes; the other 150 are read without filling a new window, so
        // the offset is 250 and not 300.
        file.read(240); // the rest goes past it
        EXPECT_EQ(read_so_far(), 250);

        file.write("new");
        ASSERT_TRUE(file.seek(250));
        EXPECT_EQ(file.peek(3), "new");
        EXPECT_FALSE(content(path(u"a"_s)).contains("new"));
        // Changing the capacity must first write back what is pending. Zero selects the default of
        // 32 MiB.
        EXPECT_TRUE(file.set_capacity(0));
        EXPECT_EQ(file.capacity(), 32 << 20);
        EXPECT_EQ(content(path(u"a"_s)).indexOf("new"), 250);
        // The position is still 250, as peek() does not move it. Nothing writes this back before
        // the stream is destroyed at the end of the scope.
        file.write("last");
    }
    EXPECT_EQ(content(path(u"a"_s)).indexOf("last"), 250);
}

TEST_F(FileStream, AFullDiskIsReportedAndNothingIsLostOrMisplaced)
{
    const auto file = std::make_unique<TZEMCachedFileStream>(
        path(u"a"_s),
        TFile::OpenOptions{.access = EFileAccess::rw_access, .mode = EFileOpenMode::fom_create_new});
    // The different last byte reveals a tail that is lost or shifted.
    QByteArray bytes(3000, 'a');
    bytes.back() = 'z';
    {
        const FullDisk disk(1000);
        EXPECT_EQ(file->write(bytes), bytes.size()); // into the buffer
        EXPECT_FALSE(file->write_back());
        // 1Bh is 27, the value of EFBIG on Linux, which a write beyond the file size limit
        // returns.
        EXPECT_EQ(
            file->errorString(),
            u"File \"%1\" encountered an error 0x0000001Bh - \"%2\"\r\nApp. info: write buffer failure"_s.arg(
                path(u"a"_s), qt_error_string(EFBIG)));
        // Ten bytes would fit under the limit; it is the buffer, which still cannot be written,
        // that must stop this.
        EXPECT_FALSE(file->resize(10));
        EXPECT_EQ(file->write(QByteArray(file->capacity(), 'b')), -1);
    }
    // The limit is gone, so a second try must put all 3000 bytes in place, with no 'b' from the
    // refused write.
    EXPECT_TRUE(file->write_back());
    EXPECT_EQ(content(path(u"a"_s)), bytes);
}

TEST_F(FileStream, AFailedOpeningLeavesItClosedWithTheReason)
{
    const TZemFileStream missing(path(u"missing"_s));
    EXPECT_FALSE(missing.isOpen());
    EXPECT_EQ(missing.GetLastError(), ENOENT);
    EXPECT_TRUE(missing.errorString().contains(qt_error_string(ENOENT)));
    // The factory answers a failure with nullptr, where the constructor above leaves a closed
    // object. 5000 characters exceed the path limit of Linux.
    EXPECT_EQ(TFile::ROStream(u"~nobody here/x", share_allow_all), nullptr);
    EXPECT_EQ(TFile::ROStream(QString(5000, u'x'), share_allow_all), nullptr);
}

TEST_F(FileStream, ATemporaryFileGoesWithItsStream)
{
    {
        auto file = TZemFileStream::CreateTemporary(path(u"a"_s), true);
        file.write("content");
        EXPECT_EQ(TZemFileStream(file.fileName()).readAll(), "content");
    }
    EXPECT_EQ(names_in(path()), QStringList());
}

TEST_F(FileStream, PreallocationMakesItLongerButNeverShorter)
{
    auto file = TZemFileStream::CreateToWrite(path(u"folder/a"_s));
    EXPECT_TRUE(file.Preallocate(5000));
    EXPECT_EQ(file.size(), 5000);
    EXPECT_TRUE(file.Preallocate(10));
    EXPECT_EQ(file.size(), 5000);
}

TEST_F(FileStream, ACloneNeitherEmptiesNorDeletes)
{
    // Opening again with these options would empty the file, and closing the clone would delete
    // it. The clone dies at the end of its statement, so the content check after it covers both.
    TZemFileStream file(path(u"a"_s), {.access = EFileAccess::rw_access,
                                       .mode = EFileOpenMode::fom_create_always,
                                       .flags = {EFileFlags::flag_delete_on_close}});
    file.write("content");
    EXPECT_EQ(file.Clone().readAll(), "content");
    EXPECT_EQ(content(path(u"a"_s)), "content");

    file.close();
    EXPECT_FALSE(file.ChMod(0600));
    EXPECT_EQ(file.GetLastError(), EBADF);
}

TEST_F(FileStream, AFileThatIsNotReadyIsAskedUntilTheTimeIsOver)
{
    ASSERT_EQ(::mkfifo(QFile::encodeName(path(u"pipe"_s)), 0600), 0);
    // On Linux a pipe opened for reading and writing does not wait for a partner and counts as its
    // own writer. An empty one therefore gives EAGAIN once it is non-blocking, and not the end of
    // the file.
    TZemFileStream pipe(path(u"pipe"_s), {.access = EFileAccess::rw_access, .timeout_ms = 0});
    pipe.set_io_timeout(50);
    ::fcntl(pipe.handle(), F_SETFL, O_NONBLOCK);
    QElapsedTimer timer;
    timer.start();
    char byte;
    EXPECT_EQ(pipe.read(&byte, 1), -1);
    EXPECT_GE(timer.elapsed(), 50);
    EXPECT_EQ(pipe.GetLastError(), EAGAIN);
}

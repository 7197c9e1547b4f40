/*
 * Checks how opening a file deals with locks, open modes, permissions and devices. Locks are tried
 * against a forked process and against a second opening in the same process, which conflict alike
 * because flock() belongs to the opening and not to the process. The modes run through a table
 * that pairs each with its result for a missing and an existing file.
 */
#include "core/files/file_content.h"
#include "core/files/file_stream.h"
#include "tests/core/files/fixture.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <cerrno>
#include <thread>

using namespace Qt::StringLiterals;
using enum EFileAccess;
using enum EFileShareMode;
using enum EFileOpenMode;

namespace {

// Another process that has locked a file.
class LockHolder {
public:
    // Returns once the child holds the lock: the child writes a byte into the pipe after flock()
    // succeeds, and the parent waits to read it. Without this the test could open the file before
    // it is locked.
    explicit LockHolder(const QString &path)
    {
        const QByteArray name = QFile::encodeName(path);
        int ready[2];
        EXPECT_EQ(::pipe(ready), 0);
        process_ = ::fork();
        if (process_ == 0) {
            const int file = ::open(name, O_RDWR);
            if (::flock(file, LOCK_EX) == 0 && ::write(ready[1], "", 1) == 1)
                ::pause();
            ::_exit(1);
        }
        char byte;
        EXPECT_EQ(::read(ready[0], &byte, 1), 1);
        ::close(ready[0]);
        ::close(ready[1]);
    }
    // Killing the child closes its descriptor, which drops the lock. Waiting for it makes sure
    // that this has happened before the test opens the file again.
    ~LockHolder()
    {
        ::kill(process_, SIGKILL);
        ::waitpid(process_, nullptr, 0);
    }

private:
    pid_t process_;
};

using Open = Files;

} // namespace

TEST_F(Open, AFileThatAnotherProcessHasLockedKeepsItsContent)
{
    const QString file = path(u"held"_s);
    put(file, "theirs");
    {
        const LockHolder holder(file);
        // Two of these modes empty an existing file, so the lock has to be taken before anything
        // is cut. fom_create_new is left out because it refuses an existing file anyway.
        for (EFileOpenMode mode :
             {fom_create_always, fom_open_always, fom_open_existing, fom_truncate_existing}) {
            EXPECT_FALSE(
                TFile::Open(file, {.access = rw_access, .share = share_deny, .mode = mode, .timeout_ms = 0}));
            EXPECT_EQ(errno, EWOULDBLOCK);
        }
        EXPECT_FALSE(TZemFileStream::CreateToWrite(file, false, true).isOpen());
        EXPECT_FALSE(TFile::WriteBytes(file, "ours"));
        EXPECT_EQ(content(file), "theirs");
        // A refused write must not leave a temporary file beside the target either.
        EXPECT_EQ(names_in(path()), QStringList{u"held"_s});
    }
    EXPECT_TRUE(TFile::WriteBytes(file, "ours"));
    EXPECT_EQ(content(file), "ours");
}

TEST_F(Open, WaitsForALock)
{
    put(path(u"a"_s), "old");
    Descriptor first = TFile::Open(path(u"a"_s), {.access = rw_access, .share = share_deny});
    // Declared after the descriptor, so the thread is joined before the descriptor is destroyed.
    std::jthread release([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        ::close(first.release());
    });
    // The timeout is an upper limit: the opening should succeed after about 50 ms, when the thread
    // closes the first descriptor.
    EXPECT_TRUE(
        TFile::Open(path(u"a"_s), {.access = rw_access, .share = share_allow_read, .timeout_ms = 5000}));
}

TEST_F(Open, ModesCreateAndEmptyAsTheySay)
{
    struct Case {
        EFileOpenMode mode;
        bool opens_missing;
        bool opens_existing;
        // What the existing file holds afterwards. For fom_create_new that is "old", because the
        // opening fails and must not touch it.
        QByteArray leaves;
    };
    const Case cases[] = {
        {fom_create_always, true, true, ""},      {fom_create_new, true, false, "old"},
        {fom_open_always, true, true, "old"},     {fom_open_existing, false, true, "old"},
        {fom_truncate_existing, false, true, ""},
    };
    put(path(u"there"_s), {});
    for (const Case &c : cases) {
        // Neither folder of the missing path exists, so the flag has to create both. The mode's
        // number in the name gives each round a fresh path.
        const TFile::OpenOptions options{
            .access = write_access, .mode = c.mode, .flags = {EFileFlags::flag_force_directories}};
        const QString missing = path(u"new%1/folder/file"_s.arg(int(c.mode)));
        EXPECT_EQ(bool(TFile::Open(missing, options)), c.opens_missing) << int(c.mode);
        // Written anew in each round, since an earlier mode may have emptied it.
        put(path(u"there"_s), "old");
        EXPECT_EQ(bool(TFile::Open(path(u"there"_s), options)), c.opens_existing) << int(c.mode);
        EXPECT_EQ(content(path(u"there"_s)), c.leaves) << int(c.mode);
    }
}

TEST_F(Open, NewFilesAreAsPrivateAsAsked)
{
    const Descriptor file =
        TFile::Open(path(u"key"_s), {.access = write_access, .mode = fom_create_new, .permissions = 0600});
    struct stat status;
    ASSERT_EQ(::fstat(file.get(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_TRUE(::fcntl(file.get(), F_GETFD) & FD_CLOEXEC); // or child processes would keep its lock
}

TEST_F(Open, ADeviceIsOpenedForWritingAsItIs)
{
    // This mode empties ordinary files, but ftruncate() fails on a device, so that must not make
    // the opening fail.
    EXPECT_TRUE(TFile::Open(u"/dev/null", {.access = write_access, .mode = fom_create_always}));
}

/*
 * Tests deleting, copying and renaming files, within one disk and between two. The calls ending in
 * _err return 0 or an errno value, which lets the tests tell one cause of failure from another.
 * After a failed copy or move they check that the target still has its old content and that
 * nothing partial lies beside it. Between two disks the system can't rename, so a move there has
 * to copy the file and then remove the source.
 */
#include "core/files/file_content.h"
#include "core/files/file_operations.h"
#include "core/files/open.h"
#include "tests/core/files/fixture.h"

#include <QDateTime>
#include <QFileInfo>

#include <sys/stat.h>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

using FileOperations = Files;

// Moves a file between two disks, where this machine has two.
class OtherDisk : public Files {
protected:
    void SetUp() override
    {
        // A different device number means another file system. If no temporary folder can be made
        // in one place the loop tries the next, and the tests are skipped when none is left.
        for (const QString &folder : {u"/dev/shm"_s, u"/var/tmp"_s, u"/tmp"_s, QDir::homePath()}) {
            if (device(folder) != device(path()) && QFileInfo(folder).isWritable())
                disk_ = std::make_unique<QTemporaryDir>(folder + u"/fetchora-XXXXXX"_s);
            if (disk_ && disk_->isValid())
                return;
        }
        GTEST_SKIP() << "there is only one disk to write on";
    }

    QString other(const QString &name = {}) const { return disk_->filePath(name); }

private:
    static dev_t device(const QString &path)
    {
        // For a path that does not exist the struct stays zeroed and the device is 0, which would
        // pass for another disk; the caller's isWritable check rules such a folder out.
        struct stat status = {};
        ::stat(QFile::encodeName(path), &status);
        return status.st_dev;
    }

    std::unique_ptr<QTemporaryDir> disk_;
};

// Far enough in the past that a copy stamped with the present time would be noticed.
const QDateTime long_ago(QDate(2001, 2, 3), QTime(4, 5, 6));

// ASSERT_TRUE returns from the function it stands in, so this helper has to return void, and a
// failure here does not end the test that called it.
void set_time(const QString &path)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(long_ago, QFile::FileModificationTime));
}

} // namespace

TEST_F(FileOperations, DeletingAMissingFileIsSuccessOnlyWithATimeout)
{
    put(path(u"a"_s), "a");
    EXPECT_TRUE(TFile::Delete(path(u"a"_s), 200));
    EXPECT_FALSE(QFile::exists(path(u"a"_s)));
    // With a timeout a file that is already gone counts as deleted, without one it is ENOENT. The
    // empty path gives 0 even without a timeout.
    EXPECT_EQ(TFile::Delete_err(path(u"a"_s), 200), 0);
    EXPECT_EQ(TFile::Delete_err(path(u"a"_s), 0), ENOENT);
    EXPECT_EQ(TFile::Delete_err({}, 0), 0);
    EXPECT_NE(TFile::Delete_err(path(), 200), 0); // a folder
}

TEST_F(FileOperations, ACopyHasContentTimeAndPermissions)
{
    const QByteArray bytes = QByteArray("0123456789").repeated(100'000);
    put(path(u"a"_s), bytes);
    set_time(path(u"a"_s));
    ::chmod(QFile::encodeName(path(u"a"_s)), 0750);
    put(path(u"b"_s), "old");

    QList<qint64> steps;
    const auto follow = [&](qint64 copied, qint64 size) {
        EXPECT_EQ(size, bytes.size());
        steps += copied;
        return true;
    };
    EXPECT_EQ(TFile::Copy_err(path(u"a"_s), path(u"b"_s), {.progress = follow}), 0);
    // Progress is reported once before any byte is copied and again at the full size.
    EXPECT_EQ(steps.first(), 0);
    EXPECT_EQ(steps.last(), bytes.size());
    EXPECT_EQ(content(path(u"b"_s)), bytes);
    EXPECT_EQ(QFileInfo(path(u"b"_s)).lastModified(), long_ago);
    EXPECT_EQ(QFileInfo(path(u"b"_s)).permissions(), QFileInfo(path(u"a"_s)).permissions());
}

TEST_F(FileOperations, ACopyThatFailsLeavesTheTarget)
{
    put(path(u"a"_s), QByteArray(5000, 'a'));
    put(path(u"b"_s), "old");
    // Agrees to the report of 0 bytes and refuses the next one, so the copy is cancelled when data
    // has already been written.
    const auto cancel = [](qint64 copied, qint64) { return copied == 0; };
    EXPECT_EQ(TFile::Copy_err(path(u"a"_s), path(u"b"_s), {.progress = cancel}), ECANCELED);
    EXPECT_EQ(TFile::Copy_err(path(u"a"_s), path(u"b"_s), {.fail_if_exist = true}), EEXIST);
    EXPECT_EQ(TFile::Copy_err(path(u"missing"_s), path(u"b"_s)), ENOENT);
    EXPECT_EQ(TFile::Copy_err(path(), path(u"b"_s)), EISDIR);
    {
        const FullDisk disk(1000);
        // EFBIG is the error for a file that outgrows a size limit; a disk that is really full
        // gives ENOSPC.
        EXPECT_EQ(TFile::Copy_err(path(u"a"_s), path(u"b"_s)), EFBIG);
    }
    {
        // The descriptor must stay open during the copy, since its share_deny is what the copy
        // runs into.
        const Descriptor writer = TFile::Open(
            path(u"a"_s), {.access = EFileAccess::write_access, .share = EFileShareMode::share_deny});
        EXPECT_EQ(TFile::Copy_err(path(u"a"_s), path(u"b"_s)), EWOULDBLOCK);
    }
    EXPECT_EQ(content(path(u"b"_s)), "old");
    EXPECT_EQ(names_in(path()), (QStringList{u"a"_s, u"b"_s}));
}

TEST_F(FileOperations, ACopyTakesThePlaceOfARunningOrReadOnlyFile)
{
    put(path(u"new"_s), "new");
    // Linux refuses to open a running program for writing, so the copy has to put a new file in
    // its place. Without arguments cat waits for input and keeps running until its write channel
    // is closed.
    ASSERT_TRUE(QFile::copy(u"/bin/cat"_s, path(u"running"_s)));
    QProcess program;
    program.start(path(u"running"_s), QStringList());
    ASSERT_TRUE(program.waitForStarted());
    EXPECT_EQ(TFile::Copy_err(path(u"new"_s), path(u"running"_s)), 0);
    EXPECT_EQ(content(path(u"running"_s)), "new");
    program.closeWriteChannel();
    program.waitForFinished();

    put(path(u"read-only"_s), "old");
    // Replacing a file takes write permission for the folder and not for the file, so the copy
    // succeeds where TFile::WriteBytes refuses.
    ASSERT_TRUE(QFile::setPermissions(path(u"read-only"_s), QFile::Permissions(0x4444)));
    ASSERT_TRUE(QFile::setPermissions(path(), QFile::Permissions(0x7777)));
    const AsNobody nobody;
    EXPECT_EQ(TFile::Copy_err(path(u"new"_s), path(u"read-only"_s)), 0);
    EXPECT_EQ(content(path(u"read-only"_s)), "new");
}

TEST_F(FileOperations, AFileCopiedOntoItselfStays)
{
    put(path(u"a"_s), "content");
    // The target is the source under another name; emptying it before the copy would destroy the
    // content.
    ASSERT_TRUE(QFile::link(u"a"_s, path(u"link"_s)));
    EXPECT_TRUE(TFile::Copy(path(u"a"_s), path(u"link"_s)));
    EXPECT_EQ(content(path(u"a"_s)), "content");
}

TEST_F(FileOperations, RenamingReplacesTheTarget)
{
    put(path(u"a"_s), "new");
    put(path(u"b"_s), "old");
    EXPECT_EQ(TFile::Rename_err(path(u"a"_s), path(u"b"_s)), 0);
    EXPECT_EQ(content(path(u"b"_s)), "new");
    // The source is gone by now, and the failed second call must leave b alone.
    EXPECT_EQ(TFile::Rename_err(path(u"a"_s), path(u"b"_s)), ENOENT);
    EXPECT_EQ(names_in(path()), QStringList{u"b"_s});
}

TEST_F(OtherDisk, AFileArrivesWhole)
{
    const QByteArray bytes = QByteArray("0123456789").repeated(100'000);
    put(path(u"a"_s), bytes);
    set_time(path(u"a"_s));
    put(other(u"b"_s), "old");
    EXPECT_EQ(TFile::Rename_err(path(u"a"_s), other(u"b"_s)), 0);
    EXPECT_EQ(content(other(u"b"_s)), bytes);
    // The time has to be carried over from the source, as a file newly written on the other disk
    // would have the present one.
    EXPECT_EQ(QFileInfo(other(u"b"_s)).lastModified(), long_ago);
    EXPECT_EQ(names_in(path()), QStringList());
    EXPECT_EQ(names_in(other()), QStringList{u"b"_s});
}

TEST_F(OtherDisk, AFileMovedOntoALinkToItselfStays)
{
    put(path(u"a"_s), "content");
    // The link needs the full path, because a relative one would be looked up on the other disk.
    // Writing through it and then removing a would lose the only content.
    ASSERT_TRUE(QFile::link(path(u"a"_s), other(u"link"_s)));
    EXPECT_EQ(TFile::Rename_err(path(u"a"_s), other(u"link"_s)), 0);
    EXPECT_EQ(content(other(u"link"_s)), "content");
}

TEST_F(OtherDisk, OrNotAtAll)
{
    const QByteArray bytes(1'000'000, 'a');
    put(path(u"a"_s), bytes);
    put(other(u"b"_s), "old");
    // Every report also checks that the old target is still in place, and the one that reaches
    // 500,000 of the 1,000,000 bytes cancels the move.
    const auto cancel_half_way = [&](qint64 copied, qint64 size) {
        EXPECT_EQ(content(other(u"b"_s)), "old");
        return copied < size / 2;
    };
    EXPECT_EQ(TFile::Rename_err(path(u"a"_s), other(u"b"_s), cancel_half_way), ECANCELED);
    {
        const FullDisk disk(500'000);
        EXPECT_EQ(TFile::Rename_err(path(u"a"_s), other(u"b"_s)), EFBIG);
    }
    EXPECT_EQ(content(path(u"a"_s)), bytes);
    EXPECT_EQ(content(other(u"b"_s)), "old");
    EXPECT_EQ(names_in(other()), QStringList{u"b"_s});
}

TEST_F(FileOperations, APathThatIsRefusedDoesNotCountAsDeleted)
{
    // With a timeout a missing file counts as deleted, so a path that can't be resolved must not
    // be mistaken for one.
    EXPECT_FALSE(TFile::Delete(u"~no such user.part", 200));
}

TEST_F(FileOperations, NothingWaitsForAPipe)
{
    // Opening a pipe normally blocks until its other end is opened too, which nobody does here, so
    // a call that waited would hang the test.
    ASSERT_EQ(::mkfifo(QFile::encodeName(path(u"pipe"_s)), 0600), 0);
    EXPECT_FALSE(TFile::WriteBytes(path(u"pipe"_s), "bytes"));
    EXPECT_EQ(TFile::Copy_err(path(u"pipe"_s), path(u"copy"_s)), EINVAL);
}

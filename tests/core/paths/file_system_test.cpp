/*
 * Checks the functions that work on single paths: kinds and permissions, times, new folders,
 * links, open files, collected information and volumes. The tests run on a real folder, because
 * much depends on what the system itself answers. Failure is mostly told by the return value, with
 * errno or an error code for the reason, while require() throws. Where permission bits are to
 * decide, AsNobody is used, since root is not held back by them.
 */
#include "core/paths/file_information.h"
#include "core/paths/file_system.h"
#include "core/paths/links.h"
#include "core/paths/path_exception.h"
#include "core/paths/volume.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <thread>

using namespace Qt::StringLiterals;
using namespace TPath;
using enum ENodeInfo;
using enum TFileAttribute;

using FileSystem = Files;

TEST_F(FileSystem, TellsFilesFromFolders)
{
    put(path(u"file"_s), "12345");
    ASSERT_EQ(::mkfifo(path(u"pipe"_s).toUtf8(), 0600), 0);
    ASSERT_TRUE(QFile::link(u"file"_s, path(u"link"_s)));
    ASSERT_TRUE(QFile::link(u"nowhere"_s, path(u"dangling"_s)));

    using enum ESimplePathAttribute;
    EXPECT_EQ(PathAttributes(path(u"file"_s)), spaFile);
    EXPECT_EQ(PathAttributes(path()), spaDirectory);
    EXPECT_EQ(PathAttributes(path(u"pipe"_s)), spaOther);
    // Links are followed unless the second argument is false, so a dangling one leads nowhere by
    // default. Looked at by itself it is something, but neither file nor folder.
    EXPECT_EQ(PathAttributes(path(u"dangling"_s)), spaNotAPath);
    EXPECT_EQ(PathAttributes(path(u"dangling"_s), false), spaOther);
    EXPECT_EQ(PathAttributes(u"~nobody_here"), spaNotAPath);
    EXPECT_FALSE(FileExists(path()));
    EXPECT_TRUE(PathExists(path()));
    EXPECT_FALSE(PathExists(path(u"pipe"_s)));
    EXPECT_FALSE(DirExists(u""));

    // A dangling link has an empty set of attributes, which is not the same as the missing value
    // for a path that isn't there.
    EXPECT_EQ(GetAttributes(path(u"dangling"_s)), TFileAttributes());
    EXPECT_TRUE(GetAttributes(path(u"link"_s)).value().contains(faNormal));
    EXPECT_TRUE(GetAttributes(path(u"link"_s), false).value().contains(faSymLink));
    EXPECT_EQ(GetAttributes(path(u"missing"_s)), std::nullopt);

    EXPECT_EQ(GetFileSize(path(u"link"_s)), 5u);
    EXPECT_EQ(GetFileSize(path(u"missing"_s)), std::nullopt);
    put(path(u"~a"_s), "films");
    const FileSizes sizes = GetFileSizes(path(), {u"file"_s, u"missing"_s, u"link"_s, u"~a"_s});
    EXPECT_EQ(sizes.count, 3);
    // Three files of 5 bytes each: "file", the same file again through the link, and "~a", whose
    // tilde is just part of the name. The missing one is left out of the count.
    EXPECT_EQ(sizes.total, 15u);
}

TEST_F(FileSystem, ChangesPermissions)
{
    const QString file = path(u"file"_s);
    put(file, "");
    EXPECT_TRUE(SetAttributes(file, {faOwnerRead, faOwnerWrite}));
    EXPECT_EQ(TFileAttributeHelper::posix_mod_str(GetAttributes(file).value()), u"600");
    EXPECT_TRUE(FileIsReadable(file));
    EXPECT_FALSE(SetAttributes(path(u"missing"_s), {}));
    EXPECT_FALSE(FileIsReadable(path(u"missing"_s)));

    // Others need to get through the folder, or it would refuse them before the file's own 600 is
    // looked at.
    ASSERT_TRUE(SetAttributes(path(), TFileAttributeHelper::platform_set(0755)));
    const AsNobody nobody;
    // With 600 only the owner may read, so the right answer depends on who the test runs as.
    EXPECT_EQ(FileIsReadable(file), ::geteuid() == QFileInfo(file).ownerId());
}

TEST_F(FileSystem, ChangesTimes)
{
    const QString file = path(u"file"_s);
    put(file, "");
    // One time lies before 1970 and the other after 2038, so neither negative nor large seconds
    // may be cut off. Both have milliseconds.
    const QDateTime access(QDate(1969, 7, 20), QTime(20, 17, 40, 250), Qt::UTC);
    const QDateTime write(QDate(2040, 1, 2), QTime(3, 4, 5, 678), Qt::UTC);
    EXPECT_TRUE(SetDateTimeInfo(file, access, write));
    // An invalid time means that this one stays as it is: the access time is still there below.
    // With two invalid times there is nothing to do, which counts as failure.
    EXPECT_TRUE(SetDateTimeInfo(file, {}, write));
    EXPECT_FALSE(SetDateTimeInfo(file, {}, {}));

    const TPathInformation infos = GetInfos(file, {ninf_lastwritetime});
    EXPECT_EQ(infos.LastAccessTime, access);
    EXPECT_EQ(infos.LastWriteTime, write);
    EXPECT_LE(GetDate(file).secsTo(QDateTime::currentDateTime()), 60);
    EXPECT_FALSE(GetDate(path(u"missing"_s)).isValid());
}

TEST_F(FileSystem, CreatesFoldersWhereverTheyAreMissing)
{
    EXPECT_TRUE(ForceDirectories(path(u"a/b/c/"_s)));
    EXPECT_TRUE(ForceFilePath(path(u"d/e/file"_s)));
    EXPECT_TRUE(QFileInfo(path(u"d/e"_s)).isDir());
    // A bare file name has no folder to create, so this succeeds, whereas a relative folder is
    // refused.
    EXPECT_TRUE(ForceFilePath(u"file"));
    EXPECT_FALSE(ForceDirectories(u"new_folder"));
    EXPECT_FALSE(ForceDirectories(u"/new_folder_at_the_top"));
    // The refusal is a rule of the function and holds for root too, who could create the folder.
    EXPECT_EQ(errno, EPERM);
    put(path(u"file"_s), "");
    EXPECT_FALSE(ForceFilePath(path(u"file/a/b"_s)));
    // A file stands where a folder is needed.
    EXPECT_EQ(errno, EEXIST);

    QDir().mkpath(path(u"closed"_s));
    ASSERT_TRUE(SetAttributes(path(), TFileAttributeHelper::platform_set(0755)));
    ASSERT_TRUE(SetAttributes(path(u"closed"_s), TFileAttributeHelper::platform_set(0555)));
    const AsNobody nobody;
    EXPECT_FALSE(ForceDirectories(path(u"closed/a"_s)));
    EXPECT_EQ(errno, EACCES);
}

TEST_F(FileSystem, ManyMayCreateTheSameFolder)
{
    std::atomic<int> refused = 0;
    std::vector<std::jthread> threads(8);
    for (std::jthread &thread : threads) {
        thread = std::jthread([&] {
            // All threads create the same folders, so one often finds that another was faster
            // between its check and its own attempt. That must count as success.
            for (int folder = 0; folder < 100; ++folder)
                refused += !ForceDirectories(path(u"%1/a/b/c"_s.arg(folder)));
        });
    }
    // Destroying a jthread joins it, so every thread has finished before the number is read.
    threads.clear();
    EXPECT_EQ(refused, 0);
}

TEST_F(FileSystem, FollowsALinkByItsText)
{
    ASSERT_TRUE(QDir().mkdir(path(u"b"_s)));
    ASSERT_EQ(::symlink("../~c/.", path(u"b/l"_s).toUtf8()), 0);
    EXPECT_EQ(GetSymlinkTarget(path(u"b/l"_s)), u"../~c/.");
    // The target is worked out from the text, starting at the link's folder: b/../~c/. becomes ~c.
    // It need not exist, and the tilde does not mean a home directory.
    EXPECT_EQ(GetTarget(path(u"b/l"_s)), path(u"~c"_s));
    EXPECT_EQ(GetTarget(path(u"b"_s)), path(u"b"_s));
    EXPECT_EQ(GetSymlinkTarget(path(u"b"_s)), u"");
}

TEST_F(FileSystem, KnowsTheNameOfAnOpenFile)
{
    QFile file(path(u"a"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    EXPECT_EQ(GetFilenameByHandle(file.handle()), path(u"a"_s));
    ASSERT_TRUE(QFile::remove(path(u"a"_s)));
    EXPECT_EQ(GetFilenameByHandle(file.handle()), u"");
    EXPECT_EQ(GetFilenameByHandle(-1), u"");

    // Linux marks the name of a deleted open file with this very ending, so a file that is really
    // called so must not be taken for a deleted one.
    QFile oddly_named(path(u"scene (deleted)"_s));
    ASSERT_TRUE(oddly_named.open(QIODevice::WriteOnly));
    EXPECT_EQ(GetFilenameByHandle(oddly_named.handle()), oddly_named.fileName());
}

TEST_F(FileSystem, InformationGrowsAndStays)
{
    put(path(u".a"_s), "123");
    ASSERT_TRUE(QFile::link(u".a"_s, path(u"l"_s)));
    TPathInformation infos = GetInfos(path(u"l"_s), {ninf_size});
    // The size is that of the file behind the link, but the name remains the link's own.
    EXPECT_EQ(infos.Size, 3u);
    EXPECT_EQ(infos.Name, u"l");
    EXPECT_EQ(infos.error_code, 0);

    ASSERT_TRUE(QFile::remove(path(u".a"_s)));
    // The size is already known and is not read again, so it doesn't matter that the file has
    // gone. The target needs only the link.
    EXPECT_TRUE(infos.complete({ninf_target, ninf_path, ninf_size}));
    EXPECT_EQ(infos.Target, path(u".a"_s));
    EXPECT_FALSE(infos.complete({ninf_shortname}));

    // Asked afresh, the same link fails, as its size can no longer be found.
    EXPECT_EQ(GetInfos(path(u"l"_s), {ninf_size}).error_code, ENOENT);
    try {
        // Collecting nothing raises no error. It is require() that throws, naming the information
        // it could not get and the path.
        GetInfos(u"/missing", {}).require({ninf_size});
        FAIL();
    } catch (const EPathException &error) {
        EXPECT_EQ(error.message(), u"Can't get size for \"/missing\" (No such file or directory)");
        EXPECT_EQ(error.error_code(), ENOENT);
    }
}

TEST_F(FileSystem, AsksTheVolumeOfTheNearestFolder)
{
    const auto stats = GetVolumeStats(path(u"not/yet/there"_s));
    ASSERT_TRUE(stats);
    // The folder doesn't exist, so the nearest one above it answers. Only the size is compared,
    // because the free space may change between two calls.
    EXPECT_EQ(stats->size, GetVolumeStats(path()).value().size);
    EXPECT_LE(stats->free, stats->size);
    EXPECT_EQ(GetVolumeSerialNumber(path(u"not/yet/there"_s)), GetVolumeSerialNumber(path()));
    EXPECT_EQ(GetVolumeStats(u"~nobody_here/x"), std::nullopt);
    EXPECT_EQ(GetFsAttributes(TPathCharset::pcsDOS), TFileSystemAttributes{TFileSystemAttribute::Local});
    EXPECT_FALSE(GetFsAttributes(path()).empty());
}

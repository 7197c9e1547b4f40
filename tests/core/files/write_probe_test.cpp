/*
 * Checks the probes that find out whether a file or a download could be written to a place, and
 * the query for access rights. A probe really writes, and for a download also renames, so the
 * tests look at both its result and what it leaves in the folder. Failures are provoked with a
 * huge size, a file size limit, a lock, a folder in the way and missing permissions.
 */
#include "core/files/access_check.h"
#include "core/files/open.h"
#include "core/files/write_probe.h"
#include "tests/core/files/fixture.h"

#include <sys/inotify.h>
#include <sys/stat.h>

#include <limits>

using namespace Qt::StringLiterals;
using enum ETouchResult;
using enum EAccessCheckResult;

namespace {

class WriteProbe : public Files {
protected:
    // The name is relative to the test's folder, and "." means that folder itself.
    void set_permissions(const QString &name, mode_t permissions) const
    {
        ASSERT_EQ(::chmod(QFile::encodeName(path(name)), permissions), 0);
    }
};

constexpr qint64 more_than_any_disk = std::numeric_limits<qint64>::max();

} // namespace

TEST_F(WriteProbe, AWritableFolderIsLeftAsItWas)
{
    EXPECT_EQ(TPath::Touch(path()), TOUCH_OK);
    EXPECT_EQ(TPath::Touch(path(), u"clip.mp4", 10'000), TOUCH_OK);
    EXPECT_EQ(TPath::Touch_dl(path(u"clip.mp4"_s), 10'000), TOUCH_OK);
    EXPECT_EQ(names_in(path()), QStringList());
}

TEST_F(WriteProbe, ExistingFilesKeepTheirContent)
{
    // The names a download would use are both taken, so the probe has to succeed without
    // overwriting either.
    put(path(u"clip.mp4"_s), "old clip");
    put(path(u"clip.mp4.part"_s), "half a clip");
    EXPECT_EQ(TPath::Touch_dl(path(u"clip.mp4"_s), 100), TOUCH_OK);
    EXPECT_EQ(TPath::Touch(path(u"clip.mp4"_s)), TOUCH_OK);
    EXPECT_EQ(content(path(u"clip.mp4"_s)), "old clip");
    EXPECT_EQ(content(path(u"clip.mp4.part"_s)), "half a clip");
}

TEST_F(WriteProbe, ThePartBesideADownloadCountsToo)
{
    // A folder stands where the partial file would go. It blocks the download probe, while the
    // plain probe looks at the final name and succeeds.
    QDir(path()).mkpath(u"clip.mp4.part"_s);
    EXPECT_EQ(TPath::Touch_file(path(u"clip.mp4"_s)), TOUCH_OK);
    EXPECT_EQ(TPath::Touch_dl(path(u"clip.mp4"_s)), TOUCH_DIR_OBSTRUCTION);
}

TEST_F(WriteProbe, FailuresAreNamed)
{
    EXPECT_EQ(TPath::Touch(path(), u"clip.mp4", more_than_any_disk), TOUCH_INSUFFICIENT_SPACE);
    {
        // The disk has room for 1000 bytes, so the space check passes and the failure comes from
        // writing beyond byte 100.
        const FullDisk disk(100);
        EXPECT_EQ(TPath::Touch(path(), u"clip.mp4", 1000), TOUCH_WRITE_ERROR);
    }
    EXPECT_EQ(names_in(path()), QStringList());

    put(path(u"clip.mp4"_s), "clip");
    const Descriptor holder = TFile::Open(
        path(u"clip.mp4"_s), {.access = EFileAccess::rw_access, .share = EFileShareMode::share_deny});
    EXPECT_EQ(TPath::Touch(path(), u"clip.mp4"), TOUCH_FILE_BUSY);

    QDir(path()).mkpath(u"closed"_s);
    // A temporary folder is open to its owner alone, so another user could not even reach "closed"
    // inside it.
    set_permissions(u"."_s, 0755);
    set_permissions(u"closed"_s, 0555);
    // Comes after the permissions are set, since the other user could not change them.
    const AsNobody nobody;
    EXPECT_EQ(TPath::Touch(path(u"closed"_s)), TOUCH_ACCESS_DENIED);
}

TEST_F(WriteProbe, AccessFollowsThePermissions)
{
    put(path(u"file"_s), {});
    set_permissions(u"file"_s, 0644);
    set_permissions(u"."_s, 0755);
    const EAccessCheckResults readable{access_check_file, access_check_read};
    const EAccessCheckResults writable = readable | EAccessCheckResults{access_check_write};
    EXPECT_EQ(TPath::CheckAccess(path(u"file"_s)), writable);
    EXPECT_EQ(TPath::CheckAccess(path(u"missing"_s)), EAccessCheckResults());
    EXPECT_EQ(TPath::CheckAccess(QString(5000, u'x')), EAccessCheckResults{access_check_path_too_long});

    const AsNobody nobody;
    EXPECT_EQ(TPath::CheckAccess(u"/"),
              (EAccessCheckResults{access_check_directory, access_check_read, access_check_execute}));
    // getuid() still gives the real user, which seteuid() does not change. Run as root, the file
    // belongs to root and 0644 lets the other user read; otherwise the user remains its owner and
    // may write.
    EXPECT_EQ(TPath::CheckAccess(path(u"file"_s)), ::getuid() == 0 ? readable : writable);
}

TEST_F(WriteProbe, ADownloadsRenameIsTried)
{
    // The probe removes its files, so the rename shows up in the folder's events alone. Without
    // IN_NONBLOCK a missing rename would make the read below hang.
    const Descriptor events(::inotify_init1(IN_NONBLOCK));
    ASSERT_GE(::inotify_add_watch(events.get(), QFile::encodeName(path()), IN_MOVED_TO), 0);
    EXPECT_EQ(TPath::Touch_dl(path(u"clip.mp4"_s)), TOUCH_OK);
    char event[256];
    ASSERT_GT(::read(events.get(), event, sizeof event), 0);
    // The name follows directly after the fixed part of the event and ends with a zero byte.
    EXPECT_STREQ(event + sizeof(inotify_event), "clip.mp4");
}

TEST_F(WriteProbe, ANotifyChoosesWhereToTryAgain)
{
    QDir(path()).mkpath(u"bad/clip.mp4"_s);
    QStringList asked;
    // Notes the path that failed, puts another in its place and returns true to have that one
    // tried.
    const auto elsewhere = [&](QString &probed, ETouchResult result) {
        EXPECT_EQ(result, TOUCH_DIR_OBSTRUCTION);
        asked += std::exchange(probed, path(u"good/other.mp4"_s));
        return true;
    };
    const QString bad = path(u"bad/clip.mp4"_s);

    QString file = bad;
    EXPECT_EQ(TPath::Touch_file(file, 10, elsewhere), TOUCH_OK);
    // The plain probe takes the folder from the answer and keeps its own file name; the download
    // probe below takes the whole answer.
    EXPECT_EQ(file, path(u"good/clip.mp4"_s));
    file = bad;
    EXPECT_EQ(TPath::Touch_dl(file, 10, elsewhere), TOUCH_OK);
    EXPECT_EQ(file, path(u"good/other.mp4"_s));
    EXPECT_EQ(asked, QStringList(2, bad));

    // Clears the path before it declines; the caller's folder must stay unchanged all the same.
    const auto give_up = [](QString &probed, ETouchResult) {
        probed.clear();
        return false;
    };
    QString folder = path(u"bad"_s);
    EXPECT_EQ(TPath::Touch(folder, u"clip.mp4", 10, give_up), TOUCH_DIR_OBSTRUCTION);
    EXPECT_EQ(TPath::Touch(folder, u"clip.mp4", 10, {}), TOUCH_DIR_OBSTRUCTION);
    EXPECT_EQ(folder, path(u"bad"_s));
}

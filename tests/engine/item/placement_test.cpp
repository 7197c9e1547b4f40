/*
 * Moves a small file to its final place with place_file and looks at what is left in both folders.
 * Each test runs twice, with the working folder on the disk of the target and in memory, because
 * only between two disks is there a copy that can be cut off. Such a cut is played by renaming the
 * target folder during the copy; clear_cut_copies must later remove the rest, and nothing else.
 */
#include "core/files/file_content.h"
#include "engine/item/placement.h"
#include "tests/print.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// From the same disk, and from one in memory.
class Placing : public testing::TestWithParam<const char *> {
protected:
    void SetUp() override
    {
        ASSERT_TRUE(TFile::WriteBytes(placement.source, "new"));
        ASSERT_TRUE(QDir().mkpath(folder.filePath(u"videos"_s)));
    }
    // A file that can't be read gives "none", which the tests use to see that it has gone.
    static QByteArray read(const QString &path)
    {
        return TFile::ReadRawByteStringFile(path).value_or("none");
    }
    // Hidden files are listed too, or an unfinished copy under a dotted name would go unnoticed.
    QStringList arrived() const
    {
        return QDir(folder.filePath(u"videos"_s))
            .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }

    // The disk is pulled out during the copy.
    bool is_cut_off() const
    {
        // The callback returns false once the folder is renamed, which ends the copy with an
        // error. Where the file is simply renamed the callback isn't called, the result is 0, and
        // the tests that need a cut are skipped.
        return place_file(placement, [this](qint64, qint64) { return !QFile::rename(disk, unplugged); }) != 0;
    }

    const QTemporaryDir folder;
    const QString disk = folder.filePath(u"videos"_s);
    const QString unplugged = folder.filePath(u"unplugged"_s);
    const QTemporaryDir work{(*GetParam() ? QString::fromLatin1(GetParam()) : QDir::tempPath()) +
                             "/work-XXXXXX"_L1};
    // Stands last because it is built from both folders, and members are initialised in the order
    // of their declaration.
    Placement placement{work.filePath(u"new"_s), folder.filePath(u"videos/clip.mkv"_s), u"id"_s};
};

TEST_P(Placing, ReplacesOnlyWhereItMay)
{
    ASSERT_TRUE(TFile::WriteBytes(placement.target, "old"));
    const auto nothing_is_copied = [](qint64, qint64) {
        ADD_FAILURE() << "which may take hours";
        return true;
    };
    EXPECT_EQ(place_file(placement, nothing_is_copied), EEXIST);
    EXPECT_EQ(read(placement.target), "old");
    EXPECT_EQ(arrived(), QStringList{u"clip.mkv"_s});

    // Remembers which file may be replaced, not just that one may. It no longer fits after "other"
    // is written, so the question has to be answered anew.
    placement.replaced = standing_file(placement.target);
    ASSERT_TRUE(TFile::WriteBytes(placement.target, "other"));
    EXPECT_EQ(place_file(placement), EEXIST) << "nobody was asked about this one";
    placement.replaced = standing_file(placement.target);
    EXPECT_EQ(place_file(placement), 0);
    EXPECT_EQ(read(placement.target), "new");
    EXPECT_EQ(read(placement.source), "none");
    EXPECT_EQ(arrived(), QStringList{u"clip.mkv"_s});
}

TEST_P(Placing, MakesTheFolderOrLeavesEverythingAsItWas)
{
    // The source is a file and can't be the folder of the target.
    EXPECT_EQ(place_file({placement.source, placement.source + "/clip.mkv"_L1, u"id"_s}), ENOTDIR);
    EXPECT_EQ(place_file({work.filePath(u"missing"_s), placement.target, u"id"_s}), ENOENT);
    EXPECT_EQ(arrived(), QStringList());

    placement.target = folder.filePath(u"new folder/clip.mkv"_s);
    EXPECT_EQ(place_file(placement), 0);
    EXPECT_EQ(read(placement.target), "new");
}

TEST_P(Placing, LeavesNothingOnADiskThatComesBack)
{
    if (!is_cut_off())
        GTEST_SKIP() << "nothing was copied";
    EXPECT_EQ(read(placement.source), "new");
    clear_cut_copies(work.path()); // which may not forget it
    ASSERT_TRUE(QFile::rename(unplugged, disk));
    EXPECT_EQ(arrived().size(), 1);

    // Looks like a note about a cut copy and holds the path of the whole folder, so taking it for
    // one would endanger the folder. The remove below also proves that the file was left alone.
    const QString own_note = work.filePath(u"copy-of my list"_s);
    ASSERT_TRUE(TFile::WriteBytes(own_note, disk.toUtf8()));
    clear_cut_copies(work.path());
    EXPECT_TRUE(QFile::exists(disk)) << "the user's own folder";
    EXPECT_TRUE(QFile::remove(own_note));
    EXPECT_EQ(arrived(), QStringList());
    EXPECT_EQ(QDir(work.path()).entryList(QDir::Files), QStringList{u"new"_s});
}

TEST_P(Placing, FollowsNoLinkWhenItClearsUp)
{
    // The link bears the id of the placement and leads to the working folder, where the source
    // would be lost if it were followed.
    ASSERT_TRUE(QFile::link(work.path(), disk + "/.fetchora-id"_L1));
    clear_placement(placement);
    EXPECT_EQ(read(placement.source), "new");
}

// The next try may be under way when the rest of the last one is looked for.
TEST_P(Placing, TriesAgainWhereACopyWasCutOff)
{
    if (!is_cut_off())
        GTEST_SKIP() << "nothing was copied";
    ASSERT_TRUE(QFile::rename(unplugged, disk));
    // Clears up in the middle of the second copy, which must not lose its own unfinished file to
    // that.
    const auto clear = [&](qint64, qint64) {
        clear_cut_copies(work.path());
        return true;
    };
    EXPECT_EQ(place_file(placement, clear), 0);
    EXPECT_EQ(read(placement.target), "new");
    EXPECT_EQ(QDir(work.path()).entryList(QDir::Files), QStringList());
}

// A file can't be renamed from one file system to another, so from /dev/shm it has to be copied.
INSTANTIATE_TEST_SUITE_P(Disks, Placing, testing::Values("", "/dev/shm"));

} // namespace

/*
 * Tries out, on real files in the fixture's folder, how a file gets to its place. place_beside
 * leaves what has the name and takes another one, while place_over replaces it. Both report an
 * errno value, with 0 for success, and neither may lose the source when it fails.
 */
#include "gui/downloads/placement.h"
#include "tests/gui/download_fixture.h"

namespace {

using PlacementTest = DownloadWindows;

TEST_F(PlacementTest, BesideTakesTheNextNameThatIsFree)
{
    const QString taken = write(u"clip.mkv"_s, "old");
    write(u"clip(1).mkv"_s, "older");
    // With clip.mkv and clip(1).mkv both taken, the count goes on to clip(2).mkv.
    const Placement placed = place_beside(write(u"work/new"_s, "new"), taken);
    EXPECT_EQ(placed.error, 0);
    EXPECT_EQ(placed.path, folder_.filePath(u"clip(2).mkv"_s));
    EXPECT_EQ(read(placed.path), "new");
    EXPECT_EQ(read(taken), "old");

    // The folder isn't there yet, so place_beside has to create it on the way.
    const QString free = folder_.filePath(u"new folder/clip.mkv"_s);
    EXPECT_EQ(place_beside(placed.path, free).path, free);
    EXPECT_EQ(read(free), "new");
}

TEST_F(PlacementTest, OverReplacesOrNeedsNothingToReplace)
{
    const QString target = write(u"clip.mkv"_s, "old");
    EXPECT_EQ(place_over(write(u"new"_s, "new"), target).error, 0);
    EXPECT_EQ(read(target), "new");
    EXPECT_EQ(place_over(target, folder_.filePath(u"other.mkv"_s)).error, 0);
}

TEST_F(PlacementTest, AFailureLeavesEverythingAsItWas)
{
    // A plain file stands where the path needs a folder, so the target can't be created by either
    // function.
    const QString blocked = write(u"file"_s, "") + u"/clip.mkv"_s;
    const QString source = write(u"new"_s, "new");
    EXPECT_NE(place_beside(source, blocked).error, 0);
    EXPECT_NE(place_over(source, blocked).error, 0);
    EXPECT_EQ(read(source), "new");

    const QString target = folder_.filePath(u"clip.mkv"_s);
    // A source that is missing must not leave an empty file behind under the target's name.
    EXPECT_EQ(place_beside(folder_.filePath(u"missing"_s), target).error, ENOENT);
    EXPECT_FALSE(QFileInfo::exists(target));
}

TEST(PlacementProblem, TellsWhatToDo)
{
    const struct {
        int error;
        QString text;
    } cases[] = {
        {ENODEV, u"no longer present"_s}, {ENOSPC, u"not enough space"_s}, {EDQUOT, u"not enough space"_s},
        {ETXTBSY, u"another software"_s}, {EACCES, u"Access is denied"_s}, {EROFS, u"Access is denied"_s},
    };
    for (const auto &[error, text] : cases) {
        const QString problem = placement_problem(error, u"/a/clip.mkv"_s);
        EXPECT_TRUE(problem.contains(text) && problem.contains(u"\"/a/clip.mkv\""_s))
            << problem.toStdString();
    }
}

} // namespace

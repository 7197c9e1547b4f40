/*
 * Checks path arithmetic on text: joining, folding of dot steps, splitting into parts and finding
 * the way from one folder to another. The example paths need not exist. The current folder matters
 * just where Relativise gets a relative start and an absolute target.
 */
#include "core/paths/path_join.h"
#include "tests/print.h"

#include <QDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace TPath;

TEST(Combine, AnAbsoluteSecondPathWins)
{
    EXPECT_EQ(Combine(u"/a", u"b"), u"/a/b");
    EXPECT_EQ(Combine(u"/a/", u"b"), u"/a/b");
    EXPECT_EQ(Combine(u"", u"b"), u"b");
    EXPECT_EQ(Combine(u"/a", u""), u"/a");
    EXPECT_EQ(Combine(u"/a", u"/b"), u"/b");
    // A path that begins with the home sign counts as absolute too.
    EXPECT_EQ(Combine(u"/a", u"~/x"), u"~/x");
}

TEST(RemoveDirReferences, FoldsWhatASeparatorFollows)
{
    // A ".." removes the name before it, is dropped at the root and stays where nothing is left to
    // remove: a/../../b gives ../b. A last part without a separator after it is not folded, so
    // a/b/.. stays.
    const struct {
        QStringView path, folded;
    } cases[] = {
        {u"/a//b/./c/../d", u"/a/b/d"},
        {u"a/../../b", u"../b"},
        {u"../x", u"../x"},
        {u"./x/../y", u"./y"},
        {u"/../x", u"/x"},
        {u"a/b/..", u"a/b/.."},
        {u"a/.", u"a/."},
        {u"/a/b//", u"/a/b/"},
        {u"/a.b./c", u"/a.b./c"},
        {u"/a/..b/c", u"/a/..b/c"},
        {u"../../a//b", u"../../a/b"},
    };
    for (const auto &[path, folded] : cases)
        EXPECT_EQ(RemoveDirReferences(path), folded);
}

TEST(SplitDirectories, GoesBackWhereItCan)
{
    EXPECT_EQ(SplitDirectories(u"a/./b/../../../c"), QStringList({u".."_s, u"c"_s}));
    // The second argument holds the folders to start from: ".." takes b away from a, b, then c and
    // d follow.
    EXPECT_EQ(SplitDirectories(u"../c//d/", {u"a"_s, u"b"_s}), QStringList({u"a"_s, u"c"_s, u"d"_s}));
    EXPECT_EQ(CombineDirectories({u"a"_s, u"b"_s}, TPathType::pptAbsolute), u"/a/b");
}

TEST(Relativise, StepsFromOneFolderToAnother)
{
    const QString here = QDir::currentPath();
    EXPECT_EQ(Relativise(u"/a/b", u"/a/c/d"), u"../c/d");
    EXPECT_EQ(Relativise(u"/a", u"/a/c"), u"./c");
    EXPECT_EQ(Relativise(u"/a/b/c", u"/a"), u"../..");
    EXPECT_EQ(Relativise(u"/a", u"/a"), u"");
    // Where only the root is shared, the target comes back absolute.
    EXPECT_EQ(Relativise(u"/x", u"/y"), u"/y");
    EXPECT_EQ(Relativise(u"/x", u"y"), u"y");
    EXPECT_EQ(Relativise(u"x", QString(here + u"/y"_s)), u"../y");
}

TEST(PathLists, AreSplitAtColons)
{
    EXPECT_EQ(SplitSearchPath(u"/bin::/usr/bin"), QStringList({u"/bin"_s, u"/usr/bin"_s}));
    // Unlike SplitSearchPath, this keeps empty entries; it also trims the blanks around each one.
    EXPECT_EQ(SplitPathList(u" /a : b:"), QStringList({u"/a"_s, u"b"_s, u""_s}));
}

TEST(PathText, IsTrimmedAndMeasured)
{
    EXPECT_EQ(TrimNames(u" a / b  //c "), u" a/b/c");
    EXPECT_EQ(ExcludeTrailingPathDelimiter(u"/a//"), u"/a");
    EXPECT_EQ(ExcludeTrailingPathDelimiter(u"/"), u"");
    EXPECT_EQ(IncludeTrailingPathDelimiter(u""), u"/");
    EXPECT_EQ(ExtractRoot(u"~/a"), u"/");
    EXPECT_EQ(ExtractRoot(u"a"), u"");
    // The ".." cancels b and the dot counts for nothing, which leaves a, c and d.
    EXPECT_EQ(GetPathDepht(u"/a/b/../c/./d"), 3);
    EXPECT_EQ(GetPathDepht(u""), 0);
}

/*
 * Checks the names proposed for new files: a counter in brackets that is raised until the name is
 * free, temporary files that are really created, and random names. The counting tests on the
 * fixture depend on which files already stand in its folder.
 */
#include "core/paths/new_names.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

#include <sys/stat.h>

using namespace Qt::StringLiterals;
using namespace TPath;

using NewNames = Files;

TEST(SuggestNewFileName, CountsInTheNameOnly)
{
    // Only a counter at the end of the name is raised, so a(1)b(2) becomes a(1)b(3). Numbers such
    // as 1982 or 99999999999 belong to the title and get a counter of their own.
    const struct {
        QStringView path, next;
    } cases[] = {
        {u"/d/movie.mp4", u"/d/movie(1).mp4"},
        {u"/d/movie(9).mp4", u"/d/movie(10).mp4"},
        {u"/d/a(1)b(2).txt", u"/d/a(1)b(3).txt"},
        {u"/d(2).x/a.tar.gz", u"/d(2).x/a.tar(1).gz"},
        {u"/d/a(99999999999).b", u"/d/a(99999999999)(1).b"},
        {u"/d/Blade Runner (1982).mp4", u"/d/Blade Runner (1982)(1).mp4"},
        {u"a", u"a(1)"},
    };
    for (const auto &[path, next] : cases)
        EXPECT_EQ(SuggestNewFileName(path, true), next);
}

TEST_F(NewNames, SkipWhatIsThere)
{
    put(path(u"a(1).b"_s), "");
    // The link's target is missing, so a test that follows links would take the name for free.
    ASSERT_TRUE(QFile::link(u"nowhere"_s, path(u"a(2).b"_s)));
    ASSERT_TRUE(QDir().mkdir(path(u"a(3).b"_s)));
    EXPECT_EQ(SuggestNewFileName(path(u"a.b"_s)), path(u"a(4).b"_s));
}

TEST_F(NewNames, FitIntoAFileSystem)
{
    // The name has 2 * 125 + 5 = 255 bytes, which leaves no room for a counter. The shortened stem
    // has 2 * 98 + 1 + 3 = 200 bytes and keeps the final "a".
    const QString longest = u"é"_s.repeated(125) + u"a.mp4"_s;
    put(path(longest), "");
    const QString next = path(u"é"_s.repeated(98) + u"a(1).mp4"_s);
    EXPECT_EQ(SuggestNewFileName(path(longest)), next);
    put(next, "");
    EXPECT_EQ(SuggestNewFileName(path(longest)), path(u"é"_s.repeated(98) + u"a(2).mp4"_s));
}

TEST_F(NewNames, CountOnOnlyBesideTheFirstFile)
{
    // With no f.b beside it, the (2) is part of the title; once f.b exists, it is a counter.
    put(path(u"f(2).b"_s), "");
    EXPECT_EQ(SuggestNewFileName(path(u"f(2).b"_s)), path(u"f(2)(1).b"_s));
    put(path(u"f.b"_s), "");
    EXPECT_EQ(SuggestNewFileName(path(u"f(2).b"_s)), path(u"f(3).b"_s));
}

TEST_F(NewNames, TemporaryFilesAreTheUsersOwn)
{
    const QString script = GetTempFileName(u"run", path(), true);
    struct stat status;
    ASSERT_EQ(::stat(script.toUtf8(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);
    EXPECT_TRUE(script.startsWith(path(u"run"_s)));
    // The first file still exists, so the same prefix must give another name.
    EXPECT_NE(GetTempFileName(u"run", path()), script);
    EXPECT_EQ(GetTempFileName(u"run", path(u"missing"_s)), u"");
}

TEST(GetRandomFileName, IsNeverTheSame)
{
    EXPECT_EQ(GetRandomFileName(0), u"");
    EXPECT_EQ(GetRandomFileName(10).size(), 10);
    EXPECT_NE(GetRandomFileName(10), GetRandomFileName(10));
}

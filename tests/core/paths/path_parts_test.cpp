/*
 * Checks how a path is cut into directory, name and extension, and how one part is replaced while
 * the others stay. The Dot argument decides whether the extension starts at the first dot of the
 * file name, which is the default, or at the last. Dots in folder names play no part.
 */
#include "core/paths/path_exception.h"
#include "core/paths/path_parts.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace TPath;

TEST(PathParts, ExtensionsStartAtTheFirstOrTheLastDot)
{
    // A name that starts with its only dot, such as .bashrc, is all extension. A file directly
    // under the root has an empty directory, not "/".
    const struct {
        QStringView path, directory, name, first, last;
    } cases[] = {
        {u"/a/b.tar.gz", u"/a", u"b", u".tar.gz", u".gz"},
        {u"/x.y/file", u"/x.y", u"file", u"", u""},
        {u"/x.y/", u"/x.y", u"", u"", u""},
        {u"file.mp4", u"", u"file", u".mp4", u".mp4"},
        {u"/.bashrc", u"", u"", u".bashrc", u".bashrc"},
        {u"", u"", u"", u"", u""},
    };
    for (const auto &[path, directory, name, first, last] : cases) {
        EXPECT_EQ(ExtractDirectory(path), directory);
        EXPECT_EQ(ExtractFileNameNoExtension(path), name);
        EXPECT_EQ(ExtractExtension(path), first);
        EXPECT_EQ(ExtractExtension(path, Dot::Last), last);
        // Cut at the first dot, name and extension must join up to the whole file name again.
        EXPECT_EQ(ExtractFileName(path), name.toString() + first.toString());
    }
    EXPECT_EQ(ExtractFileNameNoExtension(u"/a/b.tar.gz", Dot::Last), u"b.tar");
}

TEST(PathParts, AreReplaced)
{
    EXPECT_EQ(ChangeExtension(u"/a/b.tar.gz", u".mp4"), u"/a/b.mp4");
    EXPECT_EQ(ChangeExtension(u"/a/b.tar.gz", u".mp4", Dot::Last), u"/a/b.tar.mp4");
    EXPECT_EQ(ChangeExtension(u"/a.b/c", u".mp4"), u"/a.b/c.mp4");
    EXPECT_EQ(ChangeExtension(u"", u".mp4"), u".mp4");
    // With the last dot the name is b.tar, so all of it gives way to c and only .gz stays.
    EXPECT_EQ(ChangeFileName(u"/a/b.tar.gz", u"c", Dot::Last), u"/a/c.gz");
    EXPECT_EQ(ChangeFileName(u"b.mp4", u"c"), u"c.mp4");
    EXPECT_EQ(PrefixFileName(u"/a/b.c", u"x-"), u"/a/x-b.c");
    EXPECT_EQ(PostfixFileName(u"/a/b.tar.gz", u"-x"), u"/a/b-x.tar.gz");
    EXPECT_EQ(PostfixFileName(u"/a.d/b", u"-x"), u"/a.d/b-x");
}

TEST(Split, RefusesAListOfPaths)
{
    const PathParts parts = Split(u"/a:b/c.tar.gz", Dot::Last);
    // The directory keeps its slash here, while ExtractDirectory drops it.
    EXPECT_EQ(parts.directory, u"/a:b/");
    EXPECT_EQ(parts.name, u"c.tar");
    EXPECT_EQ(parts.extension, u".gz");
    // A colon is accepted in a folder but not in the file name, where the text could be a list of
    // paths.
    EXPECT_THROW(Split(u"a/b:c"), EPathException);
}

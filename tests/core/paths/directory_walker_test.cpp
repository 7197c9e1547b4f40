/*
 * Checks the walk through a folder, the list that recognises folders already visited, and the
 * matching of names with masks. A TDirWalkthrough is given a folder, the information wanted and
 * perhaps a mask, and next() fills in one entry after another until it returns false. Only then
 * does last_error() tell how the walk ended. The tests build small folders with links, odd names
 * and loops and compare what comes out.
 */
#include "core/paths/directory_walker.h"
#include "core/paths/native_path.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

#include <fcntl.h>

using namespace Qt::StringLiterals;
using enum ENodeInfo;
using enum TFileAttribute;

class DirectoryWalker : public Files {
protected:
    // Walks to the end and collects the entries by name. A folder has no fixed order, but the map
    // sorts its keys, so they can be compared with a list.
    static QMap<QString, TPathInformation> listed(TDirWalkthrough walker)
    {
        QMap<QString, TPathInformation> entries;
        for (TPathInformation entry; walker.next(entry);)
            entries[entry.Name] = entry;
        // ENOENT is the normal end of a walk. Another value would mean that it broke off and
        // entries may be missing.
        EXPECT_EQ(walker.last_error(), ENOENT);
        return entries;
    }
};

TEST_F(DirectoryWalker, TellsKindsWithoutReadingEachEntry)
{
    put(path(u".a"_s), "123");
    QDir().mkdir(path(u"d"_s));
    QFile::link(u"d"_s, path(u"to_folder"_s));
    QFile::link(u"nowhere"_s, path(u"dangling"_s));

    const auto entries = listed({path(), {ninf_path, ninf_attribs}});
    EXPECT_EQ(entries.keys(), QStringList({u".a"_s, u"d"_s, u"dangling"_s, u"to_folder"_s}));
    EXPECT_EQ(entries[u".a"_s].Attributes, (TFileAttributes{faNormal, faHidden}));
    EXPECT_EQ(entries[u".a"_s].Path, path(u".a"_s));
    // The size was not asked for, so it must not be reported as known.
    EXPECT_FALSE(entries[u".a"_s].Available.contains(ninf_size));
    EXPECT_EQ(entries[u"d"_s].Attributes, TFileAttributes{faDirectory});
    // A link to a folder counts as both. A dangling link is still listed, as a link only, and
    // keeps the error met when following it.
    EXPECT_TRUE(entries[u"to_folder"_s].Attributes.contains(faDirectory));
    EXPECT_TRUE(entries[u"to_folder"_s].Attributes.contains(faSymLink));
    EXPECT_EQ(entries[u"dangling"_s].Attributes, TFileAttributes{faSymLink});
    EXPECT_EQ(entries[u"dangling"_s].error_code, ENOENT);

    const auto complete = listed({path(), {ninf_name, ninf_size, ninf_target}});
    EXPECT_EQ(complete[u".a"_s].Size, 3u);
    // The link says just "d", which is completed with the folder that holds the link.
    EXPECT_EQ(complete[u"to_folder"_s].Target, path(u"d"_s));
}

TEST_F(DirectoryWalker, AMaskMayLeaveFoldersIn)
{
    for (const QString &file : {u"a.mp4"_s, u"b.mkv"_s})
        put(path(file), "");
    QDir().mkdir(path(u"d"_s));
    QFile::link(u"d"_s, path(u"to_folder"_s));
    EXPECT_EQ(listed({path(), {ninf_name}, u"*.mp4"}).keys(), QStringList({u"a.mp4"_s}));
    // With the last argument set, folders and links to folders pass whatever their names, so a
    // caller can still descend into them. Files such as b.mkv are left out as before.
    EXPECT_EQ(listed({path(), {ninf_name}, u"*.mp4", true}).keys(),
              QStringList({u"a.mp4"_s, u"d"_s, u"to_folder"_s}));
}

TEST_F(DirectoryWalker, AMissingFolderHasNoEntries)
{
    TDirWalkthrough walker(path(u"a/bc"_s), {});
    TPathInformation entry;
    EXPECT_FALSE(walker.next(entry));
    EXPECT_EQ(walker.last_error(), ENOENT);
    // Both parts come from the path alone, so they are known although the folder is missing.
    EXPECT_EQ(walker.last_dir(), u"bc");
    EXPECT_EQ(walker.base_path(), path(u"a/bc/"_s));
}

TEST_F(DirectoryWalker, EveryEntryCanBeOpenedAndDeleted)
{
    // Some of these names are not valid UTF-8, one starts with a byte order mark, and the others
    // hold a tilde or a line break.
    const QByteArray names[] = {"caf\xE9.mp4", "\xEF\xBB\xBFlist.txt", "\xFF", "~", "a\nb"};
    for (const QByteArray &name : names) {
        const int file = ::open(path().toUtf8() + '/' + name, O_CREAT | O_CLOEXEC, 0600);
        ASSERT_GE(file, 0);
        ::close(file);
    }
    int deleted = 0;
    // Deleting works only if Path leads back to the exact bytes on disk. Two names that became the
    // same text would also share one map entry, and the count would fall below 5.
    for (const TPathInformation &entry : listed({path(), {ninf_path}}))
        deleted += ::unlink(TPath::native_path(entry.Path)) == 0;
    EXPECT_EQ(deleted, 5);
    EXPECT_TRUE(names_in(path()).isEmpty());
}

TEST_F(DirectoryWalker, AFolderIsKnownUnderEveryName)
{
    QDir().mkpath(path(u"a/b"_s));
    // The link leads back to its own folder, so a walk that follows links would go round in
    // circles here. The list has to recognise the folder itself and not its path, which grows with
    // each round.
    QFile::link(u"."_s, path(u"a/again"_s));
    TDupeCheckList visited;
    EXPECT_FALSE(visited.find_or_add(path(u"a"_s)));
    EXPECT_TRUE(visited.find_or_add(path(u"a/"_s)));
    EXPECT_TRUE(visited.find_or_add(path(u"a/again/again"_s)));
    EXPECT_FALSE(visited.find_or_add(path(u"a/b"_s)));
    // Five calls named just two different folders, a and a/b.
    EXPECT_EQ(visited.count(), 2);
    visited.Clear();
    EXPECT_FALSE(visited.find_or_add(path(u"a"_s)));
    EXPECT_EQ(visited.getlist(), QStringList({path(u"a"_s)}));
}

TEST(MaskMatcher, BracketsAreSetsOnlyForThePlainOne)
{
    const struct {
        QString mask, name;
        bool plain, by_expression;
    } cases[] = {
        {u"a?c*.mp4"_s, u"abcXYZ.mp4"_s, true, true}, {u"a?c*.mp4"_s, u"abcXYZ_mp4"_s, false, false},
        {u"*.mp4"_s, u"a.mp4.part"_s, false, false},  {u""_s, u"a"_s, true, true},
        {u"[ab]*"_s, u"a1"_s, true, false},           {u"[ab]*"_s, u"[ab] 1"_s, false, true},
    };
    for (const auto &[mask, name, plain, by_expression] : cases) {
        EXPECT_EQ(new_mask_matcher(mask, false)(name), plain) << name.toStdString();
        EXPECT_EQ(new_mask_matcher(mask, true)(name), by_expression) << name.toStdString();
    }
}

/*
 * Checks the search for files and folders in known folders, on PATH and below given ones. The
 * fixture builds a small tree, makes "here" the current folder and puts "bin" and "bin/sub" on
 * PATH in that order, so a test decides what is found by where it puts files. Searches take the
 * first match, except TryCombineAll, which lists them all.
 */
#include "core/paths/path_search.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

using namespace Qt::StringLiterals;
using namespace TPath;
using enum Tknown_folder;

// The current folder, and the only one on PATH.
class PathSearch : public Files {
protected:
    PathSearch()
    {
        QDir().mkpath(path(u"here"_s));
        QDir().mkpath(path(u"bin/sub"_s));
        QDir::setCurrent(path(u"here"_s));
        qputenv("PATH", path(u"bin"_s).toUtf8() + ":" + path(u"bin/sub"_s).toUtf8());
    }
    // This runs before the destructor of Files, so the process has left the fixture's folder by
    // the time the base is torn down.
    ~PathSearch() override
    {
        QDir::setCurrent(before_);
        qputenv("PATH", path_before_);
    }

private:
    // Members are initialised before the constructor's body runs, so these two still catch the
    // folder and PATH from before the change.
    QString before_ = QDir::currentPath();
    QByteArray path_before_ = qgetenv("PATH");
};

TEST_F(PathSearch, ABareNameIsNeverTakenFromTheCurrentFolder)
{
    put(path(u"here/tool"_s), "");
    EXPECT_EQ(Resolve(u"tool"), u"");
    EXPECT_EQ(Combine(KF_SEARCH_PATH, u"tool"), u"");
    // Naming the current folder explicitly is what makes its files eligible.
    EXPECT_EQ(Resolve(u"./tool"), path(u"here/tool"_s));

    put(path(u"bin/tool"_s), "");
    put(path(u"bin/sub/tool"_s), "");
    EXPECT_EQ(Resolve(u"tool"), path(u"bin/tool"_s));
    EXPECT_EQ(Combine(KF_SEARCH_PATH, u"tool"), path(u"bin/tool"_s));
    // The extra folder comes before PATH, where bin/tool would have been first.
    EXPECT_EQ(Resolve(u"tool", {path(u"bin/sub"_s)}), path(u"bin/sub/tool"_s));
}

TEST_F(PathSearch, FindsEveryFileOfThatName)
{
    for (const QString &file : {u"here/tool"_s, u"bin/tool"_s, u"bin/sub/tool"_s})
        put(path(file), "");
    // Results follow the order of the folders and their subfolders, and duplicates stay: bin/tool
    // is found through ../bin and again through PATH. An empty list of subfolders means the folder
    // itself.
    EXPECT_EQ(TryCombineAll({{KF_CURRENT, {u"../bin"_s, u"missing"_s, u"../here"_s}}, {KF_SEARCH_PATH, {}}},
                            u"tool"),
              QStringList(
                  {path(u"bin/tool"_s), path(u"here/tool"_s), path(u"bin/tool"_s), path(u"bin/sub/tool"_s)}));
    EXPECT_EQ(TryCombineAll({{KF_CURRENT, {u".."_s}}}, u"bin"), QStringList()); // a folder
    // This form accepts a folder as the result and leaves the ".." in it.
    EXPECT_EQ(Combine(Tknown_folder_set{KF_ROOT, KF_CURRENT}, {u"missing"_s, u"../bin"_s}),
              path(u"here/../bin"_s));
}

TEST_F(PathSearch, WildcardsStandInAnyPart)
{
    QDir().mkpath(path(u"profiles/a.default/x"_s));
    QDir().mkpath(path(u"profiles/b.default/storage/01"_s));
    put(path(u"profiles/c.default"_s), "");
    // Both a.default and b.default match the middle part, but only b.default goes on to
    // storage/01. A match that leads nowhere must not end the search.
    EXPECT_EQ(DirWithWildcardExists(path(u"prof*/?.default/storage/0*"_s)),
              path(u"profiles/b.default/storage/01"_s));
    // The only match is a file, and this looks for folders.
    EXPECT_EQ(DirWithWildcardExists(path(u"profiles/c.*"_s)), std::nullopt);
    EXPECT_EQ(DirWithWildcardExists(path(u"bin"_s)), path(u"bin"_s));
    EXPECT_EQ(DirWithWildcardExists(u"*"), std::nullopt);
}

TEST_F(PathSearch, TheFirstAlternativeThatExistsCounts)
{
    const QString tool = path(u"bin/sub/tool"_s);
    put(tool, {});
    EXPECT_EQ(Combine(u"/opt", u"bin:sbin", {.check_multipath = true}), u"/opt/bin"_s);
    // With nothing before the colon the text isn't split; it is taken as one name.
    EXPECT_EQ(Combine(u"/opt", u":b", {.check_multipath = true}), u"/opt/:b"_s);
    const CombineOptions find_tool{.file_name = u"tool"_s, .verify_exist = true, .check_multipath = true};
    // The tool is not in here, so the second alternative counts, without the blank before it.
    EXPECT_EQ(Combine(path(), u"here: bin/sub", find_tool), tool);
    EXPECT_EQ(Combine(path(), u"here:bin", find_tool), QString());
    // Neither subfolder exists, yet the tool is still found directly in a folder on PATH.
    EXPECT_EQ(Combine(KF_SEARCH_PATH, u"none:other", find_tool), tool);
    // The subfolder is tried below each base in the list: here/sub is missing, bin/sub has the
    // tool.
    EXPECT_EQ(Resolve(u"tool", u"sub", path(u"here"_s) + u':' + path(u"bin"_s)), tool);
}

TEST_F(PathSearch, DataIsFoundWhereItIsOrInTheFolders)
{
    put(path(u"here/a"_s), {});
    put(path(u"bin/b"_s), {});
    const QStringList folders{path(u"bin"_s)};
    EXPECT_EQ(FindFile(u"a", folders, false), path(u"here/a"_s));
    EXPECT_EQ(FindFile(u"b", folders, false), path(u"bin/b"_s));
    // The flag allows a path that is gone to be searched for in the folders by its file name
    // alone.
    EXPECT_EQ(FindFile(u"/gone/b", folders, true), path(u"bin/b"_s));
    EXPECT_EQ(FindFile(u"/gone/b", folders, false), std::nullopt);
}

TEST_F(PathSearch, TheFirstOfSeveralFoldersThatHasTheFileWins)
{
    // A folder called tool is not the file, so the search has to pass a and go on to b.
    QDir().mkpath(path(u"here/a/tool"_s));
    QDir().mkpath(path(u"here/b"_s));
    put(path(u"here/b/tool"_s), "");
    const Tknown_folder_set folders{KF_SEARCH_PATH, KF_CURRENT, KF_ROOT};
    EXPECT_EQ(Combine(folders, u"a:b", {.file_name = u"tool"_s, .check_multipath = true}),
              path(u"here/b/tool"_s));
    EXPECT_EQ(Combine(folders, u"a", {.file_name = u"tool"_s}), u"");
}

/*
 * Runs TDirectory against a small folder tree on disk that has hidden entries and symbolic links
 * in it. The fixture builds the tree anew for each test, which then walks, measures, deletes or
 * recycles it and compares the reported names and counts with what should be found or left.
 * Callbacks steer a walk or a deletion through their response: an empty one passes an entry over,
 * use_entry takes it, and break_parsing ends the run.
 */
#include "core/files/directory.h"
#include "tests/core/files/fixture.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

using namespace Qt::StringLiterals;
using enum EWalkThroughParsingOption;
using enum EWalkThroughRecurseOption;
using enum EWalkThroughBehavior;

namespace {

class Directory : public Files {
protected:
    // a.mp4  .b.mp4  c.mp4 -> a.mp4  clips/  clips/d.mp4  clips/back -> ..  .cache/  .cache/e.mp4
    void SetUp() override
    {
        // Each size is double the one before, so a total tells which files are in it: 30 can only
        // be 10 + 20.
        put(path(u"a.mp4"_s), QByteArray(10, 'a'));
        put(path(u".b.mp4"_s), QByteArray(20, 'b'));
        QFile::link(u"a.mp4"_s, path(u"c.mp4"_s));
        QDir(path()).mkpath(u"clips"_s);
        QDir(path()).mkpath(u".cache"_s);
        put(path(u"clips/d.mp4"_s), QByteArray(40, 'd'));
        put(path(u".cache/e.mp4"_s), QByteArray(80, 'e'));
        // This link leads back to the root of the tree, so a walk that followed links blindly
        // would go round in it.
        QFile::link(u".."_s, path(u"clips/back"_s));
    }

    // What a walk finds, relative to the folder and sorted.
    QStringList walk(const QString &mask, EWalkThroughParsingOptions folders,
                     EWalkThroughParsingOptions files, EWalkThroughRecurseOptions recurse) const
    {
        QStringList found;
        for (const QString &entry : TDirectory::Walkthrough(path(), mask, folders, files, recurse))
            found += QDir(path()).relativeFilePath(entry);
        // A file system lists entries in no fixed order. The sort goes by character code, which
        // puts .cache before a.mp4 in the expected lists.
        found.sort();
        return found;
    }
};

} // namespace

TEST_F(Directory, OptionsChooseWhatIsListed)
{
    const EWalkThroughParsingOptions none, normal{include_normal},
        all{include_normal, include_hidden, include_symlink};
    struct Case {
        QString mask;
        EWalkThroughParsingOptions folders;
        EWalkThroughParsingOptions files;
        EWalkThroughRecurseOptions recurse;
        QStringList found;
    };
    // The options name separate kinds and do not widen one another: include_hidden alone yields
    // .b.mp4 but not a.mp4. Folder options decide which folders are listed, recurse options which
    // are entered, so recurse_hidden finds .cache/e.mp4 while .cache itself stays out of the list.
    // The mask does not keep the walk out of a folder either: clips does not fit *.mp4, yet
    // clips/d.mp4 is found.
    const Case cases[] = {
        {u"*.mp4"_s, none, normal, {}, {u"a.mp4"_s}},
        {u"*.mp4"_s, none, {include_hidden}, {}, {u".b.mp4"_s}},
        {u"*.mp4"_s, none, {include_symlink}, {}, {u"c.mp4"_s}},
        {u"*.mp4"_s, none, normal, {recurse_dir}, {u"a.mp4"_s, u"clips/d.mp4"_s}},
        {u"*.mp4"_s, none, normal, {recurse_hidden}, {u".cache/e.mp4"_s, u"a.mp4"_s}},
        {u"*"_s, normal, none, {recurse_dir}, {u"clips"_s}},
        {u"*"_s, all, none, {recurse_dir}, {u".cache"_s, u"clips"_s, u"clips/back"_s}},
        {u"c*"_s, normal, {include_symlink}, {}, {u"c.mp4"_s, u"clips"_s}},
    };
    for (const Case &c : cases)
        EXPECT_EQ(walk(c.mask, c.folders, c.files, c.recurse), c.found) << c.found.join(u' ').toStdString();
}

TEST_F(Directory, LinksLeadNoWalkInCircles)
{
    // Through clips/back the walk would reach the root again and list a.mp4 a second time, so each
    // file must come up just once.
    EXPECT_EQ(walk(u"*.mp4"_s, {}, {include_normal}, {recurse_dir, recurse_symlinks_safe}),
              (QStringList{u"a.mp4"_s, u"clips/d.mp4"_s}));
}

TEST_F(Directory, ACallbackSteersTheWalk)
{
    QStringList left;
    // The empty response leaves an entry out of the count, so the 2 below are clips and d.mp4.
    const auto enter_clips = [](const QString &, int, const TPathInformation &entry) {
        return entry.Name == u"clips" || entry.Name == u"d.mp4" ? EWalkThroughResponse{use_entry}
                                                                : EWalkThroughResponse();
    };
    const auto leave = [&](const QString &, int depth,
                           const TPathInformation &entry) -> EWalkThroughResponse {
        // The digit is the depth, which starts at 0 for the entries of the folder where the walk
        // begins.
        left += entry.Name + QString::number(depth);
        return {use_entry};
    };
    EXPECT_EQ(TDirectory::Walkthrough(path(), u"*", {}, enter_clips, leave), 2);
    EXPECT_EQ(left, QStringList{u"clips0"_s});

    left.clear();
    EXPECT_EQ(TDirectory::Walkthrough(path(u"clips"_s), u"*", {}, {}, leave), 2); // not through the link
    left.sort();
    EXPECT_EQ(left, (QStringList{u"back0"_s, u"d.mp40"_s}));

    // signal_failure turns the result into -1, whereas stopping with use_entry still counts the
    // entry at which the walk stopped.
    const auto fail = [](auto &&...) { return EWalkThroughResponse{break_parsing, signal_failure}; };
    EXPECT_EQ(TDirectory::Walkthrough(path(), u"*", {}, fail), -1);
    const auto last = [](auto &&...) { return EWalkThroughResponse{use_entry, break_parsing}; };
    EXPECT_EQ(TDirectory::Walkthrough(path(), u"*", {}, last), 1);

    left.clear();
    const auto use = [](auto &&...) { return EWalkThroughResponse{use_entry}; };
    EXPECT_EQ(TDirectory::Walkthrough(path(u"clips"_s), u"*.mp4", {}, use, leave), 1); // no folder fits
    EXPECT_EQ(left, QStringList());
}

TEST_F(Directory, SizeCountsWhatIsInIt)
{
    // The 30 bytes are a.mp4 with 10 and the hidden .b.mp4 with 20. The skipped link is c.mp4, and
    // the skipped folders are clips and .cache, which are entered only with recurse options.
    const TFileOpResult flat = TDirectory::Size(path(), u"*", {include_normal}, {});
    EXPECT_EQ(flat.files_processed, 2);
    EXPECT_EQ(flat.size_processed, 30);
    EXPECT_EQ(flat.links_skipped, 1);
    EXPECT_EQ(flat.directories_processed, 2);
    EXPECT_EQ(flat.directories_skipped, 2);
    EXPECT_LE(flat.LastWriteTime.oldest, flat.LastWriteTime.newest);
    EXPECT_TRUE(flat.LastChangeTime.newest.isValid());

    // 10 + 20 + 40 + 80 is 150, each file once; going round through clips/back would add them
    // again.
    const TFileOpResult deep = TDirectory::Size(path(), u"*", {include_normal},
                                                {recurse_dir, recurse_hidden, recurse_symlinks_safe});
    EXPECT_EQ(deep.size_processed, 150);
    EXPECT_EQ(deep.directories_skipped, 0);
}

TEST_F(Directory, DeletingATreeLeavesWhatItsLinksLeadTo)
{
    QTemporaryDir elsewhere;
    put(elsewhere.filePath(u"kept"_s), "kept");
    QFile::link(elsewhere.path(), path(u"clips/elsewhere"_s));
    QFile::link(path(u"clips"_s), path(u"link"_s));

    // A link is refused as the starting point. The trailing slash is tried too because the system
    // then resolves the link and shows the folder behind it.
    EXPECT_FALSE(TDirectory::DelTree(path(u"link"_s)));
    EXPECT_FALSE(TDirectory::DelTree(path(u"link/"_s)));
    EXPECT_TRUE(QFile::exists(path(u"clips/d.mp4"_s)));

    EXPECT_TRUE(TDirectory::DelTree(path(u"clips/"_s)));
    EXPECT_FALSE(QFile::exists(path(u"clips"_s)));
    EXPECT_EQ(content(elsewhere.filePath(u"kept"_s)), "kept");
}

TEST_F(Directory, NamesThatAreNotUtf8AreFoundAndDeleted)
{
    // The lone bytes E9 and FF are not valid UTF-8, so these names do not survive the way into a
    // QString and back. They are therefore created with system calls, and a deletion that relied
    // on the converted names would not find them.
    const QByteArray folder = QFile::encodeName(path(u"clips/"_s)) + "caf\xE9";
    ASSERT_EQ(::mkdir(folder, 0700), 0);
    ::close(::open(folder + "/\xFF.mp4", O_CREAT | O_WRONLY, 0600));
    // The 2 are d.mp4 and the file in the new folder.
    EXPECT_EQ(TDirectory::GetFiles(path(u"clips"_s), u"*.mp4", true).size(), 2);
    EXPECT_TRUE(TDirectory::DelTree(path(u"clips"_s)));
}

TEST_F(Directory, DeletingReportsWhatItLeft)
{
    // Without force_delete the files stay, so e.mp4 keeps .cache from being removed.
    const TFileOpResult kept = TDirectory::Delete(path(u".cache"_s), {.sub_directories = true});
    EXPECT_EQ(kept.error_code, ENOTEMPTY);
    EXPECT_EQ(kept.directories_skipped, 1);
    EXPECT_TRUE(QFile::exists(path(u".cache/e.mp4"_s)));

    for (const QString &no_folder : {u"a.mp4"_s, u"missing"_s, u"c.mp4"_s})
        EXPECT_EQ(TDirectory::Delete(path(no_folder), {.force_delete = true}).error_code, ENOTDIR);
    // QDir takes an empty path for the current folder, which a forced deletion must not do.
    EXPECT_EQ(TDirectory::Delete({}, {.force_delete = true}).error_code, ENOTDIR);

    // At the start of a path a tilde can stand for a home folder; here it is part of a file name,
    // and the file has to go like the others.
    put(path(u"clips/~a"_s), "");
    const auto keep_links = [&](const QString &, int, const TPathInformation &entry) {
        EXPECT_TRUE(entry.Path.startsWith(path(u"clips"_s)));
        return entry.Attributes.contains(TFileAttribute::faSymLink) ? EWalkThroughResponse()
                                                                    : EWalkThroughResponse{use_entry};
    };
    const TFileOpResult asked =
        TDirectory::Delete(path(u"clips"_s), {.force_delete = true, .ask = keep_links});
    // d.mp4 with its 40 bytes and the empty ~a are the two files. Keeping the link back also keeps
    // clips, since a folder that still holds something can't be removed.
    EXPECT_EQ(asked.files_processed, 2);
    EXPECT_EQ(asked.size_processed, 40);
    EXPECT_EQ(names_in(path(u"clips"_s)), QStringList{u"back"_s});
}

TEST_F(Directory, EmptyParentsGoToo)
{
    QDir(path()).mkpath(u"clips/x/y/z"_s);
    const TFileOpResult result = TDirectory::Delete(path(u"clips/x/y/z"_s), {.clean_parent = true});
    // z, y and x go; the cleaning ends at clips, which still holds d.mp4 and the link.
    EXPECT_EQ(result.directories_processed, 3);
    EXPECT_EQ(names_in(path(u"clips"_s)), (QStringList{u"back"_s, u"d.mp4"_s}));
}

TEST_F(Directory, RecyclingMovesToTheTrash)
{
    const Home home(path()); // on another disk than the files, the trash would be beside them
    // The missing path is not counted, and it does not keep the folder after it from being moved.
    EXPECT_EQ(TDirectory::Recycle({path(u"a.mp4"_s), path(u"missing"_s), path(u"clips"_s)}), 2);
    EXPECT_FALSE(QFile::exists(path(u"clips"_s)));
    EXPECT_EQ(content(path(u".local/share/Trash/files/a.mp4"_s)), QByteArray(10, 'a'));
}

TEST_F(Directory, ContainsComparesWholeNames)
{
    // A folder contains itself, with or without a slash at the end. /a/bc shares its first
    // characters with /a/b but not a whole name, and /x/.. is the root, which lies above /x.
    EXPECT_TRUE(TDirectory::Contains(u"/a/b", u"/a/b/c"));
    EXPECT_TRUE(TDirectory::Contains(u"/a/b/", u"/a/b"));
    EXPECT_FALSE(TDirectory::Contains(u"/a/b", u"/a/bc"));
    EXPECT_FALSE(TDirectory::Contains(u"/a/b", u"/x/a/b"));
    EXPECT_FALSE(TDirectory::Contains(u"/x", u"/x/.."));
    EXPECT_FALSE(TDirectory::IsEmpty(path()));
    QDir(path()).mkpath(u"empty"_s);
    EXPECT_TRUE(TDirectory::IsEmpty(path(u"empty"_s)));
}

TEST_F(Directory, TheFolderItselfIsAskedAboutFirst)
{
    // The callback would agree to back and d.mp4, so they survive only because the refusal for
    // clips covers its content.
    const auto keep_top = [](const QString &, int, const TPathInformation &entry) {
        return entry.Name == u"clips" ? EWalkThroughResponse() : EWalkThroughResponse{use_entry};
    };
    TDirectory::Delete(path(u"clips"_s), {.force_delete = true, .ask = keep_top});
    EXPECT_EQ(names_in(path(u"clips"_s)), (QStringList{u"back"_s, u"d.mp4"_s}));
}

TEST_F(Directory, TheEntryThatEndsADeletionStillGoes)
{
    // Which normal file comes first depends on the file system, so only the counts are checked. No
    // folder can go before its files do, and the first normal file ends the run, so no folder
    // goes.
    const auto one_file = [](const QString &, int, const TPathInformation &entry) {
        if (entry.Attributes.contains(TFileAttribute::faNormal))
            return EWalkThroughResponse{use_entry, break_parsing};
        return EWalkThroughResponse{use_entry};
    };
    const TFileOpResult result =
        TDirectory::Delete(path(), {.force_delete = true, .sub_directories = true, .ask = one_file});
    EXPECT_EQ(result.files_processed, 1);
    EXPECT_EQ(result.directories_processed, 0);
}

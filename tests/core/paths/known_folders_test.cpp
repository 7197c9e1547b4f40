/*
 * Checks how folder identifiers become paths, how they are looked up by name and how variables
 * inside path text are replaced. The fixture's own folder serves as the home, so expected values
 * are built with path() and not from the account's real folders. Several tests change environment
 * variables and expect the next call to see the change.
 */
#include "core/paths/environment.h"
#include "core/paths/known_folders.h"
#include "core/paths/user_infos.h"
#include "core/types/type_info.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

using namespace Qt::StringLiterals;
using namespace TPath;
using enum Tknown_folder;

// The base is constructed before home_, so path() is ready when the member is initialised; home_
// is also destroyed first, while the base still exists.
class KnownFolders : public Files {
    const Home home_{path()};
};

TEST_F(KnownFolders, FollowTheDesktop)
{
    const struct {
        Tknown_folder folder;
        QString expected;
    } cases[] = {
        {KF_USER_ROOT, path()},
        {KF_USER_APPDATA, path(u".local/share"_s)},
        {KF_USER_DOWNLOADS, path(u"Downloads"_s)},
        {KF_USER_ALARMS, path(u"Music/Alarms"_s)},
        {KF_COMMON_VIDEOS, path(u"Public/Videos"_s)},
        {KF_DCIM, path(u"Public/Pictures"_s)},
        {KF_FONTS, u"/usr/share/fonts"_s},
        {KF_TEMP, u"/tmp"_s},
        {KF_ROOT, u"/"_s},
    };
    for (const auto &[folder, expected] : cases)
        EXPECT_EQ(GetSpecialFolderName(folder), expected);
    EXPECT_TRUE(QDir(path(u"Downloads"_s)).exists());
    // No separator is added here, so the path of KF_EXECUTABLE has to end in a slash, unlike that
    // of KF_USER_DOWNLOADS.
    EXPECT_TRUE(QFileInfo(GetSpecialFolderName(KF_EXECUTABLE) + u"test_paths"_s).isExecutable());
    EXPECT_EQ(GetTrashFolder(), path(u".local/share/Trash"_s));
}

TEST_F(KnownFolders, HaveAPathEach)
{
    qputenv("PATH", "/bin");
    // Walking the type information covers a new enumerator as soon as it is added to the enum.
    for (const EnumeratorInfo &folder : type_info<Tknown_folder>().enumerators)
        EXPECT_TRUE(GetSpecialFolderName(Tknown_folder(folder.value)).startsWith(u'/')) << folder.name.data();
}

TEST_F(KnownFolders, WithoutHOMEThePasswordDatabaseKnowsTheHome)
{
    qunsetenv("HOME");
    EXPECT_EQ(GetSpecialFolderName(KF_USER_ROOT), get_user_infos().value().home_dir);
}

TEST_F(KnownFolders, TheLastOfThreeVariablesNamesTheTemporaryFolder)
{
    qputenv("TMPDIR", "/var/t");
    EXPECT_EQ(GetSpecialFolderName(KF_TEMP), u"/var/t");
    // TMPDIR is still set at this point, so TMP has to win over it.
    qputenv("TMP", "/x");
    EXPECT_EQ(GetSpecialFolderName(KF_TEMP), u"/x");
}

TEST_F(KnownFolders, OnlyAbsoluteFoldersAreSearched)
{
    // This splits into /bin, an empty entry, a dot, /usr/bin and another empty entry. Empty
    // entries and the dot stand for the current folder and are dropped.
    qputenv("PATH", "/bin::.:/usr/bin:");
    EXPECT_EQ(GetEnvironmentSearchPathes(), QStringList({u"/bin"_s, u"/usr/bin"_s}));
}

TEST_F(KnownFolders, AreKnownByTheirNames)
{
    EXPECT_EQ(known_folder(u"kf_temp"), KF_TEMP);
    EXPECT_EQ(known_folder(u"KF_PUBLIC_MUSICS"), KF_COMMON_MUSICS);
    EXPECT_EQ(known_folder(u"nonsense"), std::nullopt);
}

TEST_F(KnownFolders, ReplaceTheirNamesInAPath)
{
    // The flag admits the names of known folders: %PROGRAMDATA% is /usr/local/share with it and
    // the home without it. Unknown names and lone percent signs stay as they are, yet a variable
    // after them is still replaced.
    const struct {
        QStringView path;
        bool known_folders;
        QString resolved;
    } cases[] = {
        {u"%KF_USER_DOWNLOADS%/a", true, path(u"Downloads/a"_s)},
        {u"%KF_USER_DOWNLOADS%/a", false, u"%KF_USER_DOWNLOADS%/a"_s},
        {u"%PROGRAMDATA%", true, u"/usr/local/share"_s},
        {u"%PROGRAMDATA%", false, path()},
        {u"%appdata%/x", false, path(u".local/share/x"_s)},
        {u"~/x%home%", false, path() + u"/x"_s + path()},
        {u"~root/x", false, u"~root/x"_s},
        {u"a%NOT_SET%b%", false, u"a%NOT_SET%b%"_s},
        {u"50%", true, u"50%"_s},
        {u"/100% rock/50% pop/%HOME%", true, u"/100% rock/50% pop/"_s + path()},
    };
    for (const auto &[text, known_folders, resolved] : cases)
        EXPECT_EQ(ResolveEnvVarReferences(text, known_folders), resolved);
}

TEST(UserInfos, ComeFromThePasswordDatabase)
{
    EXPECT_EQ(get_user_infos(u"root"_s).value().uid, 0u);
    EXPECT_EQ(get_user_infos().value().uid, ::getuid());
    EXPECT_FALSE(get_user_infos(u"nobody_here"_s));
}

/*
 * Checks how titles of any kind become names that a file system or disc accepts. media_file_path
 * turns a title and an extension into a path in a given folder; the MakeValid functions clean a
 * single name or each part of a path. Characters with a meaning in paths are replaced by
 * look-alikes or removed, and long names are cut between characters.
 */
#include "core/paths/known_folders.h"
#include "core/paths/new_names.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

#include <stdexcept>

using namespace Qt::StringLiterals;
using namespace TPath;

using MediaFilePath = Files;

TEST_F(MediaFilePath, EveryTitleBecomesOneFileInTheFolder)
{
    // The titles try to leave the folder through slashes, parent steps, home signs, variables and
    // HTML entities. Others are empty, hold zeros or half a surrogate pair, or are far too long.
    const QString titles[] = {
        u"~/../%HOME%/"_s + QString(u"日本語の動画"_s).repeated(34) + u"/.."_s,
        u"/etc/passwd"_s,
        u"../../up"_s,
        u" ~root"_s,
        u"\1~root/up"_s,
        u"&#47;&#46;&#46;&#47;a &amp; b"_s,
        u"."_s,
        u" .. "_s,
        u""_s,
        u"one\0two\nthree"_s,
        u"-rf *"_s,
        u"half a character \xD83D"_s,
        QString(u"👨‍👩‍👧"_s).repeated(50),
        QString(300, u'a'),
    };
    QStringList names;
    for (const QString &title : titles) {
        const QString file = media_file_path(path(), title, u".mp4");
        // This has to stop the test, or put() would write outside the fixture's folder.
        ASSERT_EQ(ExtractDirectory(file), path());
        put(file, "film");
        names += ExtractFileName(file);
        EXPECT_TRUE(names.last().endsWith(u".mp4"));
        // 255 bytes is the usual limit for a file name on Linux, and it counts UTF-8 bytes, not
        // characters.
        EXPECT_LE(names.last().toUtf8().size(), 255);
    }
    names.sort();
    // Titles that come out alike share one file, so the folder lists their name once.
    names.removeDuplicates();
    EXPECT_EQ(names_in(path()), names);
}

TEST(MediaName, ReadsWell)
{
    // Entities are decoded before characters are replaced, so &amp; ends as a wide ampersand. The
    // extension may come without its dot and is cleaned as well; a title of nothing but dots
    // becomes "untitled".
    const struct {
        QString title, extension, name;
    } cases[] = {
        {u"Tom &amp; Jerry: 1/2"_s, u".mp4"_s, u"Tom ＆ Jerry： 1／2.mp4"_s},
        {u"~50% or %HOME%..."_s, u"mkv"_s, u"～50％ or ％HOME％.mkv"_s},
        {u"a"_s, u""_s, u"a"_s},
        {u"a"_s, u"mp4/../b"_s, u"a.mp4／．．／b"_s},
        {u"..."_s, u"mp4"_s, u"untitled.mp4"_s},
    };
    for (const auto &[title, extension, name] : cases)
        EXPECT_EQ(media_file_path(u"~/films", title, extension),
                  GetSpecialFolderName(Tknown_folder::KF_USER_ROOT) + u"/films/"_s + name);
}

TEST(MediaName, KeepsAFolderThatCanNotBe)
{
    // The unknown user can't be expanded; the path keeps its text and nothing is thrown.
    EXPECT_EQ(media_file_path(u"~nobody_here/films", u"a", u"mp4"), u"~nobody_here/films/a.mp4");
}

TEST(MakeValidFileNameOnly, KeepsWhatTellsLongTitlesApart)
{
    // The whole title has 82 * 3 + 8 = 254 bytes and must shrink to 200. The cut falls in the
    // middle, because the episode number at the end tells titles apart.
    const QString title(82, u'話');
    const QString episode = MakeValidFileNameOnly(title + u"第12話"_s);
    EXPECT_TRUE(episode.startsWith(title.first(60)) && episode.endsWith(u"第12話"_s)) << qPrintable(episode);
    EXPECT_LE(episode.toUtf8().size(), 200);
    // Cleaning a clean name must change nothing, so that a stored name is found again.
    EXPECT_EQ(MakeValidFileNameOnly(episode), episode);
    const QString next = SuggestNewFileName(episode, true);
    EXPECT_TRUE(next.endsWith(u"第12話(1)"_s)) << qPrintable(next);
    EXPECT_EQ(MakeValidFileNameOnly(next), next) << "or it would be taken for another";
    EXPECT_EQ(MakeValidFileNameOnly(u"A season of many episodes 12"_s, 12), u"A season 12"_s);
}

TEST(MakeValidFileNameOnly, CutsBetweenCharacters)
{
    EXPECT_EQ(MakeValidFileNameOnly(u"a/b.c", 0, false), u"a／b﹒c");
    EXPECT_EQ(MakeValidFileNameOnly(u"abc", 2), u"ab");
    // The emoji takes two UTF-16 units; a cut after the second unit would halve it, so it goes
    // entirely.
    EXPECT_EQ(MakeValidFileNameOnly(u"a😀b", 2), u"a");
    // 199 + 2 bytes exceed the limit of 200 by one, so the whole é is dropped.
    EXPECT_EQ(MakeValidFileNameOnly(QString(199, u'a') + u"é"_s), QString(199, u'a'));
    EXPECT_EQ(HomoglyphCandidateIndex(u"abc."), 3);
    EXPECT_EQ(HomoglyphCandidateIndex(u""), -1);
}

TEST(MakeValidName, KeepsTheRulesOfTheDisc)
{
    using enum TPathCharset;
    EXPECT_EQ(MakeValidName(u"a?b", false, pcsFileSystem, u'_'), u"a_b");
    EXPECT_EQ(MakeValidName(u"a?b", false), u"ab");
    // Eight characters, a dot and three more are the limit: the inner dot becomes an underscore
    // and WEBM loses its last letter.
    EXPECT_EQ(MakeValidName(u"my.clip.webm", false, pcsISO9960_1), u"MY_CLIP.WEB");
    EXPECT_EQ(MakeValidName(u"holiday.film", true, pcsISO9960_1).size(), 8);
    // The titles differ only after their eighth character, so plain cutting would make them equal.
    EXPECT_NE(MakeValidName(u"holidays 1.mp4", false, pcsISO9960_1),
              MakeValidName(u"holidays 2.mp4", false, pcsISO9960_1));
    EXPECT_EQ(MakeValidName(QString(40, u'a') + u".webm"_s, false, pcsISO9960_2).size(), 31);
    // The extension survives the cut: 106 + 4 = 110 characters.
    EXPECT_EQ(MakeValidName(QString(200, u'a') + u".mp4"_s, false, pcsJOLIET),
              QString(106, u'a') + u".mp4"_s);
    EXPECT_THROW(MakeValidName(u"a", false, pcsDOS), std::logic_error);
    EXPECT_EQ(MakeValidPath(u"/a?/*/b|c.mp4"), u"/a/bc.mp4");
}

TEST(MakeValidPath, CutsEachPart)
{
    // arg() fills both places, and each part is cut to 250 by itself, not the path as a whole.
    const QString path = u"/%1/b/%1"_s;
    EXPECT_EQ(MakeValidPath(path.arg(QString(300, u'a'))), path.arg(QString(250, u'a')));
}

TEST(MakeValidPath, MakesNoStepOutOfAName)
{
    // Without its question mark the part would read ".." and lead out of /a, so it is dropped. A
    // ".." that was there from the start stays, as the next check shows.
    EXPECT_EQ(MakeValidPath(u"/a/.?./b"), u"/a/b"_s);
    EXPECT_EQ(MakeValidPath(u"../a?"), u"../a"_s);
}

/*
 * Checks that files of DVDs and Blu-ray discs are recognised by their names, and that the disc's
 * folder and the parts of its film are found from a path inside it.
 */
#include "core/paths/disc_structures.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

using namespace Qt::StringLiterals;
using namespace TPath;

using DiscStructures = Files;

TEST(DiscNames, AreInCapitals)
{
    EXPECT_TRUE(IsDVDVideoFile(u"/m/VTS_01_1.VOB"));
    EXPECT_TRUE(IsDVDVideoFile(u"VIDEO_TS.IFO"));
    EXPECT_FALSE(IsDVDVideoFile(u"/m/vts_01_1.vob"));
    EXPECT_TRUE(IsClipInformationFile(u"/m/00001.clpi"));
    // The name needs five digits, and this one has four.
    EXPECT_FALSE(IsClipInformationFile(u"/m/0001.clpi"));
}

TEST_F(DiscStructures, AreFoundFromBelow)
{
    QDir().mkpath(path(u"dvd/VIDEO_TS"_s));
    QDir().mkpath(path(u"bd/BDMV/STREAM"_s));
    // Part 3 is left out on purpose: a set ends at the first gap, so part 4 must not appear in it.
    for (const QString &file :
         {u"VIDEO_TS.IFO"_s, u"VTS_01_0.IFO"_s, u"VTS_01_1.VOB"_s, u"VTS_01_2.VOB"_s, u"VTS_01_4.VOB"_s})
        put(path(u"dvd/VIDEO_TS/"_s + file), "");
    put(path(u"bd/BDMV/index.bdmv"_s), "");
    put(path(u"bd/BDMV/MovieObject.bdmv"_s), "");

    const QString folder = path(u"dvd/VIDEO_TS"_s);
    const QStringList film = {folder + u"/VTS_01_1.VOB"_s, folder + u"/VTS_01_2.VOB"_s};
    // The name is given in small letters, but the result has the names as they are on disk.
    EXPECT_EQ(DVDGetVobSet(folder + u"/vts_01_2.vob"_s), film);
    // Number 0 is not a part of the film, so the name comes back alone.
    EXPECT_EQ(DVDGetVobSet(u"VTS_01_0.VOB"), QStringList(u"VTS_01_0.VOB"_s));
    EXPECT_EQ(DVDBuildVobSet(path(u"dvd"_s), 1), film);
    EXPECT_EQ(DVDGetVobSet(film[0] + u"x"_s), QStringList());
    // Title set 0 has a single file with a fixed name, which is returned although it was not
    // created here.
    EXPECT_EQ(DVDBuildVobSet(path(u"dvd"_s), 0), QStringList({folder + u"/VIDEO_TS.VOB"_s}));

    EXPECT_EQ(IsDVDPathLikely(film[0]), path(u"dvd"_s));
    EXPECT_EQ(IsBDPathLikely(path(u"bd/BDMV/STREAM"_s)), path(u"bd"_s));
    EXPECT_EQ(IsBDPathLikely(film[0]), std::nullopt);
}

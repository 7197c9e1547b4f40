/*
 * Tests a row of files that together hold one run of bytes: how their names are found or made up
 * from a single name, and how reading, seeking and writing pass from one file to the next.
 * TFileCluster keeps the files in order with their sizes, and the streams use it to turn a
 * position in the whole into a place in one file. The sizes it keeps can differ from those on
 * disk, which Check detects and Check_and_fix settles.
 */
#include "core/files/file_cluster_stream.h"
#include "tests/core/files/fixture.h"

using namespace Qt::StringLiterals;

namespace {

class FileCluster : public Files {
protected:
    QStringList names(const TFileCluster &cluster) const
    {
        QStringList names;
        for (const TFileAtom &file : cluster.files())
            names += QDir(path()).relativeFilePath(cluster.path_of(file));
        return names;
    }
};

} // namespace

TEST_F(FileCluster, EachKindFindsItsParts)
{
    // a.004 is absent, so the series has to end at a.003 although a.005 exists. b.ts and d.avi
    // both have a .001 beside them, but only b.ts takes it as its part.
    for (const QString &name : {u"a.001"_s, u"a.002"_s, u"a.003"_s, u"a.005"_s, u"b.ts"_s, u"b.ts.001"_s,
                                u"c.zip"_s, u"c.z00"_s, u"c.z01"_s, u"d.avi"_s, u"d.avi.001"_s,
                                u"VIDEO_TS.VOB"_s, u"VTS_01_0.VOB"_s, u"VTS_01_1.VOB"_s, u"VTS_01_2.VOB"_s})
        put(path(name), "part");

    using Cluster = TFileCluster;
    const auto build = [&](const QString &name) { return names(Cluster::BuildCluster(path(name))); };
    EXPECT_EQ(build(u"a.001"_s), (QStringList{u"a.001"_s, u"a.002"_s, u"a.003"_s}));
    EXPECT_EQ(build(u"b.ts"_s), (QStringList{u"b.ts"_s, u"b.ts.001"_s}));
    EXPECT_EQ(build(u"d.avi"_s), (QStringList{u"d.avi"_s}));
    EXPECT_EQ(build(u"VTS_01_1.VOB"_s), (QStringList{u"VTS_01_1.VOB"_s, u"VTS_01_2.VOB"_s}));
    EXPECT_EQ(build(u"VTS_01_0.VOB"_s), (QStringList{u"VTS_01_0.VOB"_s}));
    EXPECT_EQ(build(u"VIDEO_TS.VOB"_s), (QStringList{u"VIDEO_TS.VOB"_s}));
    // With true, a numbered part leads to file 0 of its set, which on a DVD holds the menu, and
    // not to parts 1 and 2.
    EXPECT_EQ(names(Cluster::BuildVobSetReaderCluster(path(u"VTS_01_2.VOB"_s), true)),
              QStringList{u"VTS_01_0.VOB"_s});
    EXPECT_EQ(names(Cluster::BuildSpannedReaderFileCluster(path(u"c.zip"_s))),
              (QStringList{u"c.zip"_s, u"c.z00"_s, u"c.z01"_s}));
    // The writer clusters name files that do not exist yet.
    EXPECT_EQ(names(Cluster::BuildSpannedWriterFileCluster(path(u"e.zip"_s), 3, 10)),
              (QStringList{u"e.zip"_s, u"e00.zip"_s, u"e01.zip"_s}));
    EXPECT_EQ(names(Cluster::BuildVobWriterCluster(path(), 3)).last(), u"VTS_03_9.VOB"_s);
}

TEST_F(FileCluster, WritesAndReadsAcrossItsFiles)
{
    // 25 bytes in files of 10 fill a.zip and a00.zip and leave 5 for a01.zip.
    const QByteArray bytes = "0123456789abcdefghijklmno";
    const auto cluster =
        std::make_shared<TFileCluster>(TFileCluster::BuildSpannedWriterFileCluster(path(u"a.zip"_s), 3, 10));
    {
        auto stream = TFileClusterStream::CreateSpannedWriterStream(path(u"a.zip"_s), bytes.size(), 10);
        EXPECT_EQ(stream.write(bytes), bytes.size());
        EXPECT_TRUE(stream.seek(8));
        // 89 ends the first file and ab begins the second.
        EXPECT_EQ(stream.read(4), "89ab");
        EXPECT_TRUE(stream.seek(25) && stream.write("pq") == 2);
        // The two extra bytes made the third file 7 long; cutting it to 5 brings the total back to
        // 10 + 10 + 5.
        EXPECT_TRUE(stream.set_file_size(2, 5));
        EXPECT_EQ(stream.size(), bytes.size());
    }
    EXPECT_EQ(content(path(u"a01.zip"_s)), "klmno");

    // This cluster was planned with three files of 10 bytes, but the last one has 5 on disk.
    EXPECT_FALSE(cluster->Check());
    cluster->Check_and_fix();
    EXPECT_TRUE(cluster->Check());
    for (const bool use_cache : {true, false}) {
        TFileClusterStream stream(cluster, QIODevice::ReadOnly, use_cache);
        EXPECT_EQ(stream.readAll(), bytes);
        // Position 19 is the last byte of the second file, so the read crosses into the third.
        EXPECT_TRUE(stream.seek(19));
        EXPECT_EQ(stream.read(100), "jklmno");
    }
}

TEST_F(FileCluster, AMissingFileIsNamed)
{
    put(path(u"a"_s), "first");
    put(path(u"b"_s), "second");
    const auto cluster = std::make_shared<TFileCluster>(QStringList{path(u"a"_s), path(u"b"_s)});
    QFile::remove(path(u"b"_s));
    EXPECT_FALSE(cluster->Exists());
    const TFileClusterStream stream(cluster, QIODevice::ReadOnly);
    EXPECT_FALSE(stream.isOpen());
    EXPECT_TRUE(stream.errorString().contains(path(u"b"_s)));
    // One file is reported, and the total falls to the 5 bytes of a.
    EXPECT_EQ(cluster->Check_and_fix().size(), 1);
    EXPECT_EQ(cluster->size(), 5);
    EXPECT_TRUE(cluster->Delete());
    EXPECT_EQ(names_in(path()), QStringList());
}

TEST_F(FileCluster, KeepsItsFilesInOrderWithinItsFolder)
{
    put(path(u"a"_s), "12");
    put(path(u"b"_s), "345");
    put(path(u"c"_s), "6");
    {
        TFileCluster cluster({u"a"_s, path(u"c"_s)}, 0, path());
        cluster.InsertFileAtom(1, u"b"_s);
        EXPECT_EQ(cluster.Get_FileList(true), (QStringList{u"a,2"_s, u"b,3"_s, u"c,1"_s}));
        // With sizes 2, 3 and 1 the files start at 0, 2 and 5, and 6 is already past the end.
        for (const auto &[position, index] :
             {std::pair(-1, -1), std::pair(2, 1), std::pair(5, 2), std::pair(6, -1)})
            EXPECT_EQ(cluster.IndexAtPos(position), index) << position;
        cluster.RemoveFileAtom(0);
        // Without a, b covers positions 0 to 2 and c moves up to 3.
        EXPECT_EQ(cluster.IndexAtPos(3), 1);

        TFileClusterVoidStream measure(cluster);
        measure.seek(100);
        measure.write("more");
        // b and c hold 4 bytes. The seek to 100 gets no further than this end, so the 4 bytes of
        // the text make it 8.
        EXPECT_EQ(measure.size(), 8);
        // Only b and c are deleted with the cluster, as a was taken out of it before.
        cluster.DeleteOnDestroy = true;
    }
    EXPECT_EQ(names_in(path()), QStringList{u"a"_s});
}

TEST_F(FileCluster, ToleratesSoManyErrors)
{
    const auto cluster = std::make_shared<TFileCluster>(QStringList{u"/proc/self/mem"_s}); // unreadable at 0
    // The file reports a size of 0, so the 10 set here disagrees with the disk, and the stream
    // opens only once NoSizeCheck is set.
    cluster->set_file_size(0, 10);
    EXPECT_FALSE(TFileClusterStream(cluster, QIODevice::ReadOnly).isOpen());
    cluster->NoSizeCheck = true;
    TFileClusterStream stream(cluster, QIODevice::ReadOnly);
    QList<int> errors;
    stream.tolerate_errors(1, [&](int error, int) { errors += error; });

    char byte;
    // The first failure uses up the one tolerated error and is passed to the callback; the second
    // marks the stream as corrupted and is not passed on.
    EXPECT_EQ(stream.read(&byte, 1), -1);
    EXPECT_FALSE(stream.corrupted());
    EXPECT_EQ(stream.read(&byte, 1), -1);
    EXPECT_TRUE(stream.corrupted());
    EXPECT_EQ(errors, QList<int>{EIO});
}

#pragma once

#include <QStringList>

// One of several files that make one long stream.
struct TFileAtom {
    QString path;
    qint64 cluster_offset = 0;
    qint64 size = 0;
    qint64 max_size = 0; // from there on, the next file is written
};

// The parts of a DVD title, of a split file or of a spanned archive, in order. The builders for readers take
// the parts that exist.
struct TFileCluster {
    QList<TFileAtom> files;

    TFileCluster() = default;
    explicit TFileCluster(const QStringList &paths, qint64 max_size = 0);
    void AddFileAtom(const QString &path, qint64 max_size = 0);

    static TFileCluster BuildCluster(const QString &first_file);         // by its extension
    static TFileCluster BuildTsReaderCluster(const QString &first_file); // a.ts a.ts.001, or a.001 a.002
    static TFileCluster BuildVobReaderCluster(const QString &vob_file);  // VTS_01_1.VOB VTS_01_2.VOB
    static TFileCluster BuildVobWriterCluster(const QString &folder, int titleset_number, bool menu = false);
    static TFileCluster BuildSpannedReaderFileCluster(const QString &base_name); // a.zip a.z00 a.z01
    static TFileCluster BuildSpannedWriterFileCluster(const QString &base_name, int file_count,
                                                      qint64 base_size); // a.zip a00.zip a01.zip

    qint64 size() const;
    QStringList Check_and_fix(); // takes the sizes that the files have now, and tells what changed
    bool Delete() const;
};

#pragma once

#include <QStringList>

#include <algorithm>

// One of several files that make one long stream.
struct TFileAtom {
    QString name; // absolute, or within the cluster's folder
    qint64 cluster_offset = 0;
    qint64 size = 0;
    qint64 size_limit = 0;

    qint64 max_size() const { return std::max(size, size_limit); } // from there on, the next file is written
};

// The parts of a DVD title, of a split file or of a spanned archive, in order. The builders for readers take
// the parts that exist.
class TFileCluster {
public:
    static constexpr qint64 vob_size_limit = 0x3FFF8000;

    explicit TFileCluster(const QStringList &paths = {}, qint64 size_limit = 0, const QString &base_dir = {});
    TFileCluster(TFileCluster &&) = default;
    ~TFileCluster();

    static TFileCluster BuildCluster(const QString &first_file);         // by its extension
    static TFileCluster BuildTsReaderCluster(const QString &first_file); // a.ts a.ts.001, or a.001 a.002
    static TFileCluster BuildVobReaderCluster(const QString &vob_file);  // VTS_01_1.VOB VTS_01_2.VOB
    static TFileCluster BuildVobSetReaderCluster(const QString &file_of_set, bool menu);
    static TFileCluster BuildVobWriterCluster(const QString &folder, int titleset_number, bool menu = false);
    static TFileCluster BuildSpannedReaderFileCluster(const QString &base_name); // a.zip a.z00 a.z01
    static TFileCluster BuildSpannedWriterFileCluster(const QString &base_name, int file_count,
                                                      qint64 base_size); // a.zip a00.zip a01.zip

    void AddFileAtom(const QString &path, qint64 size_limit = 0);
    void InsertFileAtom(qsizetype index, const QString &path, qint64 size_limit = 0);
    void RemoveFileAtom(qsizetype index);             // the file stays
    void set_file_size(qsizetype index, qint64 size); // as the cluster knows it

    const QList<TFileAtom> &files() const { return files_; }
    QString path_of(const TFileAtom &file) const;
    QString GetBaseDir() const; // without one, the folder of the first file; ends with "/"
    QStringList Get_FileList(bool with_size) const; // "name" or "name,size"
    qsizetype IndexAtPos(qint64 position) const;    // -1 where no file holds it
    qint64 size() const;

    bool Exists() const;         // every file
    bool Check() const;          // with the size that the cluster knows
    QStringList Check_and_fix(); // takes the sizes that the files have now, and tells what changed
    bool Delete_File(qsizetype index);
    bool Delete(); // every file

    bool DeleteOnDestroy = false;
    bool NoSizeCheck = false; // files may be read although their sizes have changed

private:
    void update_offsets();

    QString base_dir_; // empty, or ends with "/"
    QList<TFileAtom> files_;
};

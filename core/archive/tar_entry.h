#pragma once

#include <QDateTime>
#include <QHash>
#include <QMap>

#include <deque>
#include <functional>
#include <memory>

class QIODevice;

constexpr qint64 tar_block_size = 512;

enum class ETarFileType : quint8 {
    tarfiletype_unknown,
    tarfiletype_regular,
    tarfiletype_hardlink,
    tarfiletype_symlink,
    tarfiletype_chardevice,
    tarfiletype_blockdevice,
    tarfiletype_directory,
    tarfiletype_pipe,
    tarfiletype_contfile,
    tarfiletype_gnu_dumpdir,
    tarfiletype_gnu_longlink,
    tarfiletype_gnu_longname,
    tarfiletype_gnu_multivol,
    tarfiletype_gnu_sparse,
    tarfiletype_gnu_volhdr,
    tarfiletype_pax_extended,
    tarfiletype_pax_global,
    tarfiletype_sol_extended
};

// One member of a tar archive. Names are bytes, as the archive and the file system have them.
struct TTarBallItem {
    QByteArray archive_path;
    ETarFileType file_type = ETarFileType::tarfiletype_regular;
    qint64 size = 0;
    QByteArray link_name = {};
    quint32 mode = 0666;
    quint32 uid = 0;
    quint32 gid = 0;
    QByteArray user_name = {};
    QByteArray group_name = {};
    QDateTime mtime = {};
    QDateTime ctime = {}; // when the file was made
    QDateTime atime = {};
    QMap<QByteArray, QByteArray> Metadata = {}; // further PAX records

    // For a writer, where the content comes from: this file, or else these bytes. A reader notes where it
    // went.
    QString local_path = {};
    QByteArray data = {};

    // Its place in the archive, once it was read or written.
    qint64 header_start = -1;
    qint64 headers_size = 0;

    bool is_directory() const { return file_type == ETarFileType::tarfiletype_directory; }
    QByteArray file_name() const; // "c/" of "a/b/c/"
    void set_exec_mode() { mode = 0755; }

    qint64 data_start() const { return header_start + headers_size; }
    qint64 padded_size() const; // of its content, in whole blocks
    qint64 next_header() const { return data_start() + padded_size(); }

    // Its content, as a window onto the archive that it was read from.
    std::unique_ptr<QIODevice> CreateReadStream(QIODevice &archive) const;
};

// The entries of an archive in their order, each path once. They stay where they are until Clear().
class TTarBallDict {
public:
    TTarBallItem *Add(const TTarBallItem &entry); // nothing when its path is there already
    TTarBallItem *Find(const QByteArray &archive_path);
    void Clear() { *this = {}; }

    int count() const { return int(items_.size()); }
    qint64 data_size() const { return data_size_; } // of the entries as they were added
    std::deque<TTarBallItem> &items() { return items_; }
    const std::deque<TTarBallItem> &items() const { return items_; }

private:
    std::deque<TTarBallItem> items_;
    QHash<QByteArray, int> indexes_;
    qint64 data_size_ = 0;
};

// How far the work on an archive has come; false cancels it.
using TExtractCB = std::function<bool(const TTarBallItem &entry, qint64 done, qint64 total)>;

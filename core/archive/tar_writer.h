#pragma once

#include "core/archive/tar_entry.h"

#include <optional>

struct TarDefaults {
    QString base_path = {}; // files that get no name are named as seen from here
    quint32 uid = 1000;
    quint32 gid = 1000;
    quint32 mode = 0777;
    QByteArray user_name = {};
    QByteArray group_name = {};
};

// Collects entries and writes them as a tar archive, in the order they came. Adding a folder and building
// take long, so they belong on a worker.
class TTarballWriter {
public:
    TarDefaults defaults; // for the entries to come

    // These give the new entry, which may be changed until the build. Nothing for a name that is taken or a
    // file that isn't there.
    TTarBallItem *add_data(const QByteArray &data, const QString &archive_name);
    TTarBallItem *add_text(const QString &text, const QString &archive_name);
    // A folder comes with the files and folders below it, but not with their symbolic links. `progress` hears
    // the count and the size so far.
    TTarBallItem *add_file(const QString &file_path, const QString &archive_name = {},
                           const TExtractCB &progress = {});
    void clear() { entries_.Clear(); }

    int count() const { return entries_.count(); }
    qint64 data_size() const { return entries_.data_size(); }
    qint64 total_size() const; // exactly what build() writes

    // The number of entries; or minus the place, from 1 on, of what could not be written, and error() tells
    // why. The archive's end counts as a place behind the last entry.
    int build(QIODevice &archive, const TExtractCB &progress = {});
    const QString &error() const { return error_; }

private:
    TTarBallItem new_entry(const QString &archive_name) const;
    std::optional<TTarBallItem> entry_for_file(const QString &file_path, const QString &archive_name) const;
    bool add_tree(const QString &file_path, const QString &archive_name, const TExtractCB &progress);

    TTarBallDict entries_;
    QString error_;
};

#pragma once

#include "core/paths/file_information.h"

#include <QMap>
#include <QStringList>

#include <dirent.h>

#include <functional>
#include <memory>

// Lists one folder, entry by entry, without "." and "..". An entry costs no system call of its own, unless
// what is asked for (a size, a time, an owner) needs it.
class TDirWalkthrough {
public:
    // With `all_dir`, folders and links to folders are listed whatever the mask says.
    TDirWalkthrough(QStringView path, ENodeInfos infos, QStringView mask = {}, bool all_dir = false);

    // False at the end, and where the folder can't be read. An entry that can't be read is still listed, with
    // its `error_code`.
    bool next(TPathInformation &entry);

    ENodeInfos infos_req() const { return infos_; }
    void set_infos_req(ENodeInfos infos) { infos_ = infos; } // from the next entry on

    int last_error() const { return last_error_; } // ENOENT at the end
    const QString &base_path() const { return base_path_; }
    QString mask() const;
    QString last_dir() const; // the name of the folder

private:
    struct Close {
        void operator()(DIR *folder) const { ::closedir(folder); }
    };

    bool is_listed(const dirent &found) const;
    void fill(TPathInformation &entry, const dirent &found) const;

    QString base_path_; // ends with "/"
    QByteArray mask_;
    ENodeInfos infos_;
    bool all_dir_;
    std::unique_ptr<DIR, Close> folder_;
    int last_error_ = 0;
};

// Whether a name fits a mask with * and ?; an empty one fits all. With `use_regex`, brackets are no sets.
using IMaskMatcher = std::function<bool(const QString &name)>;
IMaskMatcher new_mask_matcher(const QString &mask, bool use_regex);

// The folders that a walk has been in, so that links can't lead it in circles. A folder is recognised under
// whatever name it is reached.
class TDupeCheckList {
public:
    bool find_or_add(QStringView path); // true when it was there already
    void Clear() { paths_.clear(); }
    qsizetype count() const { return paths_.size(); }
    QStringList getlist() const { return paths_.values(); }

private:
    QMap<std::pair<quint64, quint64>, QString> paths_; // by volume and file
};

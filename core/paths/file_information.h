#pragma once

#include "core/paths/file_attributes.h"
#include "core/paths/path_types.h"

#include <QDateTime>

// What one system call tells of a path.
inline constexpr ENodeInfos infos_of_status = {
    ENodeInfo::ninf_size,           ENodeInfo::ninf_attribs,        ENodeInfo::ninf_access,
    ENodeInfo::ninf_fileid,         ENodeInfo::ninf_volumeid,       ENodeInfo::ninf_allocsize,
    ENodeInfo::ninf_nblink,         ENodeInfo::ninf_userid,         ENodeInfo::ninf_groupid,
    ENodeInfo::ninf_creationtime,   ENodeInfo::ninf_lastaccesstime, ENodeInfo::ninf_lastwritetime,
    ENodeInfo::ninf_lastchangetime,
};

// What is known of one path; `Available` says which fields are filled.
struct TPathInformation {
    ENodeInfos Available;
    QString Path;
    QString Name;
    QString Target; // of a symbolic link, made absolute
    TFileAttributes Attributes;
    quint64 Size = 0;
    quint64 AllocationSize = 0;
    quint64 VolumeID = 0;
    quint64 FileID = 0; // unique within its volume
    quint32 NbLinks = 0;
    quint32 UserID = 0;
    quint32 GroupID = 0;
    // In universal time: a local time costs more than reading the file's status. Show toLocalTime().
    QDateTime CreationTime;
    QDateTime LastAccessTime;
    QDateTime LastWriteTime;
    QDateTime LastChangeTime; // of the file's status
    int error_code = 0;       // the system's error number, when something asked for is missing

    // Fills what is asked for and not yet there, from `Path`; true when all of it is there afterwards.
    bool complete(ENodeInfos infos, bool follow_link = true);

    // The same, throwing EPathException where something stays missing.
    const TPathInformation &require(ENodeInfos infos);

    // All that one system call tells, of a path or of a name in an open folder.
    bool read_status(int folder, const char *name, bool follow_link);
};

namespace TPath {

// `error_code` tells what went wrong.
TPathInformation GetInfos(QStringView path, ENodeInfos infos, bool follow_link = true);

} // namespace TPath

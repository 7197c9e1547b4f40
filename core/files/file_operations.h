#pragma once

#include "core/paths/file_attributes.h"
#include "core/paths/path_types.h"
#include "core/streams/whole_stream.h"

#include <QStringView>

// Whole files: deleting, copying, moving. Functions that end in _err answer with the system's error number,
// 0 for success.
namespace TFile {

// A missing file counts as deleted. While the file is busy or access to it denied, it is tried again until
// the time is over. Without a time it is tried once, and a missing file is an error.
int Delete_err(QStringView path, quint32 timeout_ms);
inline bool Delete(QStringView path, quint32 timeout_ms)
{
    return Delete_err(path, timeout_ms) == 0;
}

struct CopyOptions {
    bool fail_if_exist = false;
    bool preserve_time = true;
    bool preserve_attr = true;
    bool on_disk = false;                // waits until not even a power failure takes the copy back
    TCopyProgressCallback progress = {}; // may keep the copy waiting; false cancels it: ECANCELED
};

// The target appears when it is complete, and takes the place of an older one only then.
int Copy_err(QStringView source, QStringView target, const CopyOptions &options = {});
inline bool Copy(QStringView source, QStringView target, const CopyOptions &options = {})
{
    return Copy_err(source, target, options) == 0;
}

// Replaces an existing target. To another disk a file goes as a copy, and the source goes last.
int Rename_err(QStringView old_name, QStringView new_name, const TCopyProgressCallback &progress = {});
inline bool Rename(QStringView old_name, QStringView new_name, const TCopyProgressCallback &progress = {})
{
    return Rename_err(old_name, new_name, progress) == 0;
}

bool SetAttributes(QStringView path, TFileAttributes attributes, bool follow_link = true); // of a file only

// How to explain a failed delete or rename to the user.
ETouchResult errno_to_touch_result(int error);

} // namespace TFile

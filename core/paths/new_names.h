#pragma once

#include <QString>

#include <functional>

// Names that no file has yet.
namespace TPath {

// "clip.mp4" gives "clip(1).mp4", which gives "clip(2).mp4": the next one, or the next that is free.
QString SuggestNewFileName(QStringView path, bool new_filename_can_exist = false);
// The next one that is free as far as the caller knows, without a look at the disk.
QString next_free_name(QStringView path, const std::function<bool(const QString &path)> &is_taken);

QString GetRandomFileName(int length);

// A new empty file that only this user can open; an empty text when none could be made.
QString GetTempFileName(QStringView prefix, QStringView custom_folder = {}, bool can_exec = false);

} // namespace TPath

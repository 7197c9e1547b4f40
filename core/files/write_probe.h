#pragma once

#include "core/paths/path_types.h"

#include <QStringView>

namespace TPath {

// Proves that a folder, or a file in it, can be written, by writing there; missing folders are created.
// `min_size` bytes must be free. An existing file is only opened.
//
// Whoever asks the user about a failure calls again with the answer.
ETouchResult Touch(QStringView folder, QStringView file_name = {}, qint64 min_size = 0);
ETouchResult Touch_file(QStringView path, qint64 min_size = 0);

// The same for the target of a download, and for the ".part" beside it.
ETouchResult Touch_dl(QStringView path, qint64 min_size = 0);

// Whether a missing folder could be made, found out by writing where it would begin.
bool can_create_folder(const QString &path);

} // namespace TPath

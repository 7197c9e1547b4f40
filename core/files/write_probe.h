#pragma once

#include "core/paths/path_types.h"

#include <QString>

#include <functional>

// Told of a probe that failed; it may change the path, and answers whether to try again.
using ITouchResultNotify = std::function<bool(QString &path, ETouchResult result)>;

namespace TPath {

// Proves that a folder, or a file in it, can be written, by writing there; missing folders are created.
// `min_size` bytes must be free. An existing file is only opened.
ETouchResult Touch(QStringView folder, QStringView file_name = {}, qint64 min_size = 0);
ETouchResult Touch_file(QStringView path, qint64 min_size = 0);

// The same for the target of a download, and for the ".part" beside it.
ETouchResult Touch_dl(QStringView path, qint64 min_size = 0);

// These go on until a probe succeeds or `notify` gives up; the first argument follows it to where it tried
// last. They wait for its answer, so whoever asks the user takes those above and calls again.
ETouchResult Touch(QString &folder, QStringView file_name, qint64 min_size, const ITouchResultNotify &notify);
ETouchResult Touch_file(QString &path, qint64 min_size, const ITouchResultNotify &notify); // keeps its name
ETouchResult Touch_dl(QString &path, qint64 min_size, const ITouchResultNotify &notify);

// Whether a missing folder could be made, found out by writing where it would begin.
bool can_create_folder(const QString &path);

} // namespace TPath

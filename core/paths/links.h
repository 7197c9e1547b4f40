#pragma once

#include <QString>

namespace TPath {

// What stands in a symbolic link; empty, with the reason in errno, for anything else.
QString GetSymlinkTarget(QStringView path);
// Where a link leads, absolute; any other path leads to itself.
QString GetTarget(QStringView path);

QString GetFilenameByHandle(int descriptor); // empty for what has no name

} // namespace TPath

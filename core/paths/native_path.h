#pragma once

#include <QByteArray>
#include <QString>

namespace TPath {

// The absolute form: "~" and "~user" become home folders, a relative path starts at the current folder, and
// "//", "/./" and "/../" are folded. Throws EPathException for a user that doesn't exist.
QString Expand(QStringView path);

// The bytes that a system call takes for a path: every path goes to the system through here. Throws what
// Expand() throws, EPathTooLongException from 4096 bytes on, and EPathException for a zero character.
QByteArray native_path(QStringView path);
// The same for mere questions: an empty text, which names nothing, where native_path() throws.
QByteArray native_path_or_none(QStringView path);

// The text of a path that the system gave. Names on disk need not be valid UTF-8: native_path() turns the
// text back into exactly the same bytes, whatever they are.
QString path_text(QByteArrayView native);

} // namespace TPath

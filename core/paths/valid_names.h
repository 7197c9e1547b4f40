#pragma once

#include "core/paths/path_types.h"

#include <QString>

// File names out of any text.
namespace TPath {

// The file for a medium: directly inside the folder, whatever the title and the extension hold. The folder
// may begin with ~; the result is final.
QString media_file_path(QStringView folder, QStringView title, QStringView extension);

// As much of its start as fits, without cutting through what a reader sees as one character. A max_length
// above 0 counts UTF-16 units, here and below.
QString ShortenName(const QString &name, qsizetype bytes, qsizetype max_length = 0);

// As long as the name of a medium may be. A number at its end stays, also with a counter: "… 12(1)".
QString ShortenStem(const QString &name, qsizetype max_length = 0);

// A name without extension: characters that don't belong in a name become look-alikes, and what is too long
// is cut between two characters.
QString MakeValidFileNameOnly(QStringView source, qsizetype max_length = 0, bool full_width = true);
QChar HomoglyphForFileName(QChar character, bool full_width = true);
qsizetype HomoglyphCandidateIndex(QStringView source); // the first character with a look-alike, or -1

// A name that is nearly right already, by the rules of a file system or a disc: other characters become
// `replacement`, or vanish without one. Throws std::logic_error for pcsDOS.
QString MakeValidName(QStringView name, bool is_directory, TPathCharset charset = TPathCharset::pcsFileSystem,
                      QChar replacement = {}, qsizetype max_length = 0);
// The same for each part of a path.
QString MakeValidPath(QStringView path, TPathCharset charset = TPathCharset::pcsFileSystem);

} // namespace TPath

#pragma once

#include "core/paths/path_types.h"

#include <QString>

// Taking a path text apart. Extensions come and go with their dot: ".mp4".
namespace TPath {

// The dot of a name at which its extension starts: "a.tar.gz" has the extension ".tar.gz" or ".gz".
enum class Dot : quint8 { First, Last };

QString ExtractDirectory(QStringView path); // without the last "/"
QString ExtractFileName(QStringView path);
QString ExtractFileNameNoExtension(QStringView path, Dot dot = Dot::First);
QString ExtractExtension(QStringView path, Dot dot = Dot::First);

struct PathParts {
    TPathType type;
    QString directory; // ends with its "/"
    QString name;      // without extension
    QString extension;
};
// Throws EPathException for a ":" in the name, which looks like a list of paths.
PathParts Split(QStringView path, Dot dot = Dot::First);

QString ChangeExtension(QStringView path, QStringView extension, Dot dot = Dot::First);
QString ChangeFileName(QStringView path, QStringView name, Dot dot = Dot::First); // keeps the extension
QString PrefixFileName(QStringView path, QStringView prefix);
QString PostfixFileName(QStringView path, QStringView postfix, Dot dot = Dot::First); // before the extension

} // namespace TPath

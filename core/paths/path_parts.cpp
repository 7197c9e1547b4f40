/*
 * Cuts path texts at two indexes, the start of the name and the start of the extension, and
 * rebuilds them with a part replaced or inserted. Both indexes count from the start of the whole
 * path, and the extension never starts before the name, which keeps the slices between them valid.
 */
#include "core/paths/path_parts.h"

#include "core/paths/path_exception.h"
#include "core/paths/path_join.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;

namespace {

qsizetype name_start(QStringView path)
{
    return path.lastIndexOf(u'/') + 1;
}

// Where the extension starts, or the end of a path without one.
qsizetype extension_start(QStringView path, TPath::Dot dot)
{
    const qsizetype name = name_start(path);
    const qsizetype start = dot == TPath::Dot::First ? path.indexOf(u'.', name) : path.lastIndexOf(u'.');
    // A dot in a folder doesn't count: "/a.d/b" has its last dot at 2 and its name at 5, so the
    // extension is empty. In ".profile" the whole name is the extension.
    return start < name ? path.size() : start;
}

} // namespace

QString TPath::ExtractDirectory(QStringView path)
{
    // Both "a" and "/a" give an empty folder.
    return path.first(qMax(path.lastIndexOf(u'/'), 0)).toString();
}

QString TPath::ExtractFileName(QStringView path)
{
    return path.sliced(name_start(path)).toString();
}

QString TPath::ExtractFileNameNoExtension(QStringView path, Dot dot)
{
    return path.first(extension_start(path, dot)).sliced(name_start(path)).toString();
}

QString TPath::ExtractExtension(QStringView path, Dot dot)
{
    return path.sliced(extension_start(path, dot)).toString();
}

TPath::PathParts TPath::Split(QStringView path, Dot dot)
{
    const qsizetype name = name_start(path);
    const qsizetype extension = extension_start(path, dot);
    // A ":" in a folder passes, since the search starts at the name.
    if (path.indexOf(u':', name) >= 0)
        throw EPathException(u"Tpath.split don't support multiple path list"_s);
    return {GetPathType(path), path.first(name).toString(), path.sliced(name, extension - name).toString(),
            path.sliced(extension).toString()};
}

QString TPath::ChangeExtension(QStringView path, QStringView extension, Dot dot)
{
    return path.first(extension_start(path, dot)) % extension;
}

QString TPath::ChangeFileName(QStringView path, QStringView name, Dot dot)
{
    return path.first(name_start(path)) % name % path.sliced(extension_start(path, dot));
}

QString TPath::PrefixFileName(QStringView path, QStringView prefix)
{
    return path.toString().insert(name_start(path), prefix);
}

QString TPath::PostfixFileName(QStringView path, QStringView postfix, Dot dot)
{
    // "_1" put into "a.tar.gz" gives "a_1.tar.gz" with First and "a.tar_1.gz" with Last.
    return path.toString().insert(extension_start(path, dot), postfix);
}

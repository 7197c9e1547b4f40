/*
 * Joins, splits and folds path texts by their characters; the current folder is asked for in
 * Relativise() alone. Folding goes through SplitDirectories(), which turns a path into a list of
 * parts and cancels ".." against the part before it. The list has no mark for a leading "/", so
 * code that needs the root puts it back. Joining goes through Combine(), where an absolute second
 * path replaces the first.
 */
#include "core/paths/path_join.h"

#include <QDir>
#include <QRegularExpression>
#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

TPathType TPath::GetPathType(QStringView path)
{
    return path.startsWith(u'/') || path.startsWith(u'~') ? TPathType::pptAbsolute : TPathType::pptRelative;
}

bool TPath::IsPathAbsolute(QStringView path)
{
    return GetPathType(path) == TPathType::pptAbsolute;
}

bool TPath::IsPathRelative(QStringView path)
{
    return !IsPathAbsolute(path);
}

QString TPath::ExtractRoot(QStringView path)
{
    return IsPathAbsolute(path) ? u"/"_s : QString();
}

QString TPath::ExcludeTrailingPathDelimiter(QStringView path)
{
    while (path.endsWith(u'/'))
        path.chop(1);
    return path.toString();
}

QString TPath::IncludeTrailingPathDelimiter(QStringView path)
{
    return path.endsWith(u'/') ? path.toString() : path % u'/';
}

QString TPath::Combine(QStringView path1, QStringView path2)
{
    // Without the first test, an empty folder would gain a "/" and make a relative path absolute.
    if (path1.isEmpty() || IsPathAbsolute(path2))
        return path2.toString();
    if (path2.isEmpty())
        return path1.toString();
    return IncludeTrailingPathDelimiter(path1) % path2;
}

QString TPath::PathIn(QStringView folder, QStringView name)
{
    if (!folder.isEmpty())
        return IncludeTrailingPathDelimiter(folder) % name;
    return name.startsWith(u'~') ? u"./" % name : name.toString();
}

QString TPath::RemoveDirReferences(QStringView path)
{
    if (!path.contains(u"//") && !path.contains(u"./"))
        return path.toString();

    // What follows the last "/" is kept as it stands: "/a//.." gives "/a/..".
    const qsizetype name = path.lastIndexOf(u'/') + 1;
    QStringList directories = SplitDirectories(path.first(name));
    // A leading "./" stays, since "./~a" without it would mean a home folder.
    QString folded = path.startsWith(u'/') ? u"/"_s : path.startsWith(u"./") ? u"./"_s : QString();
    while (folded == u"/" && directories.value(0) == u"..")
        directories.removeFirst(); // nothing is above the root
    for (const QString &directory : directories)
        folded += directory + u'/';
    return folded % path.sliced(name);
}

QStringList TPath::SplitDirectories(QStringView path, QStringList before)
{
    for (QStringView segment : path.tokenize(u'/', Qt::SkipEmptyParts)) {
        // A ".." with no name before it is kept, so "../../a" keeps both steps.
        if (segment == u".." && !before.isEmpty() && before.last() != u"..")
            before.removeLast();
        else if (segment != u".")
            before += segment.toString();
    }
    return before;
}

QString TPath::CombineDirectories(const QStringList &directories, TPathType type)
{
    return (type == TPathType::pptAbsolute ? u"/"_s : QString()) + directories.join(u'/');
}

QString TPath::Relativise(QStringView path1, QStringView path2)
{
    if (IsPathRelative(path2))
        return path2.toString();
    const QStringList from = SplitDirectories(Combine(QDir::currentPath(), path1));
    const QStringList to = SplitDirectories(path2);
    // "/a/c/d" seen from "/a/b" shares a; the b left over gives one "..", and the result is
    // "../c/d". With nothing shared but the root, the absolute path comes back.
    const auto [from_rest, to_rest] = std::mismatch(from.begin(), from.end(), to.begin(), to.end());
    if (from_rest == from.begin())
        return path2.toString();
    QStringList steps(from.end() - from_rest, u".."_s);
    // A path below the folder gets "./" in front; the folder itself gives an empty text.
    if (steps.isEmpty() && to_rest != to.end())
        steps += u"."_s;
    return (steps + QStringList(to_rest, to.end())).join(u'/');
}

QStringList TPath::SplitSearchPath(QStringView list)
{
    // By convention an empty item in PATH means the current folder; skipping it keeps that folder
    // out.
    return list.toString().split(u':', Qt::SkipEmptyParts);
}

QStringList TPath::SplitPathList(QStringView list)
{
    QStringList items;
    for (QStringView item : list.tokenize(u':'))
        items += item.trimmed().toString();
    return items;
}

QString TPath::TrimNames(QStringView path)
{
    static const QRegularExpression around_separator(u" */[ /]*"_s);
    QString trimmed = path.toString().replace(around_separator, u"/"_s);
    while (trimmed.endsWith(u' '))
        trimmed.chop(1);
    return trimmed;
}

int TPath::GetPathDepht(QStringView path)
{
    int depth = 0;
    // "a/b/../c" counts 1 + 1 - 1 + 1 = 2, and "../.." gives -2.
    for (QStringView segment : path.tokenize(u'/', Qt::SkipEmptyParts))
        if (segment != u".")
            depth += segment == u".." ? -1 : 1;
    return depth;
}

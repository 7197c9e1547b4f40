#pragma once

#include "core/paths/path_types.h"

#include <QString>

// What a path text may hold, and how names compare.
namespace TPath {

inline constexpr qsizetype longest_path = 4096; // bytes

constexpr bool IsPathSeparatorChar(QChar character)
{
    return character == u'/';
}
constexpr bool IsWildcardChar(QChar character)
{
    return character == u'*' || character == u'?';
}
bool IsValidPathNameChar(QChar character);
bool IsValidFileNameChar(QChar character); // folders too
bool contain_wildcard(QStringView path);

// True for an empty text.
bool HasValidPathChars(QStringView path, bool allow_wildcards);
bool HasValidFileNameChars(QStringView name, bool allow_wildcards);
bool IsPathLengthValid(QStringView path);

// The same tests, throwing std::invalid_argument for a character and EPathException for the length.
void CheckPath(QStringView path, bool allow_wildcards);
void CheckFileName(QStringView name, bool allow_wildcards);
void CheckPathLength(QStringView path);

// Names differ by case. Extensions count from the last dot.
int CompareName(QStringView name1, QStringView name2);
bool SameName(QStringView name1, QStringView name2);
int CompareExtension(QStringView name1, QStringView name2);
bool SameExtension(QStringView name1, QStringView name2);

// The mask holds *, ? and sets such as [0-9].
bool is_matching(QStringView name, QStringView mask);

// For texts that show or store a command. Programs are started with lists of arguments, never through these.
QString QuoteParameter(QStringView parameter);
QString AsCommandLine(QStringView path);

} // namespace TPath

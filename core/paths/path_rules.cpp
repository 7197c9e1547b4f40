/*
 * Tests path and file name texts, compares names and extensions, and quotes texts for command
 * lines. The character tests that answer and those that throw both run through find_invalid(),
 * with the rule passed as a function, so a changed rule reaches both. Path rules let "/" and ":"
 * through, file name rules don't. Lengths are measured in UTF-8 bytes, not characters.
 */
#include "core/paths/path_rules.h"

#include "core/paths/path_exception.h"
#include "core/paths/path_parts.h"

#include <fnmatch.h>

#include <algorithm>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

using CharacterRule = bool (*)(QChar);

// The first character that breaks the rule, or -1.
qsizetype find_invalid(QStringView text, CharacterRule is_valid, bool allow_wildcards)
{
    // Wildcards break both rules by themselves, so allow_wildcards has to be asked in addition to
    // the rule.
    const auto found = std::ranges::find_if_not(text, [=](QChar character) {
        return is_valid(character) || (allow_wildcards && TPath::IsWildcardChar(character));
    });
    return found == text.end() ? -1 : found - text.begin();
}

void check(QStringView text, CharacterRule is_valid, bool allow_wildcards, QLatin1StringView what)
{
    const qsizetype position = find_invalid(text, is_valid, allow_wildcards);
    if (position < 0)
        return;
    const QChar character = text[position];
    // A blank or control character is given by its code alone; a bad "?" after "abc" is shown with
    // #63 and position 3.
    const QString shown = character > u' ' ? u"\"%1\" "_s.arg(character) : QString();
    throw std::invalid_argument(u"Invalid characters %1(#%2) in the %3 at position %4"_s.arg(shown)
                                    .arg(character.unicode())
                                    .arg(what)
                                    .arg(position)
                                    .toStdString());
}

} // namespace

bool TPath::IsValidPathNameChar(QChar character)
{
    return character >= u' ' && !QStringView(u"\"*<>?|").contains(character);
}

bool TPath::IsValidFileNameChar(QChar character)
{
    return IsValidPathNameChar(character) && character != u'/' && character != u':';
}

bool TPath::contain_wildcard(QStringView path)
{
    return std::ranges::any_of(path, IsWildcardChar);
}

bool TPath::HasValidPathChars(QStringView path, bool allow_wildcards)
{
    return find_invalid(path, IsValidPathNameChar, allow_wildcards) < 0;
}

bool TPath::HasValidFileNameChars(QStringView name, bool allow_wildcards)
{
    return find_invalid(name, IsValidFileNameChar, allow_wildcards) < 0;
}

void TPath::CheckPath(QStringView path, bool allow_wildcards)
{
    check(path, IsValidPathNameChar, allow_wildcards, "path"_L1);
}

void TPath::CheckFileName(QStringView name, bool allow_wildcards)
{
    check(name, IsValidFileNameChar, allow_wildcards, "file name"_L1);
}

bool TPath::IsPathLengthValid(QStringView path)
{
    // The text is measured unexpanded, so "~" counts as one byte.
    return path.toUtf8().size() <= longest_path;
}

void TPath::CheckPathLength(QStringView path)
{
    if (const qsizetype length = path.toUtf8().size(); length > longest_path)
        throw EPathException(u"Path is too long (actual %1, max %2)"_s.arg(length).arg(longest_path));
}

int TPath::CompareName(QStringView name1, QStringView name2)
{
    // Code units are compared, without regard to language: "B" comes before "a".
    return name1.compare(name2);
}

bool TPath::SameName(QStringView name1, QStringView name2)
{
    return name1 == name2;
}

int TPath::CompareExtension(QStringView name1, QStringView name2)
{
    return CompareName(ExtractExtension(name1, Dot::Last), ExtractExtension(name2, Dot::Last));
}

bool TPath::SameExtension(QStringView name1, QStringView name2)
{
    return CompareExtension(name1, name2) == 0;
}

bool TPath::is_matching(QStringView name, QStringView mask)
{
    // With no flags set, * also matches "/" and a leading dot. An error counts as no match.
    return ::fnmatch(mask.toUtf8(), name.toUtf8(), 0) == 0;
}

QString TPath::QuoteParameter(QStringView parameter)
{
    // A text already in quotes is left alone. The size test keeps a lone quote from serving as
    // both ends; it becomes four quotes.
    if (parameter.size() > 1 && parameter.startsWith(u'"') && parameter.endsWith(u'"'))
        return parameter.toString();
    // Inner quotes are doubled: a"b becomes "a""b".
    return u'"' + parameter.toString().replace(u'"', "\"\""_L1) + u'"';
}

QString TPath::AsCommandLine(QStringView path)
{
    return path.toString().replace(u' ', "\\ "_L1);
}

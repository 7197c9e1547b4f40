/*
 * Finds free file names by counting up, and creates temporary files. The counting functions share
 * one loop that asks a predicate whether a candidate is taken and ends with the first that isn't.
 * Such a name is merely a suggestion until the caller creates the file; GetTempFileName() instead
 * creates its file in the same step that picks the name.
 */
#include "core/paths/new_names.h"

#include "core/paths/file_system.h"
#include "core/paths/known_folders.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"

#include <QRandomGenerator>
#include <QRegularExpression>
#include <QStringBuilder>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

using namespace TPath;

QString next_name(QStringView path, bool has_our_number,
                  const std::function<bool(const QString &path)> &is_taken)
{
    // Nine digits at the most keep the number within an int. The character before the bracket may
    // not be a blank or "/", so "clip (2)" has no counter of ours.
    static const QRegularExpression counted(uR"(^(.*[^\s/])\(([1-9]\d{0,8})\)$)"_s,
                                            QRegularExpression::DotMatchesEverythingOption);
    const QString extension = ExtractExtension(path, Dot::Last);
    QString stem = path.chopped(extension.size()).toString();
    int count = 0;
    // A number is ours only in our own form and beside the file that it tells apart; a year is no count.
    const QRegularExpressionMatch match = counted.match(stem);
    // If the new name is free, next_free_name() makes "Film(2020)(1).mkv" of "Film(2020).mkv" when
    // "Film.mkv" isn't taken, and "Film(2021).mkv" when it is.
    if (match.hasMatch() && (has_our_number || is_taken(match.captured(1) + extension))) {
        count = match.captured(2).toInt();
        stem = match.captured(1);
    }
    const qsizetype name = stem.lastIndexOf(u'/') + 1;
    for (;;) {
        const QString counter = u'(' % QString::number(++count) % u')';
        QString candidate = stem.first(name) % ShortenStem(stem.sliced(name) % counter) % extension;
        if (!is_taken(candidate))
            return candidate;
    }
}

} // namespace

QString TPath::SuggestNewFileName(QStringView path, bool new_filename_can_exist)
{
    if (new_filename_can_exist)
        return next_name(path, true, [](const QString &) { return false; });
    return next_free_name(path, [](const QString &name) {
        return PathAttributes(name, false) != ESimplePathAttribute::spaNotAPath;
    });
}

QString TPath::next_free_name(QStringView path, const std::function<bool(const QString &path)> &is_taken)
{
    return next_name(path, false, is_taken);
}

QString TPath::GetRandomFileName(int length)
{
    constexpr QStringView characters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789abcdefghijklmnopqrstuvwxyz";
    QString name;
    while (name.size() < length)
        name += characters[QRandomGenerator::system()->bounded(characters.size())];
    return name;
}

QString TPath::GetTempFileName(QStringView prefix, QStringView custom_folder, bool can_exec)
{
    const QString temporary = GetSpecialFolderName(Tknown_folder::KF_TEMP);
    const QString pattern = prefix.toString() + u"XXXXXX"_s;
    QByteArray path =
        native_path_or_none(Combine(custom_folder.isEmpty() ? temporary : custom_folder, pattern));
    // mkostemp() writes the chosen name over the six X in this buffer. A path that couldn't be
    // converted is empty here, and is refused because the X are missing.
    const int descriptor = ::mkostemp(path.data(), O_CLOEXEC);
    if (descriptor < 0)
        return {};
    // mkostemp() grants no right to execute; when adding it fails, the file is removed again so
    // that none is left behind.
    const bool ready = !can_exec || ::fchmod(descriptor, S_IRWXU) == 0;
    ::close(descriptor);
    if (ready)
        return path_text(path);
    ::unlink(path);
    return {};
}

#include "core/paths/new_names.h"

#include "core/paths/file_system.h"
#include "core/paths/known_folders.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"

#include <QRandomGenerator>
#include <QRegularExpression>
#include <QStringBuilder>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

QString TPath::SuggestNewFileName(QStringView path, bool new_filename_can_exist)
{
    static const QRegularExpression counted(u"^((?:.*/)?[^/]*?\\()(\\d{1,9})(\\)\\.[^/]*)$"_s,
                                            QRegularExpression::DotMatchesEverythingOption);
    const QRegularExpressionMatch match = counted.match(path.toString());
    const QString extension = ExtractExtension(path, Dot::Last);
    const QString before = match.hasMatch() ? match.captured(1) : path.chopped(extension.size()) % u'(';
    const QString after = match.hasMatch() ? match.captured(3) : u')' + extension;
    for (int count = match.captured(2).toInt() + 1;; ++count) {
        QString candidate = before + QString::number(count) + after;
        if (new_filename_can_exist || PathAttributes(candidate, false) == ESimplePathAttribute::spaNotAPath)
            return candidate;
    }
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
    const int descriptor = ::mkostemp(path.data(), O_CLOEXEC);
    if (descriptor < 0)
        return {};
    const bool ready = !can_exec || ::fchmod(descriptor, S_IRWXU) == 0;
    ::close(descriptor);
    if (ready)
        return path_text(path);
    ::unlink(path);
    return {};
}

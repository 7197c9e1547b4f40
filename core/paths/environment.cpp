/*
 * Looks up named values and puts them into paths that contain "~" or %NAME%.
 * ResolveEnvVarReferences moves through the text from left to right, asks known_folder first if
 * allowed, then find_var, and never scans an inserted value again.
 */
#include "core/paths/environment.h"

#include "core/locale/translator.h"
#include "core/paths/known_folders.h"

#include <QStringBuilder>

std::optional<QString> TEnvironment::find_var(QStringView name)
{
    const QString key = name.trimmed().toString().toUpper();
    if (key == u"PROGRAMDATA")
        return TPath::GetSpecialFolderName(Tknown_folder::KF_USER_ROOT);
    if (key == u"APPDATA")
        return TPath::GetSpecialFolderName(Tknown_folder::KF_USER_APPDATA);
    if (key == u"TRANSLATIONS") {
        const QString folder = translations_folder();
        return folder.isEmpty() ? std::nullopt : std::optional(folder);
    }
    // A variable that is set but empty gives an empty string, not nullopt, so its reference is
    // replaced by nothing.
    const QByteArray native = key.toUtf8();
    return qEnvironmentVariableIsSet(native) ? std::optional(qEnvironmentVariable(native)) : std::nullopt;
}

QString TPath::ResolveEnvVarReferences(QStringView path, bool include_KF_Constants)
{
    QString resolved;
    if (path == u"~" || path.startsWith(u"~/")) {
        resolved = GetSpecialFolderName(Tknown_folder::KF_USER_ROOT);
        // Only the "~" is cut off; the slash after it stays and joins the home folder to the rest.
        path = path.sliced(1);
    }
    for (;;) {
        const qsizetype opening = path.indexOf(u'%');
        const qsizetype closing = opening < 0 ? -1 : path.indexOf(u'%', opening + 1);
        if (closing < 0)
            return resolved % path;
        const QStringView name = path.sliced(opening + 1, closing - opening - 1);
        const auto folder = include_KF_Constants ? known_folder(name) : std::nullopt;
        const auto value = folder ? GetSpecialFolderName(*folder) : TEnvironment::find_var(name);
        // "100% rock/50% pop/%HOME%" has more than one "%" that opens nothing.
        resolved += path.first(value ? opening : closing) % value.value_or(QString());
        // Without a value, the closing "%" stays in the path, as it may open the next name. In the
        // example above, " rock/50" and " pop/" fail in turn, and then HOME is found.
        path = path.sliced(value ? closing + 1 : closing);
    }
}

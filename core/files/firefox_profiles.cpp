#include "core/files/firefox_profiles.h"

#include "core/files/file_content.h"

#include <QDir>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

QStringList firefox_profiles()
{
    const QDir home = QDir::home();
    const QDir config(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation));
    // New profiles lie in the folder for settings; a packaged Firefox has a home of its own.
    const QDir places[] = {home.filePath(u".mozilla/firefox"_s), config.filePath(u"mozilla/firefox"_s),
                           home.filePath(u"snap/firefox/common/.mozilla/firefox"_s),
                           home.filePath(u".var/app/org.mozilla.firefox/.mozilla/firefox"_s),
                           home.filePath(u".var/app/org.mozilla.firefox/config/mozilla/firefox"_s)};
    QStringList profiles;
    for (const QDir &place : places)
        for (const QString &line : TFile::ReadTextFile(place.filePath(u"profiles.ini"_s)))
            if (line.startsWith("Path="_L1))
                profiles += QDir::cleanPath(place.absoluteFilePath(line.section(u'=', 1).trimmed()));
    profiles.removeDuplicates();
    return profiles;
}

/*
 * Maps the symbolic folder names used in settings to real paths. known_folder turns text into an
 * enumerator, and GetSpecialFolderName looks that up in three tables and then in a switch. Two of
 * the tables define a folder through others, so the function calls itself until it reaches a
 * standard folder or a case of the switch. The search path and the trash folder are built on its
 * answers.
 */
#include "core/paths/known_folders.h"

#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/user_infos.h"
#include "core/types/enum_names.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

using enum Tknown_folder;

QString home_folder()
{
    QString home = qEnvironmentVariable("HOME");
    // A HOME that is empty or just "~" names no real folder, so the user's record is asked
    // instead.
    if (!home.isEmpty() && home != u"~")
        return home;
    const auto user = get_user_infos();
    return user ? user->home_dir : QString();
}

// Whichever of the three comes last in the environment.
QString temporary_folder()
{
    QString folder = u"/tmp"_s;
    for (char **variable = environ; *variable; ++variable) {
        const QString entry = QString::fromUtf8(*variable);
        // Points behind the "=", so the name below includes it: "TMPDIR=/var/tmp" splits at 7 into
        // "TMPDIR=" and "/var/tmp". An entry without "=" gives 0 and an empty name, which matches
        // nothing.
        const qsizetype value = entry.indexOf(u'=') + 1;
        const QStringView name = QStringView(entry).first(value);
        // The size test has ruled out empty values, so they don't replace an earlier answer. The
        // loop goes on, which lets a later entry win.
        if (value < entry.size() && (name == u"TMPDIR=" || name == u"TMP=" || name == u"TEMP="))
            folder = entry.sliced(value);
    }
    return folder;
}

// The folders that Qt finds; these are also the ones that GetSpecialFolderName creates.
constexpr struct {
    Tknown_folder folder;
    QStandardPaths::StandardLocation location;
} standard_folders[] = {
    {KF_USER_DOCUMENTS, QStandardPaths::DocumentsLocation},
    {KF_USER_PICTURES, QStandardPaths::PicturesLocation},
    {KF_USER_MUSIC, QStandardPaths::MusicLocation},
    {KF_USER_VIDEOS, QStandardPaths::MoviesLocation},
    {KF_USER_DOWNLOADS, QStandardPaths::DownloadLocation},
    {KF_USER_DESKTOP, QStandardPaths::DesktopLocation},
    {KF_USER_APPDATA, QStandardPaths::GenericDataLocation},
    {KF_COMMON_ROOT, QStandardPaths::PublicShareLocation},
};

// The public folder names its parts as the user's own folders are named, in the user's language.
constexpr struct {
    Tknown_folder folder;
    Tknown_folder of_user;
} common_folders[] = {
    {KF_COMMON_DOCUMENTS, KF_USER_DOCUMENTS}, {KF_COMMON_PICTURES, KF_USER_PICTURES},
    {KF_COMMON_MUSICS, KF_USER_MUSIC},        {KF_COMMON_VIDEOS, KF_USER_VIDEOS},
    {KF_COMMON_DOWNLOADS, KF_USER_DOWNLOADS}, {KF_COMMON_DESKTOP, KF_USER_DESKTOP},
};

// Each row hangs a relative name below another folder, which may itself come from a table:
// KF_FONTS leads to KF_SYSTEM, then KF_ROOT, and ends as /usr/share/fonts. A new row must not lead
// back to itself, or the recursion would not end.
constexpr struct {
    Tknown_folder folder;
    Tknown_folder parent;
    QStringView name;
} sub_folders[] = {
    {KF_SYSTEM, KF_ROOT, u"usr/share"},
    {KF_FONTS, KF_SYSTEM, u"fonts"},
    {KF_PROGRAMFILES32, KF_ROOT, u"opt"},
    {KF_PROGRAMFILES64, KF_ROOT, u"opt"},
    {KF_DCIM, KF_COMMON_PICTURES, u""},
    {KF_USER_RINGTONES, KF_USER_MUSIC, u"Ringtones"},
    {KF_USER_PODCASTS, KF_USER_MUSIC, u"Podcasts"},
    {KF_USER_NOTIFICATIONS, KF_USER_MUSIC, u"Notifications"},
    {KF_USER_ALARMS, KF_USER_MUSIC, u"Alarms"},
    {KF_USER_LOCAL_APPDATA, KF_USER_ROOT, u".local/bin"},
    {KF_COMMON_RINGTONES, KF_COMMON_MUSICS, u"Ringtones"},
    {KF_COMMON_PODCASTS, KF_COMMON_MUSICS, u"Podcasts"},
    {KF_COMMON_NOTIFICATIONS, KF_COMMON_MUSICS, u"Notifications"},
    {KF_COMMON_ALARMS, KF_COMMON_MUSICS, u"Alarms"},
    {KF_COMMON_APPDATA, KF_ROOT, u"usr/local/share"},
};

// Further spellings accepted by known_folder. PROGRAMDATA and APPDATA stand here without a prefix,
// so when ResolveEnvVarReferences is asked for known folders, it takes them from this table and
// does not reach find_var.
constexpr struct {
    QStringView name;
    Tknown_folder folder;
} older_names[] = {
    {u"KF_WINDOWS", KF_ROOT},
    {u"KF_PROGRAMFILES", KF_PROGRAMFILES32},
    {u"KF_DOCUMENTS", KF_USER_DOCUMENTS},
    {u"KF_PICTURES", KF_USER_PICTURES},
    {u"KF_MUSIC", KF_USER_MUSIC},
    {u"KF_VIDEOS", KF_USER_VIDEOS},
    {u"KF_RINGTONES", KF_USER_RINGTONES},
    {u"KF_DOWNLOADS", KF_USER_DOWNLOADS},
    {u"KF_PODCASTS", KF_USER_PODCASTS},
    {u"KF_NOTIFICATIONS", KF_USER_NOTIFICATIONS},
    {u"KF_ALARMS", KF_USER_ALARMS},
    {u"KF_DESKTOP", KF_USER_DESKTOP},
    {u"KF_APPDATA", KF_USER_APPDATA},
    {u"KF_PUBLIC", KF_COMMON_ROOT},
    {u"KF_PUBLIC_DOCUMENTS", KF_COMMON_DOCUMENTS},
    {u"KF_PUBLIC_PICTURES", KF_COMMON_PICTURES},
    {u"KF_PUBLIC_MUSICS", KF_COMMON_MUSICS},
    {u"KF_PUBLIC_VIDEOS", KF_COMMON_VIDEOS},
    {u"KF_PUBLIC_DOWNLOADS", KF_COMMON_DOWNLOADS},
    {u"KF_PUBLIC_RINGTONES", KF_COMMON_RINGTONES},
    {u"KF_PUBLIC_PODCASTS", KF_COMMON_PODCASTS},
    {u"KF_PUBLIC_NOTIFICATIONS", KF_COMMON_NOTIFICATIONS},
    {u"KF_PUBLIC_ALARMS", KF_COMMON_ALARMS},
    {u"KF_PUBLIC_DESKTOP", KF_COMMON_DESKTOP},
    {u"KF_PUBLIC_APPDATA", KF_COMMON_APPDATA},
    {u"KF_PROGRAMDATA", KF_COMMON_APPDATA},
    {u"PROGRAMDATA", KF_COMMON_APPDATA},
    {u"APPDATA", KF_USER_APPDATA},
};

} // namespace

std::optional<Tknown_folder> known_folder(QStringView name)
{
    // The older names are tried before the enumerators, so a row here would win over an enumerator
    // of the same name.
    for (const auto &[older_name, folder] : older_names)
        if (name.compare(older_name, Qt::CaseInsensitive) == 0)
            return folder;
    return enum_name_to_value<Tknown_folder>(name);
}

QString TPath::GetSpecialFolderName(Tknown_folder folder)
{
    for (const auto &[standard_folder, location] : standard_folders) {
        if (folder != standard_folder)
            continue;
        QString path = QStandardPaths::writableLocation(location);
        // Asking for a folder can therefore change the disk. That includes indirect questions: a
        // common folder also creates the user's folder whose name it borrows.
        QDir().mkpath(path);
        return path;
    }
    // Joins the public folder with the last part of the user's own one: if the documents lie in
    // "Dokumente", the public ones do too.
    for (const auto &[common_folder, of_user] : common_folders)
        if (folder == common_folder)
            return Combine(GetSpecialFolderName(KF_COMMON_ROOT),
                           ExtractFileName(GetSpecialFolderName(of_user)));
    // The path is only put together here; the last folder in it is not created.
    for (const auto &[sub_folder, parent, name] : sub_folders)
        if (folder == sub_folder)
            return Combine(GetSpecialFolderName(parent), name);

    switch (folder) {
    case KF_SEARCH_PATH:
        return qEnvironmentVariable("PATH");
    case KF_CURRENT:
        return QDir::currentPath();
    case KF_EXECUTABLE:
        // The link in /proc leads to the running program. This answer ends in a slash.
        return ExtractDirectory(QFileInfo(u"/proc/self/exe"_s).symLinkTarget()) + u'/';
    case KF_TEMP:
        return temporary_folder();
    case KF_ROOT:
        return u"/"_s;
    case KF_USER_ROOT:
        return home_folder();
    // An enumerator added without a table row or a case above ends here, as an empty string.
    default:
        return {};
    }
}

QString TPath::GetTrashFolder()
{
    // Asking for the parent creates that folder if needed, but not Trash itself.
    return Combine(GetSpecialFolderName(KF_USER_APPDATA), u"Trash");
}

QStringList TPath::GetEnvironmentSearchPathes()
{
    QStringList folders = SplitSearchPath(GetSpecialFolderName(KF_SEARCH_PATH));
    // From "/usr/bin::tools" only "/usr/bin" is kept.
    folders.removeIf([](const QString &folder) { return !folder.startsWith(u'/'); });
    return folders;
}

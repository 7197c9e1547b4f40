/*
 * Rereads the mount table a second after the kernel last reported a change, and emits the folders
 * that came or went. The two free functions parse that table and look up a path in such a set.
 */
#include "engine/repository/drives.h"

#include <QDir>
#include <QSocketNotifier>

#include <utility>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

QSet<QString> mounted_folders(const QByteArray &mounts)
{
    constexpr qsizetype folder_field = 4;
    QSet<QString> folders;
    QStringList automatic;
    for (const QByteArray &line : mounts.split('\n')) {
        QByteArray name = line.split(' ').value(folder_field);
        // The blank goes first: a name with a real "\040" in it is listed as "\134040", and the
        // other order would turn that into a blank.
        const QString folder = QString::fromUtf8(name.replace("\\040", " ").replace("\\134", "\\"));
        if (line.contains(" - autofs "))
            automatic += folder;
        else if (!folder.isEmpty())
            folders += folder;
    }
    // The added slash keeps "/mnt/ab" when "/mnt/a" is automatic, while "/mnt/a" itself goes.
    for (const QString &parent : automatic)
        folders.removeIf([&](const QString &folder) { return (folder + u'/').startsWith(parent + u'/'); });
    return folders;
}

bool lies_on(const QSet<QString> &drives, QString folder)
{
    int links_left = 40; // they may lead in a circle
    for (qsizetype end = 0; end >= 0 && links_left > 0;) {
        end = folder.indexOf(u'/', end + 1);
        // In the last round end is -1, so left() gives the whole folder.
        const QString parent = folder.left(end);
        if (drives.contains(parent))
            return true;
        if (const QString target = QFile::symLinkTarget(parent); !target.isEmpty()) {
            // With "/home/films" linked to "/media/usb", "/home/films/new" becomes
            // "/media/usb/new", and the walk starts again at its root.
            folder = QDir::cleanPath(target + folder.sliced(parent.size()));
            end = 0;
            --links_left;
        }
    }
    return false;
}

Drives::Drives()
{
    delay_.callOnTimeout(this, [this] {
        const QSet<QString> before = std::exchange(folders_, read());
        if (folders_ != before)
            emit changed((folders_ - before) + (before - folders_));
    });
    delay_.setSingleShot(true);
    delay_.setInterval(1s);
    if (!mounts_.open(QIODevice::ReadOnly))
        return;
    folders_ = read();
    auto *change = new QSocketNotifier(mounts_.handle(), QSocketNotifier::Exception, this);
    connect(change, &QSocketNotifier::activated, &delay_, qOverload<>(&QTimer::start));
}

QSet<QString> Drives::read()
{
    mounts_.seek(0);
    return mounted_folders(mounts_.readAll());
}

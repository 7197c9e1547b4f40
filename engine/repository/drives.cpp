#include "engine/repository/drives.h"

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
        const QString folder = QString::fromUtf8(name.replace("\\040", " ").replace("\\134", "\\"));
        if (line.contains(" - autofs "))
            automatic += folder;
        else if (!folder.isEmpty())
            folders += folder;
    }
    for (const QString &parent : automatic)
        folders.removeIf([&](const QString &folder) { return (folder + u'/').startsWith(parent + u'/'); });
    return folders;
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

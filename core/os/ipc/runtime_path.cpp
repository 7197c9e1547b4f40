#include "core/os/ipc/runtime_path.h"

#include <QCryptographicHash>
#include <QStandardPaths>

QString runtime_path(const QString &file_name)
{
    // Qt makes sure that the folder is the user's and has the mode 0700.
    static const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    return folder.isEmpty() ? QString() : folder + u'/' + file_name;
}

QString object_name(const QString &name)
{
    const QByteArray digest = QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Md5);
    return QString::fromLatin1(digest.toHex().first(16));
}

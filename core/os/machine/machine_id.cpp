#include "core/os/machine/machine_id.h"

#include <QMessageAuthenticationCode>
#include <QSysInfo>

#include <bit>

quint64 get_machine_id()
{
    // The system's own identifier must not leave the machine, and no other program may come to the same one.
    const QByteArray id = QSysInfo::machineUniqueId();
    if (id.isEmpty())
        return 0;
    const QByteArray own = QMessageAuthenticationCode::hash("Fetchora", id, QCryptographicHash::Sha256);
    return machine_id_hash(QString::fromLatin1(own.toHex()));
}

quint64 machine_id_hash(QStringView text)
{
    quint64 hash = 0;
    for (const QChar character : text.chopped(qMin(text.size(), 1)))
        hash = std::rotl(hash, 5) ^ character.unicode();
    return hash;
}

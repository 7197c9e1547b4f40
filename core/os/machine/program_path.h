#pragma once

#include <QFileInfo>

// Also before there is a QCoreApplication. Once an update has replaced the file, the system calls it deleted.
inline QString program_path()
{
    static const QString path = QFileInfo(QStringLiteral("/proc/self/exe")).symLinkTarget();
    return path;
}

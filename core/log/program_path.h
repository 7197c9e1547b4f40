#pragma once

#include <QFileInfo>

// Also before there is a QCoreApplication.
inline QString program_path()
{
    return QFileInfo(QStringLiteral("/proc/self/exe")).symLinkTarget();
}

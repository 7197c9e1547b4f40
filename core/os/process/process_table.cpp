#include "core/os/process/process_table.h"

#include <QDir>
#include <QFileInfo>

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

QByteArray content(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// The fourth field; the second is a name in parentheses, which may hold anything.
int parent_of(const QByteArray &stat)
{
    return stat.mid(stat.lastIndexOf(')') + 1).simplified().split(' ').value(1).toInt();
}

} // namespace

QList<RunningProcess> find_processes(const QString &program)
{
    const bool by_path = program.contains(u'/');
    const QString wanted = by_path ? QFileInfo(program).canonicalFilePath() : program;
    QList<RunningProcess> found;
    for (const QFileInfo &folder : QDir(u"/proc"_s).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const int pid = folder.fileName().toInt();
        if (pid == 0 || folder.ownerId() != ::geteuid())
            continue;
        QString path = QFile::symLinkTarget(folder.filePath() + "/exe"_L1);
        if (path.endsWith(" (deleted)"_L1)) // an update has replaced the file
            path.chop(10);
        if (path.isEmpty() || (by_path ? path : QFileInfo(path).fileName()) != wanted)
            continue;
        QByteArray arguments = content(folder.filePath() + "/cmdline"_L1);
        if (arguments.endsWith('\0'))
            arguments.chop(1);
        QStringList args = QString::fromLocal8Bit(arguments).split(QChar(0));
        args[0] = path;
        found.append({pid, parent_of(content(folder.filePath() + "/stat"_L1)), args});
    }
    return found;
}

#include "core/os/process/process_table.h"

#include "core/os/process/command_line.h"

#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

QString folder_of(int pid)
{
    return u"/proc/%1/"_s.arg(pid);
}

QByteArray content(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QList<int> process_ids()
{
    QList<int> ids;
    for (const QString &name : QDir(u"/proc"_s).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (const int pid = name.toInt())
            ids.append(pid);
    return ids;
}

QString program_of(int pid)
{
    const QString path = QFile::symLinkTarget(folder_of(pid) + "exe"_L1);
    return path.endsWith(" (deleted)"_L1) ? path.chopped(10) : path; // an update has replaced the file
}

QStringList args_of(int pid)
{
    QByteArray arguments = content(folder_of(pid) + "cmdline"_L1);
    if (arguments.endsWith('\0'))
        arguments.chop(1);
    const QStringList args = QString::fromLocal8Bit(arguments).split(QChar(0));
    if (args.size() - args.count(QString()) != 1)
        return args;
    // Chromium writes its arguments anew as one text. A blank in a path doesn't end one.
    static const QRegularExpression between(uR"( (?=--|\w+://))"_s);
    return args.first().split(between);
}

// The fields behind the name, which stands in parentheses and may hold anything.
enum StatField { parent_field = 1, priority_field = 15, start_field = 19 };

QByteArrayList stat_of(int pid)
{
    const QByteArray stat = content(folder_of(pid) + "stat"_L1);
    return stat.mid(stat.lastIndexOf(')') + 1).simplified().split(' ');
}

// As "VmSize:   8412 kB" lists them.
QHash<QByteArray, QByteArray> status_of(int pid)
{
    QHash<QByteArray, QByteArray> status;
    for (const QByteArray &line : content(folder_of(pid) + "status"_L1).split('\n'))
        status.insert(line.left(line.indexOf(':')), line.mid(line.indexOf(':') + 1).trimmed());
    return status;
}

quint64 bytes_of(const QByteArray &kilobytes)
{
    return kilobytes.split(' ')[0].toULongLong() * 1024;
}

QDateTime time_of(qint64 ticks_since_boot)
{
    const double uptime = content(u"/proc/uptime"_s).split(' ').first().toDouble();
    const double age = uptime - double(ticks_since_boot) / double(::sysconf(_SC_CLK_TCK));
    return QDateTime::currentDateTime().addMSecs(-qRound64(age * 1000));
}

} // namespace

QList<RunningProcess> find_processes(const QString &program)
{
    const bool by_path = program.contains(u'/');
    const QString wanted = by_path ? QFileInfo(program).canonicalFilePath() : program;
    QList<RunningProcess> found;
    for (const int pid : process_ids()) {
        if (QFileInfo(folder_of(pid)).ownerId() != ::geteuid())
            continue;
        const QString path = program_of(pid);
        if (path.isEmpty() || (by_path ? path : QFileInfo(path).fileName()) != wanted)
            continue;
        QStringList args = args_of(pid);
        args[0] = path;
        found.append({pid, stat_of(pid).value(parent_field).toInt(), args});
    }
    return found;
}

std::optional<TprocessInfo> find_process_info(int pid)
{
    const QHash<QByteArray, QByteArray> status = status_of(pid);
    if (!status.contains("Name"))
        return std::nullopt;
    const auto bytes = [&status](const char *key) { return bytes_of(status[key]); };
    const QByteArrayList stat = stat_of(pid);
    return TprocessInfo{.ProcessId = pid,
                        .ParentProcessID = stat.value(parent_field).toInt(),
                        .Name = QString::fromLocal8Bit(status["Name"]),
                        .ExecutablePath = program_of(pid),
                        .CommandLine = join_command_line(args_of(pid)),
                        .Status = QString::fromLatin1(status["State"]),
                        .CreationDate = time_of(stat.value(start_field).toLongLong()),
                        .Priority = stat.value(priority_field).toInt(),
                        .ThreadCount = status["Threads"].toInt(),
                        .VirtualSize = bytes("VmSize"),
                        .WorkingSetSize = bytes("VmRSS"),
                        .PeakVirtualSize = bytes("VmPeak"),
                        .PeakWorkingSetSize = bytes("VmHWM")};
}

quint64 memory_of_family(int pid)
{
    const QHash<QByteArray, QByteArray> status = status_of(pid);
    quint64 bytes = bytes_of(status["RssAnon"]) + bytes_of(status["VmSwap"]);
    const QString threads = folder_of(pid) + "task/"_L1;
    for (const QString &thread : QDir(threads).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        for (const QByteArray &child : content(threads + thread + "/children"_L1).simplified().split(' '))
            if (const int id = child.toInt())
                bytes += memory_of_family(id);
    return bytes;
}

QList<TprocessInfo> get_running_processes()
{
    QList<TprocessInfo> processes;
    for (const int pid : process_ids())
        if (const std::optional<TprocessInfo> process = find_process_info(pid))
            processes.append(*process);
    return processes;
}

std::optional<int> find_process_id_by_name(const QString &name, bool exact)
{
    if (name.isEmpty())
        return ::getpid();
    const QString wanted = QFileInfo(name).completeBaseName();
    std::optional<int> similar;
    for (const TprocessInfo &process : get_running_processes()) {
        const QString file_name = QFileInfo(process.ExecutablePath).fileName(); // which is never cut short
        if (process.Name == wanted || file_name == wanted)
            return process.ProcessId;
        if (!exact && !similar && (process.Name.contains(wanted) || file_name.contains(wanted)))
            similar = process.ProcessId;
    }
    return similar;
}

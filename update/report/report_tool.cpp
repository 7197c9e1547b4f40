#include "update/report/report_tool.h"

#include "core/files/file_operations.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

// The archive is packed with bzip2, which we don't read ourselves.
QString untar(const QString &archive, const QString &folder)
{
    QProcess tar;
    tar.setProcessChannelMode(QProcess::MergedChannels);
    tar.start(u"/usr/bin/tar"_s,
              {u"-xf"_s, archive, u"-C"_s, folder, u"--no-same-owner"_s, u"--no-same-permissions"_s});
    if (!tar.waitForFinished(-1) || tar.exitStatus() != QProcess::NormalExit)
        return tar.errorString();
    if (tar.exitCode() != 0)
        return u"tar ended with %1: %2"_s.arg(tar.exitCode())
            .arg(QString::fromLocal8Bit(tar.read(1000)).trimmed());
    return {};
}

// A rename replaces no folder that holds something, so the old one steps aside first.
int replace(const QString &place, const QString &fresh, const QString &aside)
{
    if (const int error = TFile::Rename_err(place, aside); error != 0 && error != ENOENT)
        return error;
    const int error = TFile::Rename_err(fresh, place);
    if (error != 0)
        TFile::Rename(aside, place);
    return error;
}

} // namespace

QString install_report_tool(const QString &archive, const QString &tool_folder)
{
    const QDir target(tool_folder);
    const QTemporaryDir fresh(target.filePath(u".new-XXXXXX"_s));
    const QTemporaryDir old(target.filePath(u".old-XXXXXX"_s));
    if (!fresh.isValid() || !old.isValid())
        return (fresh.isValid() ? old : fresh).errorString();
    if (const QString error = untar(archive, fresh.path()); !error.isEmpty())
        return error;

    const QString program = report_tool_bundle + u'/' + report_tool_name;
    if (const QFileInfo file(fresh.filePath(program)); !file.isFile() || !file.isExecutable())
        return u"It holds no program \"%1\"."_s.arg(program);
    const auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QString &name : QDir(fresh.path()).entryList(everything))
        if (const int error = replace(target.filePath(name), fresh.filePath(name), old.filePath(name)))
            return qt_error_string(error);
    return {};
}

/*
 * Opens files with the program preferred for their type, or for the type of another extension that
 * was associated with theirs. open() looks up the association by suffix and leaves the rest to
 * xdg-mime and gio, or to the desktop if there is none.
 */
#include "gui/desktop/file_opener.h"

#include "gui/desktop/desktop.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

void open_as(const QString &mime_type, const QString &path)
{
    auto *query = new QProcess(QCoreApplication::instance());
    // `finished` isn't sent when a program fails to start, but the return to NotRunning is, so
    // both endings are handled here.
    QObject::connect(query, &QProcess::stateChanged, query, [query, path](QProcess::ProcessState state) {
        if (state != QProcess::NotRunning)
            return;
        query->deleteLater();
        const QString name = query->isOpen() ? QString::fromUtf8(query->readAll()).trimmed() : QString();
        const QString program = QStandardPaths::locate(QStandardPaths::ApplicationsLocation, name);
        if (program.isEmpty() || !QProcess::startDetached(u"gio"_s, {u"launch"_s, program, path}))
            show_in_finder({path});
    });
    query->start(u"xdg-mime"_s, {u"query"_s, u"default"_s, mime_type});
}

} // namespace

bool TFileOpener::associate(const TFileAssociation &association)
{
    // No such file need exist, as only the name is matched. With ".mp4" as associated extension,
    // "file.mp4" gives video/mp4.
    const QMimeType type = QMimeDatabase().mimeTypeForFile(u"file"_s + association.assoc_extension,
                                                           QMimeDatabase::MatchExtension);
    if (type.isDefault())
        return false;
    mime_types_.insert(association.extension.toLower(), type.name());
    return true;
}

bool TFileOpener::open(const QString &file_path) const
{
    const QFileInfo file(file_path);
    if (!file.exists())
        return false;
    // Keys are lower case with a leading dot: "A.MKV" looks up ".mkv".
    if (const QString type = mime_types_.value(u'.' + file.suffix().toLower()); !type.isEmpty())
        open_as(type, file.absoluteFilePath());
    else
        open_document(file.absoluteFilePath());
    // True means that the file exists and was handed on, not that a program opened it.
    return true;
}

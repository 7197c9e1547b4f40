/*
 * Hands files and addresses to the desktop's preferred programs and selects files in the file
 * manager over D-Bus. Failures to open something are logged, not returned.
 */
#include "gui/desktop/desktop.h"

#include "core/log/log.h"
#include "core/text/addresses.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

void open_url(const QUrl &url)
{
    if (!QDesktopServices::openUrl(url))
        log_event(LK_WARNING, u"No program opens \"%s\""_s, url.toDisplayString());
}

} // namespace

void open_document(const QString &path_or_address)
{
    // A leading slash marks a path. Parsed as an address, "/tmp/a#b" would lose "#b" as a
    // fragment.
    open_url(path_or_address.startsWith(u'/') ? QUrl::fromLocalFile(path_or_address) : QUrl(path_or_address));
}

void open_web_address(const QString &address)
{
    if (const QUrl url(address); is_web_address(url))
        open_url(url);
}

void show_in_finder(const QStringList &paths)
{
    if (paths.isEmpty())
        return;
    // Keeps its own copy of the first path, as it may run after this function has returned.
    const auto open_folder = [path = paths.first()] {
        open_url(QUrl::fromLocalFile(QFileInfo(path).path()));
    };
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected())
        return open_folder();
    QStringList urls;
    for (const QString &path : paths)
        urls += QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);

    QDBusMessage call =
        QDBusMessage::createMethodCall(u"org.freedesktop.FileManager1"_s, u"/org/freedesktop/FileManager1"_s,
                                       u"org.freedesktop.FileManager1"_s, u"ShowItems"_s);
    call.setArguments({urls, QString()});
    // The watcher has no parent and has to delete itself once the answer is in.
    auto *watcher = new QDBusPendingCallWatcher(bus.asyncCall(call));
    QObject::connect(watcher, &QDBusPendingCallWatcher::finished, [watcher, open_folder] {
        watcher->deleteLater();
        // A desktop without that service still opens the folder.
        if (QDBusPendingReply<>(*watcher).isError())
            open_folder();
    });
}

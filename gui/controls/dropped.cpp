/*
 * Decides whether dropped data can hold addresses, and reads them out. Plain text is handed over
 * at once, while links and link files go through a worker, because files have to be read; so take
 * may run before read_addresses returns or after it.
 */
#include "gui/controls/dropped.h"

#include "core/files/file_content.h"
#include "core/tasks/worker.h"
#include "core/text/addresses.h"

#include <QDropEvent>
#include <QMimeData>
#include <QRegularExpression>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

bool is_link_file(const QUrl &url)
{
    const QString path = url.toLocalFile();
    return path.endsWith(".url"_L1, Qt::CaseInsensitive) || path.endsWith(".desktop"_L1);
}

QString address_in(const QString &link_file)
{
    constexpr qint64 size_limit = 1 << 20;
    static const QRegularExpression entry(uR"(^URL(?:\[\$e\])?=(.*))"_s);
    // Takes the first entry, with or without [$e], and all after its first "=": "URL=x?a=b" gives
    // "x?a=b". Without an entry the result is empty.
    return TFile::ReadTextFile(link_file, {}, size_limit).filter(entry).value(0).section(u'=', 1);
}

} // namespace

void accept_as_link(QDropEvent &drop, bool is_wanted)
{
    drop.setDropAction(drop.possibleActions() & Qt::LinkAction ? Qt::LinkAction : Qt::CopyAction);
    // Reads the action back, as Qt needn't keep one that the source doesn't offer.
    drop.setAccepted(is_wanted && drop.dropAction() != Qt::MoveAction);
}

bool may_be_address(const QMimeData &dropped)
{
    const QList<QUrl> urls = dropped.urls();
    return urls.isEmpty() ? dropped.hasText() : std::ranges::any_of(urls, [](const QUrl &url) {
        return is_web_address(url) || is_link_file(url);
    });
}

void read_addresses(const QMimeData &dropped, QObject *receiver,
                    const std::function<void(const QString &text)> &take)
{
    const QList<QUrl> urls = dropped.urls();
    if (urls.isEmpty()) // else the text is only what the link is called
        return take(dropped.text());
    // Holds its own copy of the list, since the dropped data needn't outlive the drop.
    const auto read = [urls] {
        QStringList addresses;
        // Other files are passed over; a link file without an address leaves an empty line.
        for (const QUrl &url : urls)
            if (is_web_address(url))
                addresses += QString::fromUtf8(url.toEncoded());
            else if (is_link_file(url))
                addresses += address_in(url.toLocalFile());
        return addresses.join(u'\n');
    };
    run_on_worker(receiver, read, take);
}

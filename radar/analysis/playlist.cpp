#include "radar/analysis/playlist.h"

#include "radar/analysis/exchange.h"

#include <QStringTokenizer>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// Each short line becomes a whole address, so a hostile list would grow to gigabytes.
constexpr qsizetype most_entries = 50'000;
constexpr qsizetype most_characters = 16 << 20;

QStringView entry_of(QStringView line)
{
    if (!line.startsWith(u'#'))
        return line;
    constexpr QStringView attribute = u"URI=\"";
    const qsizetype start = line.indexOf(attribute);
    if (start < 0)
        return {};
    const QStringView rest = line.sliced(start + attribute.size());
    return rest.left(rest.indexOf(u'"'));
}

} // namespace

QStringList playlist_entries(const QString &playlist_url, const QByteArray &body)
{
    const QUrl base(playlist_url);
    const QString own = address_key(playlist_url);
    const QString text = QString::fromUtf8(body).replace(u'\r', u'\n');
    QStringList entries;
    qsizetype characters = 0;
    for (const QStringView line : QStringTokenizer(text, u'\n', Qt::SkipEmptyParts)) {
        const QStringView entry = entry_of(line.trimmed());
        if (entry.isEmpty())
            continue;
        entries += address_key(base.resolved(QUrl(entry.toString())).toString(QUrl::FullyEncoded));
        characters += entries.last().size();
        if (entries.size() == most_entries || characters > most_characters)
            break;
    }
    entries.removeAll(own);
    return entries;
}

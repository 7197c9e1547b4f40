/*
 * Turns manifests that a browser has got into lists of full addresses. An HLS text is read line by
 * line, a DASH one by a search for its address patterns, and both resolve what they find against
 * the manifest's own address. Playlists that lie within JSON have no address of their own and come
 * back as text. To match a piece with its playlist, directory names are compared. The functions
 * share no state.
 */
#include "radar/analysis/playlist.h"

#include "core/text/addresses.h"
#include "engine/model/live_manifest.h"
#include "radar/analysis/titles.h"

#include <QJsonDocument>
#include <QRegularExpression>
#include <QStringTokenizer>
#include <QUrl>

#include <limits>

using namespace Qt::StringLiterals;

namespace {

// Each short line becomes a whole address, so a hostile list would grow to gigabytes.
constexpr qsizetype most_entries = 50'000;
constexpr qsizetype most_characters = 16 << 20;

// In a line that is no entry by itself.
QStringView attribute_of(QStringView line)
{
    constexpr QStringView attribute = u"URI=\"";
    const qsizetype start = line.indexOf(attribute);
    if (start < 0)
        return {};
    const QStringView rest = line.sliced(start + attribute.size());
    // Without a closing quote the index is -1, and left(-1) gives the whole rest.
    return rest.left(rest.indexOf(u'"'));
}

} // namespace

MediaList read_hls(const QString &url, const QByteArray &body)
{
    const QUrl base(url);
    const QString own = address_key(url);
    // Lone returns and pairs of return and newline both end a line so; the empty lines that come
    // of it are skipped.
    const QString text = QString::fromUtf8(body).replace(u'\r', u'\n');
    const bool is_live = is_live_manifest(body);
    // Durations added to infinity leave it infinite, so the loop needs no case for live lists.
    MediaList list{.is_live = is_live, .length = is_live ? std::numeric_limits<double>::infinity() : 0};
    qsizetype characters = 0;
    for (const QStringView line : QStringTokenizer(text, u'\n', Qt::SkipEmptyParts)) {
        // "#EXTINF:9.009,Waves" adds 9.009; what is no number adds 0.
        if (constexpr QStringView piece = u"#EXTINF:"; line.startsWith(piece))
            list.length += line.sliced(piece.size()).split(u',').first().toDouble();
        const bool is_entry = !line.trimmed().startsWith(u'#');
        const QStringView named = is_entry ? line.trimmed() : attribute_of(line);
        if (named.isEmpty())
            continue;
        const QString address =
            address_key(base.resolved(QUrl(named.toString())).toString(QUrl::FullyEncoded));
        if (address == own)
            continue;
        list.parts += address;
        if (is_entry)
            list.media += address;
        characters += address.size();
        if (list.parts.size() == most_entries || characters > most_characters)
            break;
    }
    return list;
}

QStringList playlists_within(const QByteArray &json)
{
    // One that lacks its end counts, too, or the next would be searched for that again.
    static const QRegularExpression text(uR"re("#EXTM3U(?:[^"\\]++|\\.)*+"?)re"_s);
    constexpr qsizetype most_playlists = 5;
    QStringList playlists;
    if (!json.contains("\"#EXTM3U"))
        return playlists;
    for (const QRegularExpressionMatch &match : text.globalMatch(QString::fromUtf8(json))) {
        // A string without its end makes no valid JSON, gives an empty text here and fails the
        // next test.
        const QString list = QJsonDocument::fromJson('[' + match.captured().toUtf8() + ']')[0].toString();
        if (list.contains("#EXT-X-STREAM-INF"_L1))
            playlists += list;
        if (playlists.size() == most_playlists)
            break;
    }
    return playlists;
}

// What tells a film is in the addresses of its pieces, too, or these lie below its playlist.
QString playlist_of_piece(const QString &piece, const QStringList &playlists)
{
    static const QRegularExpression own_number(uR"(/\d+\.\w+$)"_s); // which may be another film's
    // "/waves/1080/17.ts" becomes "/waves/1080/". The slash at the end also guarantees a character
    // behind a part that is found, which the test below reads.
    const QString path = QUrl(piece).path().remove(own_number) + u'/';
    QString best;
    qsizetype longest = -1;
    for (const QString &playlist : playlists) {
        const QUrl address(playlist);
        const QString part = telling_part(address);
        const qsizetype place = path.indexOf(u'/' + part);
        // The part "waves" fits "/waves-1080/", but not "/waves2/". A playlist without a telling
        // part has to share its directory with the piece instead.
        const bool is_alike =
            part.isEmpty() ? piece.startsWith(address.toString(QUrl::RemoveFilename | QUrl::RemoveQuery))
                           : place >= 0 && !path[place + 1 + part.size()].isLetterOrNumber();
        if (!is_alike || part.size() < longest)
            continue;
        // The longest part wins, and of equally long ones the first. Two different playlists
        // without any leave it open, until one with a part fits.
        if (part.size() > longest)
            best = playlist;
        else if (part.isEmpty() && playlist != best)
            best.clear();
        longest = part.size();
    }
    return best;
}

MediaList read_dash(const QString &url, const QByteArray &body)
{
    static const QRegularExpression name(uR"re((?<=media=")[^"]+|(?<=<BaseURL>)[^<]+)re"_s);
    const QUrl base(url);
    MediaList list{.is_live = is_live_manifest(body)};
    for (const QRegularExpressionMatch &match : name.globalMatch(QString::fromUtf8(body)))
        list.media += base.resolved(QUrl(match.captured())).toString(QUrl::FullyEncoded);
    return list;
}

#include "radar/analysis/playlist.h"

#include "core/net/origin.h"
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
    return rest.left(rest.indexOf(u'"'));
}

} // namespace

MediaList read_hls(const QString &url, const QByteArray &body)
{
    const QUrl base(url);
    const QString own = address_key(url);
    const QString text = QString::fromUtf8(body).replace(u'\r', u'\n');
    const bool is_live = is_live_manifest(body);
    MediaList list{.is_live = is_live, .length = is_live ? std::numeric_limits<double>::infinity() : 0};
    qsizetype characters = 0;
    for (const QStringView line : QStringTokenizer(text, u'\n', Qt::SkipEmptyParts)) {
        if (constexpr QStringView piece = u"#EXTINF:"; line.startsWith(piece))
            list.length += line.sliced(piece.size()).split(u',').first().toDouble();
        const bool is_entry = !line.trimmed().startsWith(u'#');
        const QStringView named = is_entry                      ? line.trimmed()
                                  : line.startsWith(u"#EXT-X-") ? attribute_of(line)
                                                                : QStringView();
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
        const QString list = QJsonDocument::fromJson('[' + match.captured().toUtf8() + ']')[0].toString();
        if (list.contains("#EXT-X-STREAM-INF"_L1))
            playlists += list;
        if (playlists.size() == most_playlists)
            break;
    }
    return playlists;
}

QString with_entries(const QString &list, const QUrl &base,
                     const std::function<bool(const QString &address)> &is_known)
{
    static const QRegularExpression attribute(
        uR"re((?<![\w-])(?!URI=)[A-Z-]+=(?:"[^"\p{Cc}\p{Zl}\p{Zp}]+"|[\w.-]+))re"_s);
    const auto tag = [](const QString &line) { // without what might be an address, or begin another line
        QStringList attributes;
        for (const QRegularExpressionMatch &found : attribute.globalMatch(line))
            attributes += found.captured();
        return line.section(u':', 0, 0) + u':' + attributes.join(u',');
    };
    QStringList lines{u"#EXTM3U"_s};
    QString stream = u"#EXT-X-STREAM-INF:"_s;
    for (const QString &line : list.split(u'\n', Qt::SkipEmptyParts)) {
        const bool is_entry = !line.startsWith(u'#');
        const bool is_beside = line.startsWith("#EXT-X-MEDIA:"_L1);
        if (line.startsWith("#EXT-X-STREAM-INF:"_L1))
            stream = line;
        const QString named = is_entry    ? line.trimmed()
                              : is_beside ? attribute_of(line).toString()
                                          : QString();
        const QString address = base.resolved(QUrl(named)).toString(QUrl::FullyEncoded);
        if (named.isEmpty() || !is_known(address))
            continue;
        if (is_entry)
            lines += {tag(stream), address};
        else
            lines += tag(line) + ",URI=\""_L1 + address + u'"';
    }
    return lines.join(u'\n');
}

// What tells a film is in the addresses of its pieces, too, or these lie below its playlist.
QString playlist_of_piece(const QString &piece, const QStringList &playlists)
{
    static const QRegularExpression own_number(uR"(/\d+\.\w+$)"_s); // which may be another film's
    const QString path = QUrl(piece).path().remove(own_number) + u'/';
    QString best;
    qsizetype longest = -1;
    for (const QString &playlist : playlists) {
        const QUrl address(playlist);
        const QString part = telling_part(address);
        const qsizetype place = path.indexOf(u'/' + part);
        const bool is_alike =
            part.isEmpty() ? piece.startsWith(address.toString(QUrl::RemoveFilename | QUrl::RemoveQuery))
                           : place >= 0 && !path[place + 1 + part.size()].isLetterOrNumber();
        if (!is_alike || part.size() < longest)
            continue;
        if (part.size() > longest)
            best = playlist;
        else if (part.isEmpty() && playlist != best)
            best.clear();
        longest = part.size();
    }
    return best;
}

bool lies_around(const QString &playlist, const QString &piece)
{
    static const QRegularExpression plain_name(uR"(^[\w.-]{1,50}$)"_s);
    static const QRegularExpression of_stream(uR"(\.(ts|m4s|cmf[av])$)"_s); // else it may be a whole film
    const QUrl list(playlist);
    const QUrl part(piece);
    if (!list.fileName().contains(plain_name) || !part.fileName().contains(of_stream))
        return false;
    const std::optional<Origin> server = origin_of(list);
    const QString folder = list.path(QUrl::FullyDecoded).section(u'/', 0, -2) + u'/';
    return server && server == origin_of(part) && part.path(QUrl::FullyDecoded).startsWith(folder) &&
           (!list.hasQuery() || list.query() == part.query());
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

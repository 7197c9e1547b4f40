/*
 * Tells from the text of an HLS or DASH manifest whether it is still growing, and how many seconds
 * a DASH one lasts.
 */
#include "engine/model/live_manifest.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

bool is_live_manifest(const QByteArray &text)
{
    static const QRegularExpression dynamic(uR"(<MPD\b[^>]*\btype\s*=\s*["']dynamic["'])"_s);
    // An HLS list is live while it names segments but no end; a master playlist has no #EXTINF and
    // doesn't count.
    return (text.contains("#EXTINF") && !text.contains("#EXT-X-ENDLIST") &&
            !text.contains("#EXT-X-PLAYLIST-TYPE:VOD")) ||
           QString::fromUtf8(text).contains(dynamic);
}

double manifest_length(const QByteArray &text)
{
    static const QRegularExpression length(
        uR"(<MPD\b[^>]*\bmediaPresentationDuration\s*=\s*["']([^"']+)["'])"_s);
    return dash_seconds(length.match(QString::fromUtf8(text)).captured(1));
}

double dash_seconds(const QString &duration)
{
    static const QRegularExpression parts(uR"((?:(\d+)D)?T(?:([\d.]+)H)?(?:([\d.]+)M)?(?:([\d.]+)S)?)"_s);
    const QRegularExpressionMatch match = parts.match(duration);
    const auto part = [&](int number) { return match.captured(number).toDouble(); };
    // Missing parts count as 0: "PT1H2M3.5S" gives 3723.5.
    return ((part(1) * 24 + part(2)) * 60 + part(3)) * 60 + part(4);
}

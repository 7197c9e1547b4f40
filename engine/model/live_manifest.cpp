#include "engine/model/live_manifest.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

bool is_live_manifest(const QByteArray &text)
{
    static const QRegularExpression dynamic(uR"(<MPD\b[^>]*\btype\s*=\s*["']dynamic["'])"_s);
    return (text.contains("#EXTINF") && !text.contains("#EXT-X-ENDLIST") &&
            !text.contains("#EXT-X-PLAYLIST-TYPE:VOD")) ||
           QString::fromUtf8(text).contains(dynamic);
}

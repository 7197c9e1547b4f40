/*
 * Learns what the installed programs can do from the text that they print: option names from
 * yt-dlp's help, encoders through parse_encoders().
 */
#include "engine/commands/engine_abilities.h"

#include "engine/model/conversion.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

EngineAbilities parse_abilities(const QString &ydl_help, const QString &ffmpeg_encoders)
{
    // Lines indented deeper, as descriptions are, don't match; "  -U, --update" gives "--update".
    static const QRegularExpression option(u"^ {1,8}(?:-\\w, )?(--[\\w-]+)"_s,
                                           QRegularExpression::MultilineOption);
    EngineAbilities abilities{.encoders = parse_encoders(ffmpeg_encoders)};
    for (const QRegularExpressionMatch &match : option.globalMatch(ydl_help))
        abilities.ydl_options += match.captured(1);
    return abilities;
}

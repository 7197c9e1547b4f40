/*
 * Finds pages whose HLS sounds come in several languages without a preference from yt-dlp, and
 * rewrites such a page so that the sound marked in the master playlist is chosen. unread_master()
 * gives that playlist's address; with its content, with_default_sound() demotes the other sounds
 * and replaces them in the chosen format.
 */
#include "engine/item/default_sound.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int of_alternate_sound = -2; // as yt-dlp has it

bool is_sound(const QString &protocol, const QString &video_codec)
{
    return protocol.startsWith("m3u8"_L1) && video_codec == "none"_L1;
}

QSet<QString> default_names(const QByteArray &master)
{
    // The lookaheads accept TYPE and DEFAULT in any order on the line; NAME is later compared with
    // the format_note.
    static const QRegularExpression mark(
        uR"re(^#EXT-X-MEDIA:(?=.*\bTYPE=AUDIO\b)(?=.*\bDEFAULT=YES\b).*\bNAME="([^"]*)")re"_s,
        QRegularExpression::MultilineOption);
    QSet<QString> names;
    for (const QRegularExpressionMatch &match : mark.globalMatch(QString::fromUtf8(master)))
        names += match.captured(1);
    return names;
}

} // namespace

QString unread_master(const Tydl_meta_information &page)
{
    QSet<QString> languages;
    QString master;
    for (const Tydl_stream_spec &stream : page.streams) {
        if (!is_sound(stream.protocol, stream.vcodec))
            continue;
        // Any preference shows that yt-dlp has ranked the sounds already, so the page stays as it
        // is.
        if (stream.source_preference != 0 || stream.language_preference != 0)
            return {};
        languages += stream_language(stream);
        master = stream.manifest_url;
    }
    return languages.size() > 1 ? master : QString();
}

QByteArray with_default_sound(const QByteArray &document, const QByteArray &master)
{
    const QSet<QString> names = default_names(master);
    QJsonObject page = QJsonDocument::fromJson(document).object();
    QJsonArray formats; // the better ones come last
    QStringList alternates;
    QString default_id;
    for (const QJsonValue value : page["formats"_L1].toArray()) {
        QJsonObject format = value.toObject();
        const QString id = format["format_id"_L1].toString();
        const bool sounds = is_sound(format["protocol"_L1].toString(), format["vcodec"_L1].toString());
        if (sounds && !names.contains(format["format_note"_L1].toString())) {
            format["source_preference"_L1] = of_alternate_sound;
            // Demoted ones go to the front in their old order: en (default), de, video becomes de,
            // en, video.
            formats.insert(alternates.size(), format);
            alternates += id;
        } else {
            formats += format;
            if (sounds)
                default_id = id;
        }
    }
    // Without a marked sound, or with nothing to demote, there is nothing to change.
    if (default_id.isEmpty() || alternates.isEmpty())
        return {};
    page["formats"_L1] = formats;
    // With en as the default, "video+de" becomes "video+en".
    QStringList chosen = page["format_id"_L1].toString().split(u'+');
    for (QString &id : chosen)
        if (alternates.contains(id))
            id = default_id;
    page["format_id"_L1] = chosen.join(u'+');
    return QJsonDocument(page).toJson(QJsonDocument::Compact);
}

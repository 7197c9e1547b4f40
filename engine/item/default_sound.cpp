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
    QJsonArray alternates;
    QJsonArray others;
    QStringList alternate_ids;
    QString default_id;
    for (const QJsonValue value : page["formats"_L1].toArray()) {
        QJsonObject format = value.toObject();
        const QString id = format["format_id"_L1].toString();
        if (!is_sound(format["protocol"_L1].toString(), format["vcodec"_L1].toString())) {
            others += format;
        } else if (names.contains(format["format_note"_L1].toString())) {
            default_id = id;
            others += format;
        } else {
            format["source_preference"_L1] = of_alternate_sound;
            alternate_ids += id;
            alternates += format;
        }
    }
    if (default_id.isEmpty() || alternates.isEmpty())
        return {};
    for (const QJsonValue &format : others) // the better ones come last
        alternates += format;
    page["formats"_L1] = alternates;
    QStringList chosen = page["format_id"_L1].toString().split(u'+');
    for (QString &id : chosen)
        if (alternate_ids.contains(id))
            id = default_id;
    page["format_id"_L1] = chosen.join(u'+');
    return QJsonDocument(page).toJson(QJsonDocument::Compact);
}

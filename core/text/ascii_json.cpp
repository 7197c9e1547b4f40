#include "core/text/ascii_json.h"

#include <QJsonDocument>

QByteArray ascii_json(const QJsonObject &json)
{
    const QString text = QString::fromUtf8(QJsonDocument(json).toJson(QJsonDocument::Compact));
    QByteArray ascii;
    ascii.reserve(text.size());
    for (const QChar character : text) {
        if (character < u'\x80')
            ascii += char(character.unicode());
        else
            ascii += "\\u" + QByteArray::number(character.unicode(), 16).rightJustified(4, '0');
    }
    return ascii;
}

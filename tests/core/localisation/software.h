/*
 * Builds the small software descriptions and JSON objects that the localisation tests start from.
 */
#pragma once

#include "core/localisation/catalogue.h"

#include <QJsonDocument>

// A program that has these texts.
inline TranslatedSoftware software_with(const QStringList &texts, const QString &key = {})
{
    const auto originals = std::make_shared<TNakedOriginalProvider>();
    for (const QString &text : texts)
        originals->add(TOriginalItem::CreateFromText(text, {}, 2));
    return {QStringLiteral("Fetchora 6"), originals, key};
}

// Text that is no JSON, or whose top level is no object, gives an empty object instead of an
// error.
inline QJsonObject json_of(const QByteArray &text)
{
    return QJsonDocument::fromJson(text).object();
}

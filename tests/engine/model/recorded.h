#pragma once

#include "engine/model/media_information.h"

#include <QFile>
#include <QJsonDocument>

// What yt-dlp 2023.03.04 printed for media on a local web server.

inline QByteArray recorded(const char *name)
{
    QFile file(QStringLiteral(FIXTURES) + QLatin1StringView(name));
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error(name);
    return file.readAll();
}

inline QJsonObject recorded_document(const char *name)
{
    return QJsonDocument::fromJson(recorded(name)).object();
}

inline Tydl_meta_information recorded_information(const char *name)
{
    Tydl_meta_information information;
    information.json_read(recorded_document(name));
    return information;
}

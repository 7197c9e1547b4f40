#pragma once

#include <QJsonObject>

// What yt-dlp says of a page, with no text longer than anybody reads: a site can make each of them endless.
// Addresses and headers stay whole.
QJsonObject within_limits(const QJsonObject &document);

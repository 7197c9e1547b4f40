#pragma once

#include <QByteArray>

class QJsonObject;

// Compact, and in ASCII, so that no reader takes the encoding for another one.
QByteArray ascii_json(const QJsonObject &json);

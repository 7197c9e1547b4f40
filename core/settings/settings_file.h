#pragma once

#include <QByteArray>
#include <QJsonObject>

#include <optional>

struct TExeVersion;

// The settings file is one JSON object in plain ASCII: a header, and a member for each setting.

QByteArray settings_to_file(QJsonObject settings, const TExeVersion *program = nullptr);
// Nothing for what is no settings file. Whatever follows the object doesn't matter.
std::optional<QJsonObject> settings_from_file(const QByteArray &text);

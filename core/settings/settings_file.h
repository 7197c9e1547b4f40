#pragma once

#include <QByteArray>
#include <QJsonObject>

#include <optional>

struct TExeVersion;

// The settings file is one JSON object in plain ASCII: a header, and a member for each setting.

struct SettingsHeader {
    int revision = 1;     // of the settings' description
    qint64 timestamp = 0; // when the file was written, in seconds since 1970
};

QByteArray settings_to_file(QJsonObject settings, int revision, const TExeVersion *program);
// Nothing for what is no settings file. Whatever follows the object doesn't matter.
std::optional<QJsonObject> settings_from_file(const QByteArray &text);
SettingsHeader settings_header(const QJsonObject &file);

#pragma once

#include <QString>

enum class EAppSettingAcceptState : quint8 { acceptstate_ok, acceptstate_warn, acceptstate_error };

// What there is to say of a value that the user chose.
struct SettingVerdict {
    EAppSettingAcceptState accept = EAppSettingAcceptState::acceptstate_ok;
    QString description = {}; // HTML
};

SettingVerdict check_folder(const QString &path);
SettingVerdict check_pattern(const QString &pattern); // a regular expression

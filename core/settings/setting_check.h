#pragma once

#include <QString>

enum class EAppSettingAcceptState : quint8 { acceptstate_ok, acceptstate_warn, acceptstate_error };

// What there is to say of a value that the user chose.
struct SettingVerdict {
    EAppSettingAcceptState accept = EAppSettingAcceptState::acceptstate_ok;
    QString description = {}; // HTML
};

// The folder that is meant by what the user has written for one.
QString folder_meant(const QString &text);
SettingVerdict check_folder(const QString &text);
SettingVerdict check_pattern(const QString &pattern); // a regular expression

#pragma once

#include <QString>

enum class EAppSettingAcceptState : quint8 { acceptstate_ok, acceptstate_warn, acceptstate_error };

// What there is to say of a value that the user chose.
struct SettingVerdict {
    EAppSettingAcceptState accept = EAppSettingAcceptState::acceptstate_ok;
    QString description = {}; // HTML
};

// Any thread may ask: a folder on a sleeping disk takes its time.
SettingVerdict check_folder(const QString &text);

// An entry of a list of regular expressions.
SettingVerdict check_pattern(const QString &pattern);

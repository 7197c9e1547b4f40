#pragma once

#include "core/settings/setting_description.h"

enum class EAppSettingAcceptState : quint8 { acceptstate_ok, acceptstate_warn, acceptstate_error };

// What there is to say of a value that the user chose. It is kept all the same.
struct SettingVerdict {
    EAppSettingAcceptState accept = EAppSettingAcceptState::acceptstate_ok;
    QString description = {}; // HTML
};

// Any thread may ask: a folder on a sleeping disk takes its time.
SettingVerdict check_setting(const SettingDescription &setting, const TValue &value);

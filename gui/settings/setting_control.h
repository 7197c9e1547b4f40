#pragma once

#include "core/settings/setting_description.h"
#include "gui/settings/credential_list.h"

// The control that edits the value of a setting.
struct SettingControl {
    QWidget *widget;
    std::function<void(const TValue &)> show; // a value that doesn't come from the control
    bool is_wide = false;                     // needs the whole width of the window
};

// `changed` hears of every change by the user.
SettingControl make_setting_control(const SettingDescription &setting,
                                    const std::function<void(const TValue &)> &changed,
                                    const CredentialEditor &edit_credential);

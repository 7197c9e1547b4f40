#pragma once

#include "core/settings/setting_description.h"
#include "gui/settings/credential_list.h"

// The control that edits the value of a setting.
struct SettingControl {
    QWidget *widget;
    std::function<void(const TValue &)> show; // a value that doesn't come from the control
    bool is_wide = false;                     // needs the whole width of the window
};

// What a control tells the row that it stands in.
struct ControlEvents {
    std::function<void(const TValue &)> changed;           // by the user
    std::function<void(const QString &hint)> describe;     // the choice that the user is at; translated
    std::function<void(const SettingVerdict &)> criticise; // what it didn't take
};

SettingControl make_setting_control(const SettingDescription &setting, const ControlEvents &events,
                                    const CredentialEditor &edit_credential);

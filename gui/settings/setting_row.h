#pragma once

#include "core/settings/app_settings.h"
#include "gui/settings/setting_check.h"
#include "gui/settings/setting_control.h"

#include <QFutureWatcher>
#include <QTimer>

class QToolButton;
class TCSSLookupHtLabel;

// One setting in the settings window. What the user does here stays an edit value until it is applied.
class SettingRow : public QWidget {
public:
    SettingRow(TAppSettings &settings, const SettingDescription &setting,
               const CredentialEditor &edit_credential, QWidget *parent);

    const SettingDescription &setting() const { return setting_; }

    void refresh(); // the edit value has changed elsewhere
    void focus_control() { control_.widget->setFocus(); }

private:
    void take(const TValue &value);
    void describe(const QString &hint);
    void reset();
    void check();
    void show_verdict(const SettingVerdict &verdict);

    TAppSettings &settings_;
    const SettingDescription setting_;
    const SettingControl control_;
    TCSSLookupHtLabel *const description_;
    TCSSLookupHtLabel *const verdict_;
    QToolButton *const reset_;
    QTimer check_delay_;
    QFutureWatcher<SettingVerdict> checked_;
};

#pragma once

#include "core/settings/app_settings.h"
#include "gui/settings/setting_control.h"

#include <QFutureWatcher>
#include <QTimer>

class QBoxLayout;
class QLabel;
class QToolButton;
class TCSSLookupHtLabel;

// One setting in the settings window. What the user does here stays an edit value until it is applied.
class SettingRow : public QWidget {
    Q_OBJECT

public:
    SettingRow(TAppSettings &settings, const SettingDescription &setting,
               const CredentialEditor &edit_credential, QWidget *parent);

    const SettingDescription &setting() const { return setting_; }
    QWidget &control() const { return *control_.widget; }

    void tell_level(const QString &name); // which it takes to see this without a search; empty for none
    void refresh();                       // the edit value has changed elsewhere
    void focus_control() { control_.widget->setFocus(); }

    // Whether what the user changed can't be applied. That is known only when it is no longer being checked.
    bool is_refused() const { return accept_ == EAppSettingAcceptState::acceptstate_error && is_edited(); }
    bool is_being_checked() const { return is_check_due_ && is_edited(); }

signals:
    void checked();

protected:
    void changeEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void place_control(bool is_below);
    bool is_edited() const;
    void take(const TValue &value);
    void describe(const QString &choice_hint);
    void reset();
    void check();
    void take_check();
    void show_verdict(const SettingVerdict &verdict);

    TAppSettings &settings_;
    const SettingDescription setting_;
    const SettingControl control_;
    TCSSLookupHtLabel *const description_;
    TCSSLookupHtLabel *const verdict_;
    QLabel *const level_;
    QToolButton *const reset_;
    QBoxLayout *const line_;
    QBoxLayout *const below_;

    EAppSettingAcceptState accept_ = EAppSettingAcceptState::acceptstate_ok;
    bool is_check_due_ = false;
    QTimer check_delay_;
    QFutureWatcher<SettingVerdict> check_;
};

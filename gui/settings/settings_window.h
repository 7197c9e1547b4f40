#pragma once

#include "core/settings/app_settings.h"
#include "gui/settings/credential_list.h"

#include <QDialog>

class QFrame;
class QLabel;
class QLineEdit;
class QListWidget;
class QListWidgetItem;
class QScrollArea;
class SettingRow;

// Every setting that the user can change, in groups. Accepted once they are content; what they applied before
// stays in any case.
class TSettingsForm : public QDialog {
public:
    // `browsers` are the choices for cookies that this machine offers.
    TSettingsForm(TAppSettings &settings, const QList<TOptionChoice> &browsers,
                  const CredentialEditor &edit_credential, QWidget *parent);

    void done(int result) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Row {
        SettingRow *row;
        QListWidgetItem *entry; // in the list on the left, while it fits a search
    };
    struct Section {
        QLabel *title;
        QFrame *card;
        QListWidgetItem *entry;
        QList<Row> rows = {};
    };

    QWidget *make_side();
    QLayout *make_buttons();
    void make_sections(const QList<TOptionChoice> &browsers, const CredentialEditor &edit_credential);
    void refresh_visibility();
    void jump_to(const QListWidgetItem *entry, bool focus);

    TAppSettings &settings_;
    QLineEdit *const search_;
    QListWidget *const entries_;
    QScrollArea *const scroll_;
    QList<Section> sections_;
};

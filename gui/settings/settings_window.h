#pragma once

#include "core/settings/app_settings.h"
#include "gui/settings/credential_list.h"

#include <QDialog>

class QFrame;
class Note;
class QLabel;
class QLineEdit;
class QListWidget;
class QListWidgetItem;
class QScrollArea;
class SettingRow;
class TTranslationEngine;

// Every setting that the user can change, in groups. Accepted once they are content; what they applied before
// stays in any case.
class TSettingsForm : public QDialog {
public:
    // `browsers` are the choices for cookies that this machine offers.
    TSettingsForm(TAppSettings &settings, const QList<TOptionChoice> &browsers,
                  const CredentialEditor &edit_credential, QWidget *parent,
                  TTranslationEngine *languages = nullptr);

    // Shows these at any level, and begins at the first of them.
    void point_at(const SettingNames &settings);

    void accept() override;
    void done(int result) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Row {
        SettingRow *row;
        QListWidgetItem *entry; // in the list on the left, while it fits a search
    };
    struct Section {
        QWidget *title;
        QFrame *card;
        QListWidgetItem *entry;
        QList<Row> rows = {};
    };

    enum class Wish : quint8 { none, apply, apply_and_close };

    QWidget *make_side();
    QWidget *make_content();
    QWidget *make_problem();
    QLayout *make_buttons();
    void make_sections(const QList<TOptionChoice> &browsers, const CredentialEditor &edit_credential);
    void hook_languages();
    void refresh_visibility();
    void jump_to(const QListWidgetItem *entry, bool focus);
    void follow_scrolling();
    void fulfil(Wish wish);
    void inspect();

    TAppSettings &settings_;
    TTranslationEngine *const languages_;
    QLineEdit *const search_;
    QListWidget *const entries_;
    QScrollArea *const scroll_;
    QLabel *const nothing_found_;
    Note *const problem_count_;
    QWidget *const problem_;
    QList<Section> sections_;
    QList<SettingRow *> rows_; // of all sections
    SettingNames meant_;
    bool is_in_step_ = false; // the list on the left is being followed, or is following
    Wish wish_ = Wish::none;  // that waits for a check
};

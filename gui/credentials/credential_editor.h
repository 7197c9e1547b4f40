#pragma once

#include "core/settings/app_settings.h"
#include "engine/repository/download_repo.h"
#include "gui/credentials/credential_check.h"

#include <QWidget>

class Note;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;

// Into the list of credentials for sites, in the place of the one with its name. False while the user is
// changing that list.
bool store_global(TAppSettings &settings, const TCredential &credential);

// Edits a credential. Whoever shows it decides what becomes of the result.
//
// Passwords are enciphered as they are typed, so that nobody outside sees them.
class Tframe_credential_edit : public QWidget {
    Q_OBJECT

public:
    enum class Place : quint8 {
        window,
        tab,         // of a window about the download
        part_of_form // without buttons, and scrolled with the rest
    };
    Tframe_credential_edit(TDownloadRepo &repo, Place place);

    // The credential of one download, which the window says whom it is for, or of one that is still to come.
    void start_item_editor(const Tvideo_downloader &item);
    void start_item_editor(const TCredential &credential);
    // Stores it, a mended password where it came from. False where that can't be now, which the user is told.
    bool finish_item_editor(Tvideo_downloader &item, TAppSettings &settings);
    // One for all addresses that match its pattern, in a list of such. Behind the list's end it is a new one,
    // which begins as the draft. The pattern is tried on the test address.
    void start_global_editor(const QList<TCredential> &list, qsizetype index, const QString &test_address,
                             const TCredential &draft = {});

    const TCredential &credential() const { return edit_.edited; }
    const CredentialVerdict &verdict() const { return verdict_; }
    bool has_unsaved_changes() const { return verdict_.can_apply(); }

    void do_reset_credential();

signals:
    void checked(); // after every change
    void apply_clicked();
    void edit_as_setting_clicked();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    // What shows one of the fields.
    struct Control {
        QString TCredential::*field;
        QWidget *widget;
        std::function<void()> show;
    };

    QWidget *make_match_area();
    QWidget *make_type_list();
    QWidget *make_fields(ECredentialType type, const QString &caption);
    QWidget *make_buttons();
    void add_text(QString TCredential::*field, QLineEdit *edit);
    void add_secret(QString TCredential::*field, QLineEdit *edit);
    QComboBox *add_choice(QString TCredential::*field, const QString &name);

    void start();
    void show_type();
    void load_tv_providers();
    void check();
    void test_match();

    TDownloadRepo &repo_;
    const Place place_;
    Note *const comment_;
    CredentialEdit edit_;
    QString login_page_; // of the download that it is for
    CredentialVerdict verdict_;

    std::vector<Control> controls_;
    std::map<ECredentialType, QWidget *> groups_; // the fields of each type
    Note *const meant_for_;
    QWidget *match_area_;
    QLineEdit *name_;
    QLineEdit *test_address_;
    Note *test_result_;
    QComboBox *types_;
    QLabel *type_hint_;
    QComboBox *tv_providers_;
    QPushButton *as_setting_;
    QPushButton *revert_;
    QPushButton *apply_;
};

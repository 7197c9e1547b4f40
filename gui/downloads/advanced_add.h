#pragma once

#include "core/settings/app_settings.h"
#include "engine/repository/download_repo.h"
#include "gui/downloads/field_check.h"

#include <QDialog>
#include <QFutureWatcher>

class HeaderEdit;
class PathEdit;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class Switch;
class Tframe_credential_edit;

// Prepares one download in detail, from what the settings say. When the user is content, `add` gets it; it is
// in no list yet.
class TFormAdvancedAdd : public QDialog {
public:
    using Add = std::function<void(std::unique_ptr<Tvideo_downloader> item)>;

    // The address may be empty.
    TFormAdvancedAdd(TDownloadRepo &repo, const TAppSettings &settings, const QString &address,
                     const Add &add, QWidget *parent);

private:
    QWidget *make_source(const QString &address);
    QWidget *make_settings();
    std::unique_ptr<Tvideo_downloader> make_item() const;
    void match_credential();
    void check_folder();
    void check_edit();

    TDownloadRepo &repo_;
    const TAppSettings &settings_;

    QLineEdit *source_;
    PathEdit *folder_;
    QFutureWatcher<FieldCheck> folder_check_;
    FieldCheck folder_verdict_;
    QLabel *folder_hint_;
    QLineEdit *name_;
    QLabel *name_hint_;
    QComboBox *profile_;
    Switch *prefer_playlist_;
    Switch *normalize_;
    Switch *autostart_;
    Tframe_credential_edit *credential_;
    HeaderEdit *headers_;
    QPushButton *start_;
};

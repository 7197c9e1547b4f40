/*
 * Shows what is known of one download in a window with tabs, and saves changes to its credential
 * and headers. The window works on references to the item, the repository, the settings and the
 * question service, so these have to outlive it. Facts come in as lists of MediaFacts, and each
 * page keeps such a list next to the widget it belongs to.
 */
#pragma once

#include "core/settings/app_settings.h"
#include "engine/repository/download_repo.h"
#include "gui/downloads/media_facts.h"
#include "gui/questions/notification_service.h"

#include <QDialog>

class HeaderEdit;
class Note;
class QLabel;
class QPushButton;
class QTabWidget;
class QToolButton;
class Tframe_credential_edit;

// All that is known of a download. Its credential and its request headers can be changed here.
//
// It stays beside the main window, follows its download, and closes with it.
class TInfosForm : public QDialog {
public:
    TInfosForm(Tvideo_downloader &item, TDownloadRepo &repo, TAppSettings &settings,
               TnotificationService &questions, QWidget *parent);

    void reject() override; // asks first if something isn't saved

private:
    // The widget is const, so a page can't be assigned over as a whole. Only its list can be
    // replaced.
    struct FactsPage {
        QWidget *const widget;
        QList<MediaFacts> shown = {};
    };

    QToolButton *make_picture();
    QWidget *make_facts(const QList<MediaFacts> &groups);
    QWidget *make_credential();
    QWidget *make_headers();
    QWidget *make_log();

    void show_item();
    void show_facts(FactsPage &page, const QList<MediaFacts> &groups);
    void show_picture();
    void edit_as_setting();
    bool apply_headers();
    void refresh_headers();
    void show_file(const QString &path);
    void ask_to_save();
    bool save();
    bool save_credential();
    void save_file(QWidget &source, const QString &title, const QString &name,
                   const std::function<bool(const QString &path)> &write, const QString &success,
                   const QString &failure);

    // Members are built in the order they stand here, whatever the order of the initialiser list,
    // so an initialiser may use only members above its own.
    Tvideo_downloader &item_;
    TDownloadRepo &repo_;
    TAppSettings &settings_;
    TnotificationService &questions_;

    QToolButton *const picture_;
    QLabel *const heading_;
    Note *const error_;
    QWidget *const error_card_;
    QTabWidget *const tabs_;
    FactsPage general_;
    FactsPage details_;
    Note *const message_;
    // These start as null, unlike the const pointers above, which the constructor has to set. Code
    // that may run before they are made has to allow for that.
    Tframe_credential_edit *credential_ = nullptr;
    HeaderEdit *headers_ = nullptr;
    Note *headers_warning_ = nullptr;
    QPushButton *revert_headers_ = nullptr;
    QPushButton *apply_headers_ = nullptr;
    bool is_asking_ = false;
};

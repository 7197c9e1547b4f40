#pragma once

#include "gui/log/log_window.h"
#include "gui/main/folders.h"
#include "gui/main/main_window.h"

class TTranslationEngine;

// The main window, and those that open from it.
class Windows {
public:
    Windows(TAppSettings &settings, const Services &services, TDownloadRepo &repo,
            TnotificationService &questions, const QString &log_file_name);

    MainWindow &main_window() { return main_; }
    Folders &folders() { return folders_; }
    void offer_languages(TTranslationEngine &languages);
    void post_init_start(); // the main window has come on the screen

private:
    void open_settings(const SettingNames &meant);
    QDialog *make_settings(const SettingNames &meant);
    void show_information(Tvideo_downloader &item);
    void rename(Tvideo_downloader &item, const QString &name);
    void add_in_detail();
    void edit_credentials(Tvideo_downloader &item);

    TAppSettings &settings_;
    TDownloadRepo &repo_;
    TnotificationService &questions_;
    const RowHost rows_;
    MainWindow main_;
    Folders folders_;
    TLogVisForm log_;
    TTranslationEngine *languages_ = nullptr;
    bool is_started_ = false;
    std::optional<SettingNames> wanted_settings_;                     // asked for before the start was over
    QHash<const Tvideo_downloader *, QPointer<QDialog>> information_; // its window, while that is open
};

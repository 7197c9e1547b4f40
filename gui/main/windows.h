#pragma once

#include "gui/main/main_window.h"
#include "gui/main/start_up.h"

// The main window, and those that open from it.
class Windows {
public:
    Windows(TAppSettings &settings, TDownloadRepo &repo, TnotificationService &questions,
            const std::function<void()> &show_log);

private:
    void open_settings();
    QDialog *make_settings();
    void show_information(Tvideo_downloader &item);
    void add_in_detail();
    void edit_credentials(Tvideo_downloader &item);

    TAppSettings &settings_;
    TDownloadRepo &repo_;
    TnotificationService &questions_;
    const RowHost rows_;
    MainWindow main_;
    StartUp start_up_;
    QHash<const Tvideo_downloader *, QPointer<QDialog>> information_; // its window, while that is open
};

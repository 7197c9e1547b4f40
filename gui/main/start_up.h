#pragma once

#include "gui/main/folder_check.h"
#include "gui/main/main_window.h"

#include <QFutureWatcher>

// What happens once the window is there: the folders are tried, the downloads of the last run come back, and
// yt-dlp and ffmpeg are looked for. Nothing of it keeps the user waiting.
class StartUp : public QObject {
public:
    StartUp(TDownloadRepo &repo, TnotificationService &questions, MainWindow &window,
            const std::function<void()> &open_settings);

    void check_folders();

private:
    void take_folders();
    void check_engines();
    void take_engines(bool found);

    TDownloadRepo &repo_;
    TnotificationService &questions_;
    MainWindow &window_;
    const std::function<void()> open_settings_;
    QFutureWatcher<std::optional<FolderProblem>> folders_;
    bool is_loaded_ = false;
};

#pragma once

#include "core/settings/setting_description.h"
#include "gui/main/folder_check.h"

#include <QFutureWatcher>

class TDownloadRepo;
class TnotificationService;

// The folders that the settings name: the user hears where nothing can be written, and the downloads of the
// last run come back as soon as the working folder is there.
class Folders : public QObject {
public:
    Folders(TDownloadRepo &repo, TnotificationService &questions,
            const std::function<void(const SettingNames &meant)> &open_settings);

    void check_and_load();

private:
    void take_result();

    TDownloadRepo &repo_;
    TnotificationService &questions_;
    const std::function<void(const SettingNames &meant)> open_settings_;
    QFutureWatcher<std::optional<FolderProblem>> check_;
    bool is_loaded_ = false;
};

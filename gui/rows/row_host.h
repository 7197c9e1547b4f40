#pragma once

#include "core/settings/app_settings.h"

class Tvideo_downloader;

// What the rows of the list need from the program around them.
struct RowHost {
    TAppSettings &settings;
    std::function<void(const QString &problem)> tell = {};
    std::function<void(const SettingNames &meant)> open_settings = {};
    std::function<void(Tvideo_downloader &item)> show_information = {};
    std::function<void(Tvideo_downloader &item)> edit_credentials = {};
    std::function<void(Tvideo_downloader &item)> report = {};
    std::function<void(Tvideo_downloader &item, const QString &name)> rename = {};
    std::function<void(Tvideo_downloader &item)> remove = {}; // for its X
};

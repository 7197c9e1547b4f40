#pragma once

#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "tests/core/files/fixture.h"

// The program's settings in a folder of their own.
class Settings : public Files {
protected:
    std::unique_ptr<TAppSettings> new_settings(std::chrono::milliseconds save_delay = std::chrono::hours(1))
    {
        return std::make_unique<TAppSettings>(
            fetchora_settings(), file_, [this](int error) { save_errors_ += error; }, save_delay);
    }

    const QString file_ = path(QStringLiteral("new/settings.json"));
    QList<int> save_errors_;
};

#pragma once

#include "core/settings/app_settings.h"
#include "engine/repository/download_repo.h"

// Hands the settings over to the downloads, now and whenever one changes.
void follow_settings(TAppSettings &settings, TDownloadRepo &repo);

// What a new download starts with.
void apply_defaults(Tvideo_downloader &item, const TAppSettings &settings);

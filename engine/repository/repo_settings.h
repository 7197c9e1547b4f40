#pragma once

#include "core/settings/app_settings.h"
#include "engine/repository/download_repo.h"

// Hands the settings over to the downloads, now and whenever one changes.
void follow_settings(TAppSettings &settings, TDownloadRepo &repo);

#pragma once

#include "core/settings/setting_description.h"

// The settings that somebody heeds by now, and the choices that work.
std::vector<TAppSettingGroup> working_settings(std::vector<TAppSettingGroup> groups);

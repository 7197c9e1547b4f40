#pragma once

#include "gui/theme/icon.h"

// The picture for what the settings table calls "IconLang".
QIcon setting_icon(QStringView name, QPalette::ColorRole color = ThemeRole::soft);

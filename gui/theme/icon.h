#pragma once

#include "gui/theme/theme.h"

#include <QIcon>

// An icon of resources/icons, without ".svg", in a colour of the theme. It follows a change of theme, is
// faint when disabled and has the accent colour when switched on.
QIcon theme_icon(const QString &name, QPalette::ColorRole color = ThemeRole::soft);

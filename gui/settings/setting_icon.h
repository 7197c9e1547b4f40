#pragma once

#include <QIcon>

// The picture for what the settings table calls "IconLang".
QIcon setting_icon(QStringView name);

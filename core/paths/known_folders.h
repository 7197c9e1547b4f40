#pragma once

#include "core/types/enum_set.h"

#include <QStringList>

#include <boost/describe/enum.hpp>

#include <optional>

// Settings name folders by these names: "%KF_USER_DOWNLOADS%/videos". KF_SEARCH_PATH is the whole PATH, not
// one folder.
BOOST_DEFINE_FIXED_ENUM_CLASS(Tknown_folder, quint8, KF_SEARCH_PATH, KF_CURRENT, KF_EXECUTABLE, KF_TEMP,
                              KF_ROOT, KF_SYSTEM, KF_FONTS, KF_PROGRAMFILES32, KF_PROGRAMFILES64, KF_DCIM,
                              KF_USER_ROOT, KF_USER_DOCUMENTS, KF_USER_PICTURES, KF_USER_MUSIC,
                              KF_USER_VIDEOS, KF_USER_DOWNLOADS, KF_USER_RINGTONES, KF_USER_PODCASTS,
                              KF_USER_NOTIFICATIONS, KF_USER_ALARMS, KF_USER_DESKTOP, KF_USER_APPDATA,
                              KF_USER_LOCAL_APPDATA, KF_COMMON_ROOT, KF_COMMON_DOCUMENTS, KF_COMMON_PICTURES,
                              KF_COMMON_MUSICS, KF_COMMON_VIDEOS, KF_COMMON_DOWNLOADS, KF_COMMON_RINGTONES,
                              KF_COMMON_PODCASTS, KF_COMMON_NOTIFICATIONS, KF_COMMON_ALARMS,
                              KF_COMMON_DESKTOP, KF_COMMON_APPDATA)
using Tknown_folder_set = EnumSet<Tknown_folder>;

// The folder of that name, in any case; older names are known too.
std::optional<Tknown_folder> known_folder(QStringView name);

namespace TPath {

// Created if missing; empty where there is none.
QString GetSpecialFolderName(Tknown_folder folder);
QString GetTrashFolder();

// The absolute folders of PATH: an empty or relative item would stand for the current folder.
QStringList GetEnvironmentSearchPathes();

} // namespace TPath

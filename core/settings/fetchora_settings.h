#pragma once

#include "core/settings/setting_description.h"
#include "core/settings/stored_types.h"

#include <QStringList>

// The names and numbers of these stand in the settings file, so new values come last.

BOOST_DEFINE_FIXED_ENUM_CLASS(EDownloadMode, quint8, Manual, Clipboard, Radar, Latest)

BOOST_DEFINE_FIXED_ENUM_CLASS(EGUIDownloadModeState, quint8, Manual, Clipboard, Radar_startup, Radar_running,
                              Radar_broken)

BOOST_DEFINE_FIXED_ENUM_CLASS(EPlaylistPolicy, quint8, prefer_video, prefer_playlist, ask)

BOOST_DEFINE_FIXED_ENUM_CLASS(ERedownloadPolicy, quint8, never, always, ask)

BOOST_DEFINE_FIXED_ENUM_CLASS(EConversionProfile, quint8, copy, mp4, mkv, mov, mp3)

// Every setting that the program can be asked for: settings.value(setting::gui_scale).
namespace setting {

inline constexpr SettingKey<EAppSettingExpertise> settings_expertise{"settings_expertise"};
inline constexpr SettingKey<QString> lang_langid{"lang_langid"};
inline constexpr SettingKey<QString> lang_translator_id{"lang_translator_id"};
inline constexpr SettingKey<float> gui_scale{"gui_scale"};
inline constexpr SettingKey<QString> gui_theme{"gui_theme"};
inline constexpr SettingKey<bool> gui_use_skia{"gui_use_skia"};
inline constexpr SettingKey<bool> gui_enable_anim{"gui_enable_anim"};
inline constexpr SettingKey<TAutoUpdateRules> update_rule{"update_rule"};
inline constexpr SettingKey<bool> search_beta{"search_beta"};
inline constexpr SettingKey<QString> working_folder{"working_folder"};
inline constexpr SettingKey<QStringList> former_working_folders{"former_working_folders"};
inline constexpr SettingKey<QString> target_folder{"target_folder"};
inline constexpr SettingKey<EDownloadMode> download_mode{"download_mode"};
inline constexpr SettingKey<int> probe_max{"probe_max"};
inline constexpr SettingKey<int> download_max{"download_max"};
inline constexpr SettingKey<int> postprocess_max{"postprocess_max"};
inline constexpr SettingKey<bool> automatic_subtitles{"automatic_subtitles"};
inline constexpr SettingKey<bool> purge_finished{"purge_finished"};
inline constexpr SettingKey<eTargetResolution> target_resolution{"target_resolution"};
inline constexpr SettingKey<EConversionProfile> conversion_profile{"conversion_profile"};
inline constexpr SettingKey<bool> audio_normalize{"audio_normalize"};
inline constexpr SettingKey<QStringList> subtitle_languages{"subtitle_languages"};
inline constexpr SettingKey<bool> prefer_download_speed{"prefer_download_speed"};
inline constexpr SettingKey<bool> autostart_download{"autostart_download"};
inline constexpr SettingKey<EPlaylistPolicy> prefer_playlist{"prefer_playlist"};
inline constexpr SettingKey<ERedownloadPolicy> redownload_policy{"redownload_policy"};
inline constexpr SettingKey<QList<TCredential>> auth_credentials{"auth_credentials"};
inline constexpr SettingKey<QString> cookie_from_browser{"cookie_from_browser"};
inline constexpr SettingKey<bool> radar_heuristic{"radar_heuristic"};
inline constexpr SettingKey<qint64> radar_minimum_size_mb{"radar_minimum_size_mb"};
inline constexpr SettingKey<QStringList> radar_mime_types_excluded{"radar_mime_types_excluded"};
inline constexpr SettingKey<QStringList> radar_headers_removed{"radar_headers_removed"};
inline constexpr SettingKey<QStringList> radar_files_excluded{"radar_files_excluded"};
inline constexpr SettingKey<QStringList> fragment_blacklist{"fragment_blacklist"};
inline constexpr SettingKey<QStringList> ads_blacklist{"ads_blacklist"};
inline constexpr SettingKey<EGUIDownloadModeState> runtime_download_mode_state{"runtime_download_mode_state"};

} // namespace setting

// The one table of the settings, as the settings window shows them.
std::vector<TAppSettingGroup> fetchora_settings();

QString settings_path();

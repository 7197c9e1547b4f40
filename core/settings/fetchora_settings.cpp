#include "core/settings/fetchora_settings.h"

#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/paths/environment.h"
#include "core/settings/option_choices.h"
#include "core/settings/radar_defaults.h"

#include <QDir>
#include <QStandardPaths>

using namespace Qt::StringLiterals;
using enum EAppSettingExpertise;
using enum SettingEditor;

namespace {

template <class T>
SettingDescription row(SettingKey<T> key, const std::type_identity_t<T> &default_value,
                       EAppSettingExpertise level = {}, SettingEditor editor = {}, const QString &icon = {},
                       const QString &title = {}, const QString &hint = {}, SettingDescription more = {})
{
    more.key = key.name;
    more.default_value = TValue(default_value);
    more.level = level;
    more.editor = editor;
    more.icon = icon;
    more.title = title;
    more.hint = hint;
    return more;
}

QString user_folder(QStandardPaths::StandardLocation location, const QString &name)
{
    QString folder = QStandardPaths::writableLocation(location) + name;
    const QString home = QDir::homePath();
    return folder.startsWith(home + u'/') ? folder.replace(0, home.size(), u"~"_s) : folder;
}

QList<TOptionChoice> subtitle_choices()
{
    const QList<TOptionChoice> choices = {
        {u"all"_s, translatable(u"All available"_s),
         translatable(u"Select all subtitles available. <strong>Warning:</strong> This can mean a lot !"_s)}};
    return choices + build_localelist(get_international().select_distinct_lang());
}

QList<TOptionChoice> with_help(QList<TOptionChoice> choices, const QStringList &help_strings)
{
    init_help(choices, help_strings);
    return choices;
}

QList<TOptionChoice> download_modes()
{
    return with_help(
        {{EDownloadMode::Manual, translatable(u"Manual"_s),
          translatable(u"URL for media to download must be drag/dropped or entered manually"_s)},
         {EDownloadMode::Clipboard, translatable(u"Clipboard"_s),
          translatable(
              u"Clipboard is analysed in the background to add automatically media to the download list"_s)},
         {EDownloadMode::Radar, translatable(u"Radar"_s),
          translatable(
              u"Your browsing experience is analysed in the background to add automatically media to the download list"_s)},
         {EDownloadMode::Latest, translatable(u"Latest mode"_s),
          translatable(u"The download mode start as the latest download mode used"_s)}},
        {u"Manual download mode: drag/drop or copy/paste URL to initiate download"_s,
         u"Clipboard download mode: URL copied in the clipboard are analysed in the background to initiate download"_s,
         u"Radar download mode: All your browsing experience is analysed in the background to initiate download"_s,
         u"Latest mode: Use the latest download mode at the application shutdown"_s});
}

QList<TOptionChoice> update_rules()
{
    return with_help(
        {{TAutoUpdateRules::UpdateRule_EachStart, translatable(u"each start"_s),
          translatable(u"Search for update each time the software start, prompt for installation (best)"_s)},
         {TAutoUpdateRules::UpdateRule_Daily, translatable(u"daily"_s),
          translatable(u"Search for update once a day, prompt for installation"_s)},
         {TAutoUpdateRules::UpdateRule_Weekly, translatable(u"weekly"_s),
          translatable(u"Search for update once a week, prompt for installation"_s)},
         {TAutoUpdateRules::UpdateRule_Monthly, translatable(u"monthly"_s),
          translatable(u"Search for update once a month, prompt for installation"_s)},
         {TAutoUpdateRules::UpdateRule_OnceAVersion, translatable(u"once a version"_s),
          translatable(
              u"Search for a new update once for each newly installed version, prompt for installation (not recommended)"_s)},
         {TAutoUpdateRules::UpdateRule_Never, translatable(u"never"_s),
          translatable(u"Do not search for update. The software will not be automatically updated"_s)},
         {TAutoUpdateRules::UpdateRule_FullAuto, translatable(u"automatic"_s),
          translatable(
              u"Search for update each time the software start, automatically start the installation without prompting"_s)}},
        {u"Search for update each time the software start"_s, u"Search for update once per day"_s,
         u"Search for update once a week"_s, u"Search for update once a month"_s,
         u"Search for update once per each software version"_s, u"Do not check for update"_s,
         u"Search for update each time the software start and Update automatically if an update was found"_s});
}

QList<TOptionChoice> conversion_profiles()
{
    return with_help(
        {{EConversionProfile::copy, translatable(u"copy (no changes)"_s),
          translatable(u"Copy the media as is, do not change its format"_s), translatable(u"copy"_s)},
         {EConversionProfile::mp4, translatable(u"mp4 (the most compatible)"_s),
          translatable(u"Convert the media to MP4 format if needed and possible"_s), translatable(u"mp4"_s)},
         {EConversionProfile::mkv, translatable(u"mkv (recent players)"_s),
          translatable(u"Convert the media to MKV or WEBM format if needed and possible"_s),
          translatable(u"mkv"_s)},
         {EConversionProfile::mov, translatable(u"mov (old players)"_s),
          translatable(u"Convert the media to MOV format if needed and possible"_s), translatable(u"mov"_s)},
         {EConversionProfile::mp3, translatable(u"mp3 (audio only)"_s),
          translatable(u"Convert the media to MP3 audio, stripping all video if any"_s),
          translatable(u"mp3"_s)}},
        {u"Copy the media as is, do not change its format"_s,
         u"Convert the media to MP4 format if needed and possible"_s,
         u"Convert the media to MKV format if needed and possible"_s,
         u"Convert the media to MOV format if needed and possible"_s,
         u"Convert the media to MP3 audio, stripping all video if any"_s});
}

TOptionChoice no_browser()
{
    TOptionChoice choice(QString(), translatable(u"do not use"_s),
                         translatable(u"Do not use authentication data from browser"_s));
    choice.name = u"none"_s;
    return choice;
}

TAppSettingGroup not_shown()
{
    return {.settings = {
                row(setting::settings_expertise, settingexpertise_intermediate),
                row(setting::runtime_download_mode_state, EGUIDownloadModeState::Manual),
                row(setting::former_working_folders, {}),
            }};
}

TAppSettingGroup general()
{
    return {
        .icon = u"settings"_s,
        .title = translatable(u"General"_s),
        .hint = translatable(u"General settings"_s),
        .settings = {
            row(setting::lang_langid, u"user"_s, settingexpertise_intermediate, ProgramLanguage, u"globe"_s,
                translatable(u"Language"_s), translatable(u"Set the language of the software"_s),
                {.search_tags = translatable(u"translation english"_s)}),
            row(setting::lang_translator_id, {}, settingexpertise_expert, TranslatorId, u"language"_s,
                translatable(u"Custom translation"_s),
                translatable(u"Set a translator ID to obtain non-public translations"_s),
                {.search_tags = translatable(u"translator language"_s),
                 .editor_text = translatable(u"Enter your Translator ID"_s)}),
            row(setting::download_mode, EDownloadMode::Manual, settingexpertise_intermediate, Choice,
                u"download"_s, translatable(u"Download mode at startup"_s),
                translatable(u"Define what mode for adding downloads is used when starting the software"_s),
                {.search_tags = translatable(u"clipboard radar manual browser"_s),
                 .choices = download_modes()}),
            row(setting::update_rule, TAutoUpdateRules::UpdateRule_Daily, settingexpertise_intermediate,
                Choice, u"update"_s, translatable(u"Update rules"_s),
                translatable(u"Set how and when the software updates are searched from Internet"_s),
                {.search_tags = translatable(u"upgrade new version"_s), .choices = update_rules()}),
            row(setting::search_beta, false, settingexpertise_advanced, CheckBox, u"warning"_s,
                translatable(u"Allow Beta version"_s),
                translatable(
                    u"Allow the update engine to search for Beta (unstable) version. Use it at your own risk !"_s),
                {.search_tags = translatable(u"update test unstable new version"_s),
                 .editor_text = translatable(u"Enable search of Beta build"_s)}),
            row(setting::probe_max, 4, settingexpertise_advanced, Number, u"search"_s,
                translatable(u"Maximum info fetch"_s),
                translatable(
                    u"Set the maximum number of simultaneous analysis of sources that can run at the same time. Reasonable setting [2..4]"_s),
                {.search_tags = translatable(u"parallel simultaneous at the same time at once number"_s),
                 .limits = {{{1, translatable(u"One analysis can run at any time"_s)},
                             {32, translatable(u"Maximum of 32 analysis running simultaneously"_s)}}}}),
            row(setting::download_max, 4, settingexpertise_advanced, Number, u"download"_s,
                translatable(u"Maximum download"_s),
                translatable(
                    u"Set the maximum number of simultaneous download that can run at the same time. Reasonable setting [2..4]"_s),
                {.search_tags =
                     translatable(u"parallel simultaneous at the same time at once number downloads"_s),
                 .limits = {{{1, translatable(u"One download can run at any time"_s)},
                             {32, translatable(u"Maximum of 32 download running simultaneously"_s)}}}}),
            row(setting::postprocess_max, 4, settingexpertise_advanced, Number, u"convert"_s,
                translatable(u"Maximum conversion"_s),
                translatable(
                    u"Set the maximum number of simultaneous conversion / post processing that can run at the same time. Reasonable setting [2..4]"_s),
                {.search_tags =
                     translatable(u"parallel simultaneous at the same time at once number convert"_s),
                 .limits = {{{1, translatable(u"One conversion can run at any time"_s)},
                             {32, translatable(u"Maximum of 32 conversion running simultaneously"_s)}}}}),
            row(setting::purge_finished, true, settingexpertise_intermediate, CheckBox, u"broom"_s,
                translatable(u"Purge finished items"_s),
                translatable(
                    u"When software is shutdown, automatically remove finished tasks so they will not appear on the next startup"_s),
                {.search_tags = translatable(u"clear clean delete remove done history list"_s),
                 .editor_text = translatable(u"Remove finished download on shutdown"_s)}),
            row(setting::gui_use_skia, false, settingexpertise_expert, CheckBox, u"monitor"_s,
                translatable(u"Use SKIA renderer"_s),
                translatable(u"Globally use Google's SKIA library for the graphic user interface."_s),
                {.search_tags = translatable(u"graphics"_s),
                 .editor_text = translatable(u"Use Google's SKIA rendered"_s)}),
            row(setting::gui_enable_anim, true, settingexpertise_expert, CheckBox, u"play"_s,
                translatable(u"Enable animations"_s),
                translatable(
                    u"Enable/disable animations, to use if GUI is irresponsive or doesn't refresh."_s),
                {.search_tags = translatable(u"motion slow"_s),
                 .editor_text = translatable(u"Enable animated icons and progressbar"_s)}),
        }};
}

TAppSettingGroup download()
{
    return {
        .icon = u"download"_s,
        .title = translatable(u"Download"_s),
        .hint = translatable(u"All settings about download"_s),
        .settings = {
            row(setting::target_folder, user_folder(QStandardPaths::DocumentsLocation, u"/Fetchora"_s),
                settingexpertise_basic, Folder, u"folder"_s, translatable(u"Download folder"_s),
                translatable(
                    u"Set the target directory for the final files after download and conversion."_s),
                {.search_tags = translatable(
                     u"where save saved location place path directory target output destination files"_s),
                 .check = &check_folder}),
            row(setting::working_folder,
                user_folder(QStandardPaths::GenericDataLocation, u"/ZEM/Fetchora/6/temp"_s),
                settingexpertise_expert, Folder, u"folder"_s, translatable(u"Working folder"_s),
                translatable(u"Set the directory where to store the temporary data and files."_s),
                {.search_tags =
                     translatable(u"where location place path directory temporary temp disk space"_s),
                 .check = &check_folder}),
            row(setting::autostart_download, false, settingexpertise_intermediate, CheckBox, u"check"_s,
                translatable(u"Auto start"_s),
                translatable(
                    u"Automatically start to download a source as soon as its analysis is completed without error."_s),
                {.search_tags = translatable(u"automatic begin at once"_s),
                 .editor_text = translatable(u"Automatically start to download"_s)}),
            row(setting::prefer_playlist, EPlaylistPolicy::ask, settingexpertise_intermediate, Choice,
                u"playlist"_s, translatable(u"Prefer playlist"_s),
                translatable(
                    u"If a link contains both video and playlist, use entire playlist instead of video only."_s),
                {.search_tags = translatable(u"list album series"_s),
                 .choices =
                     {{EPlaylistPolicy::prefer_video, translatable(u"Prefer video"_s),
                       translatable(u"If a link contains both a playlist and a video, use the video link"_s)},
                      {EPlaylistPolicy::prefer_playlist, translatable(u"Prefer playlist"_s),
                       translatable(
                           u"If a link contains both a playlist and a video, use the playlist link"_s)},
                      {EPlaylistPolicy::ask, translatable(u"Ask"_s),
                       translatable(u"If a link contains both a playlist and a video, ask what to do"_s)}}}),
            row(setting::auth_credentials, {}, settingexpertise_advanced, CredentialList, u"key"_s,
                translatable(u"Authentication"_s),
                translatable(u"Credentials to be used to access a given web site."_s),
                {.search_tags = translatable(u"login log in sign in password user account credentials"_s)}),
            row(setting::cookie_from_browser, {}, settingexpertise_intermediate, Browser, u"cookie"_s,
                translatable(u"Cookies from browser"_s),
                translatable(u"What browser must be used for automatic authentification"_s),
                {.search_tags = translatable(u"login log in sign in password account firefox chrome"_s),
                 .choices = {no_browser()}}),
            row(setting::redownload_policy, ERedownloadPolicy::never, settingexpertise_intermediate, Choice,
                u"retry"_s, translatable(u"Re-download"_s),
                translatable(
                    u"If a given media is already downloaded, what policy if a re-download is asked ?"_s),
                {.search_tags = translatable(u"again twice repeat duplicate"_s),
                 .choices = {{ERedownloadPolicy::never, translatable(u"Never"_s),
                              translatable(u"Do not re-download"_s)},
                             {ERedownloadPolicy::always, translatable(u"Always"_s),
                              translatable(u"Systematically re-download"_s)},
                             {ERedownloadPolicy::ask, translatable(u"Ask"_s),
                              translatable(u"Ask what to do"_s)}}}),
        }};
}

TAppSettingGroup source_selection()
{
    return {
        .icon = u"sliders"_s,
        .title = translatable(u"Source Auto Selection"_s),
        .hint = translatable(
            u"Control what preset will be automatically applied when a new source is added to the list"_s),
        .settings = {
            row(setting::target_resolution, eTargetResolution::video_best, settingexpertise_intermediate,
                Choice, u"monitor"_s, translatable(u"Prefered Resolution"_s),
                translatable(
                    u"Preset the prefered resolution to download when a source is added to the list"_s),
                {.search_tags = translatable(u"preferred quality size 4k 1080p 720p 480p"_s),
                 .choices =
                     {{eTargetResolution::video_best, translatable(u"Best"_s),
                       translatable(u"Select the best (biggest) resolution available in the source"_s),
                       translatable(u"BEST"_s)},
                      {eTargetResolution::video_fhd, translatable(u"Full HD"_s),
                       translatable(u"Full HD (1920x1080) resolution or lower"_s), translatable(u"FHD"_s)},
                      {eTargetResolution::video_hd, translatable(u"HD 720p"_s),
                       translatable(u"HD (1280×720) aka 720p resolution or lower"_s), translatable(u"HD"_s)},
                      {eTargetResolution::video_sd, translatable(u"SD 480p"_s),
                       translatable(u"SD (1024×480) aka 480p resolution or lower"_s),
                       translatable(u"SD"_s)}}}),
            row(setting::subtitle_languages, {}, settingexpertise_intermediate, LanguageList, u"subtitles"_s,
                translatable(u"Subtitle languages"_s),
                translatable(u"Prefered subtitles languages to include in the target"_s),
                {.search_tags = translatable(u"captions"_s), .choices = subtitle_choices()}),
            row(setting::automatic_subtitles, false, settingexpertise_advanced, CheckBox, u"subtitles"_s,
                translatable(u"Automatic subtitles"_s),
                translatable(
                    u"Search and include automatic (AI generated) subtitles if they are available"_s),
                {.search_tags = translatable(u"captions speech"_s),
                 .editor_text = translatable(u"Search automatic (AI generated) subtitles"_s)}),
            row(setting::prefer_download_speed, false, settingexpertise_advanced, CheckBox, u"speed"_s,
                translatable(u"Prefer speed"_s),
                translatable(
                    u"Decide what is your preference between download speed (faster download) or video resolution (better quality)"_s),
                {.search_tags = translatable(u"fast quick quality slow"_s),
                 .editor_text = translatable(u"Prefer download speed over video quality"_s)}),
        }};
}

TAppSettingGroup media_detection()
{
    return {
        .icon = u"radar"_s,
        .title = translatable(u"Media detection"_s),
        .hint = translatable(u"All settings about the automatic (radar) detection engine"_s),
        .settings = {
            row(setting::radar_heuristic, true, settingexpertise_advanced, CheckBox, u"radar"_s,
                translatable(u"Heuristic detection"_s),
                translatable(
                    u"Perform heuristic detection. Will download more media including some false positive."_s),
                {.search_tags = translatable(u"radar browser find"_s),
                 .editor_text = translatable(u"Heuristic analysis"_s)}),
            row(setting::radar_minimum_size_mb, 50, settingexpertise_intermediate, Number, u"sliders"_s,
                translatable(u"Download size"_s),
                translatable(u"Set the minimum downloaded size to be added to the list."_s),
                {.search_tags = translatable(u"radar minimum small megabytes"_s),
                 .limits = {{{0, translatable(u"No minimum size"_s)},
                             {32768, translatable(u"minimum of 32 Gb."_s)}}}}),
            row(setting::radar_mime_types_excluded, radar_defaults::mime_types_excluded(),
                settingexpertise_expert, TextList, u"filter"_s, translatable(u"Mime types filter"_s),
                translatable(u"List of MIME types to be excluded for detection"_s),
                {.search_tags = translatable(u"radar exclude ignore"_s)}),
            row(setting::radar_headers_removed, radar_defaults::headers_removed(), settingexpertise_expert,
                TextList, u"filter"_s, translatable(u"Headers filter"_s),
                translatable(
                    u"List of headers to be stripped when passing the media to the download engine"_s),
                {.search_tags = translatable(u"radar exclude ignore"_s)}),
            row(setting::radar_files_excluded, radar_defaults::files_excluded(), settingexpertise_expert,
                TextList, u"filter"_s, translatable(u"File extensions filter"_s),
                translatable(u"List of files extensions to be excluded for detection"_s),
                {.search_tags = translatable(u"radar exclude ignore"_s)}),
            row(setting::fragment_blacklist, radar_defaults::fragment_blacklist(), settingexpertise_expert,
                TextList, u"filter"_s, translatable(u"Fragments blacklist"_s),
                translatable(
                    u"Define regular expression or straight URL to exclude from the detection. Handle fragments (HLS) streaming video"_s),
                {.search_tags = translatable(u"radar exclude ignore block"_s), .check = &check_pattern}),
            row(setting::ads_blacklist, radar_defaults::ads_blacklist(), settingexpertise_advanced, TextList,
                u"filter"_s, translatable(u"Ads blacklist"_s),
                translatable(
                    u"Define regular expression or straight URL of Ads provider that should not trigger addition to the download list"_s),
                {.search_tags = translatable(u"radar advertising exclude ignore block"_s)}),
        }};
}

TAppSettingGroup conversion()
{
    return {.icon = u"convert"_s,
            .title = translatable(u"Conversion"_s),
            .hint = translatable(u"All settings about the conversion engine"_s),
            .settings = {
                row(setting::conversion_profile, EConversionProfile::copy, settingexpertise_intermediate,
                    Choice, u"convert"_s, translatable(u"Conversion profile"_s),
                    translatable(u"What is the format you want as output"_s),
                    {.search_tags =
                         translatable(u"mp3 mp4 mkv mov music audio only sound song video format convert"_s),
                     .choices = conversion_profiles()}),
                row(setting::audio_normalize, false, settingexpertise_advanced, CheckBox, u"volume"_s,
                    translatable(u"Audio level"_s),
                    translatable(u"Dynamically boost or reduce audio level to a comfy value"_s),
                    {.search_tags = translatable(u"volume loud quiet sound normalize"_s),
                     .editor_text = translatable(u"Normalize audio"_s)}),
            }};
}

TAppSettingGroup accessibility()
{
    return {
        .icon = u"people"_s,
        .title = translatable(u"Accessibility"_s),
        .hint = translatable(u"Accessibility settings"_s),
        .settings = {
            row(setting::gui_scale, 1, settingexpertise_basic, Number, u"text-size"_s,
                translatable(u"Visual scale"_s),
                translatable(u"How large everything is, as far as the screen has room for it."_s),
                {.search_tags = translatable(u"size zoom big large small font text"_s),
                 .limits = {{{0.5, translatable(u"Minimum scale (1/2x) for the user interface"_s)},
                             {4,
                              translatable(u"Maximum scale for the user interface, 4x magnification"_s)}}}}),
            row(setting::gui_theme, u"light"_s, settingexpertise_basic, Choice, u"palette"_s,
                translatable(u"Visual theme"_s), {},
                {.search_tags = translatable(u"dark light colour color night mode"_s),
                 .choices = {{u"dark"_s, translatable(u"dark"_s),
                              translatable(u"Visual theme with dark background and light text color"_s)},
                             {u"light"_s, translatable(u"light"_s),
                              translatable(u"Visual theme with light background and dark text color"_s)}}}),
        }};
}

} // namespace

std::vector<TAppSettingGroup> fetchora_settings()
{
    return {not_shown(),       general(),    download(),     source_selection(),
            media_detection(), conversion(), accessibility()};
}

QString settings_path()
{
    return TPath::ResolveEnvVarReferences(u"~/.ZEM/Fetchora/6/settings.json", false);
}

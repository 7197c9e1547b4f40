/*
 * Translates the icon names of the settings table into icons of the theme. setting_icon searches a
 * fixed table, so a new name needs an entry there.
 */
#include "gui/settings/setting_icon.h"

using namespace Qt::StringLiterals;

namespace {

// Both members point to literals, so the table can be built at compile time and copies no text.
struct SettingIcon {
    QLatin1StringView name;
    const char *file;
};

// Names should be unique, because the first match wins, but files may be shared: "IconSkia" and
// "IconTargetResolution" both use "monitor". The order has no meaning.
constexpr SettingIcon setting_icons[] = {
    {"IconAdblock"_L1, "filter"},
    {"IconAllowBeta"_L1, "warning"},
    {"IconAnim"_L1, "play"},
    {"IconAudioNormalize"_L1, "volume"},
    {"IconAutoStart"_L1, "check"},
    {"IconAutoSub"_L1, "subtitles"},
    {"IconConversionProfile"_L1, "convert"},
    {"IconCookie"_L1, "cookie"},
    {"IconCredential"_L1, "key"},
    {"IconCustomTranslation"_L1, "language"},
    {"IconDownload"_L1, "download"},
    {"IconDownloadMax"_L1, "download"},
    {"IconFilter"_L1, "filter"},
    {"IconGroupAccessibility"_L1, "people"},
    {"IconGroupAppearance"_L1, "settings"},
    {"IconGroupConversion"_L1, "convert"},
    {"IconGroupUpdate"_L1, "sliders"},
    {"IconHeuristic"_L1, "radar"},
    {"IconLang"_L1, "globe"},
    {"IconMaxAnalysis"_L1, "search"},
    {"IconMaxConversion"_L1, "convert"},
    {"IconMinimumSize"_L1, "sliders"},
    {"IconOutputFolder"_L1, "folder"},
    {"IconPlaylist"_L1, "playlist"},
    {"IconPreferSpeed"_L1, "speed"},
    {"IconPurgeFinished"_L1, "broom"},
    {"IconRadar"_L1, "radar"},
    {"IconRedownload"_L1, "retry"},
    {"IconSkia"_L1, "monitor"},
    {"IconSubtitleLang"_L1, "subtitles"},
    {"IconTargetResolution"_L1, "monitor"},
    {"IconUpdateRule"_L1, "update"},
    {"IconVisualScale"_L1, "text-size"},
    {"IconVisualTheme"_L1, "palette"},
    {"IconWorkingFolder"_L1, "folder"},
};

} // namespace

QIcon setting_icon(QStringView name, QPalette::ColorRole color)
{
    // "IconLang" yields the theme's "globe" in the colour asked for. The comparison is exact,
    // including case.
    for (const SettingIcon &icon : setting_icons)
        if (icon.name == name)
            return theme_icon(QString::fromLatin1(icon.file), color);
    // An unknown name gives a null icon, which the caller can tell by isNull().
    return {};
}

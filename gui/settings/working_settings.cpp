#include "gui/settings/working_settings.h"

#include "core/settings/fetchora_settings.h"

namespace {

// Nothing reads these yet, so a switch for them would change nothing. Whoever builds what they are for takes
// them out of here.
constexpr QLatin1StringView without_effect[] = {
    // translations
    setting::lang_langid.name,
    setting::lang_translator_id.name,
    // updates
    setting::update_rule.name,
    setting::search_beta.name,
    // radar mode, and its choice among the download modes
    setting::radar_heuristic.name,
    setting::radar_minimum_size_mb.name,
    setting::radar_mime_types_excluded.name,
    setting::radar_headers_removed.name,
    setting::radar_files_excluded.name,
    setting::fragment_blacklist.name,
    setting::ads_blacklist.name,
    // formats are chosen by their quality alone
    setting::prefer_download_speed.name,
    // a second download of the same file always asks
    setting::redownload_policy.name,
};

bool is_radar_mode(const TOptionChoice &choice)
{
    const auto *mode = choice.value.get<EDownloadMode>();
    return mode && *mode == EDownloadMode::Radar;
}

} // namespace

std::vector<TAppSettingGroup> working_settings(std::vector<TAppSettingGroup> groups)
{
    for (TAppSettingGroup &group : groups) {
        std::erase_if(group.settings, [](const SettingDescription &setting) {
            return std::ranges::find(without_effect, setting.key) != std::end(without_effect);
        });
        for (SettingDescription &setting : group.settings)
            setting.choices.removeIf(is_radar_mode);
    }
    // The table also holds what is never shown, in a group without a title.
    std::erase_if(groups, [](const TAppSettingGroup &group) {
        return group.title.isEmpty() || group.settings.empty();
    });
    return groups;
}

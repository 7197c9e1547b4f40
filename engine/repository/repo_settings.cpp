/*
 * Carries settings into the repository: each value is applied once at the start, and again by a
 * handler whenever it changes. Most go straight into the shared surroundings, while the
 * credentials are rebuilt as a whole and the working folder also updates the list of former ones.
 * The handlers keep references to the settings and the repository, so both must live as long as a
 * change can be reported. New downloads get their own defaults separately.
 */
#include "engine/repository/repo_settings.h"

#include "core/settings/fetchora_settings.h"
#include "core/settings/setting_check.h"
#include "core/types/enum_names.h"

namespace {

template <class T>
void follow(TAppSettings &settings, SettingKey<T> key,
            const std::type_identity_t<std::function<void(const T &)>> &take)
{
    // Applied before the handler is registered, as that one hears only of later changes.
    take(settings.value(key));
    settings.set_on_change(key, take);
}

} // namespace

void follow_settings(TAppSettings &settings, TDownloadRepo &repo)
{
    ItemSurroundings &surroundings = repo.surroundings();
    follow(settings, setting::probe_max, [&](int most) { surroundings.info_queue.set_running_max(most); });
    follow(settings, setting::download_max,
           [&](int most) { surroundings.download_queue.set_running_max(most); });
    follow(settings, setting::postprocess_max,
           [&](int most) { surroundings.convert_queue.set_running_max(most); });
    follow(settings, setting::automatic_subtitles,
           [&](bool search) { surroundings.automatic_subtitles = search; });
    follow(settings, setting::autostart_download, [&](bool starts) { surroundings.starts_titles = starts; });
    follow(settings, setting::target_resolution,
           [&](eTargetResolution preset) { surroundings.preset_format = enum_value_to_name(preset); });
    follow(settings, setting::former_working_folders,
           [&](const QStringList &folders) { repo.former_folders() = folders; });
    QString &working_folder = surroundings.storage.working_folder;
    working_folder = folder_meant(settings.value(setting::working_folder));
    // Not done with follow(), since the handler needs the old folder as well, and the first value
    // replaces none.
    settings.set_on_change(setting::working_folder, [&](const QString &folder) {
        // Must come before the assignment below, while working_folder is still the old one.
        QStringList former = repo.former_folders() + QStringList{working_folder};
        working_folder = folder_meant(folder);
        former.removeDuplicates();
        // A folder that is in use again is no longer a former one: with A as former and B in use,
        // a change to A leaves only B in the list.
        former.removeAll(working_folder);
        settings.commit_value(setting::former_working_folders, former);
    });
    follow(settings, setting::target_folder, [&](const QString &folder) {
        surroundings.storage.target_folder = folder_meant(folder);
        // The flat list is needed to reach the titles inside playlists too.
        for (Tvideo_downloader *item : repo.getlist(true))
            item->follow_target_folder();
    });

    // Both belong to one list, which is made anew so that removed credentials go too.
    const auto take_credentials = [&settings, &repo](const auto &) {
        CredentialList credentials;
        credentials.set_cookie_from_browser(settings.value(setting::cookie_from_browser));
        for (const TCredential &credential : settings.value(setting::auth_credentials))
            credentials.add_credential(credential, true);
        repo.set_credentials(credentials);
    };
    follow(settings, setting::cookie_from_browser, take_credentials);
    // Each of these two calls applies the whole list at once, so the repository gets it twice at
    // the start.
    follow(settings, setting::auth_credentials, take_credentials);
}

void apply_defaults(Tvideo_downloader &item, const TAppSettings &settings)
{
    // Read once, with no handler: a later change of these settings doesn't reach an item through
    // here.
    item.set_audio_normalize(settings.value(setting::audio_normalize));
    item.set_target_container(container_for(settings.value(setting::conversion_profile)));
    item.set_subtitle_languages(settings.value(setting::subtitle_languages).join(u' '));
}

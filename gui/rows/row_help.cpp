/*
 * Turns the ways out of an error into captions, icons and actions for buttons: the known ones are
 * listed, those not asked for are dropped, and the solution goes to the end.
 */
#include "gui/rows/row_help.h"

#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "engine/item/video_downloader.h"

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

QList<HelpAction> help_actions(Tvideo_downloader &item, const RowHost &host, const WaysOut &help)
{
    // The actions run long after this call: meant is copied, while item and host are only referred
    // to and must outlive the buttons.
    const auto to_settings = [&host](RowHelp way, const SettingNames &meant) -> HelpAction {
        return {way, translate(u"Open settings"_s), u"settings"_s,
                [&host, meant] { host.open_settings(meant); }};
    };
    QList<HelpAction> actions{
        {RowHelp::report, translate(u"Report"_s), u"bug"_s, [&] { host.report(item); }},
        {RowHelp::credentials, translate(u"Credentials"_s), u"key"_s, [&] { host.edit_credentials(item); }},
        to_settings(RowHelp::open_settings, {}),
        to_settings(RowHelp::choose_folders, {setting::target_folder.name, setting::working_folder.name}),
        to_settings(RowHelp::choose_working_folder, {setting::working_folder.name}),
        to_settings(RowHelp::choose_conversion, {setting::conversion_profile.name}),
        {RowHelp::retry, translate(u"Retry"_s), u"retry"_s, [&item] { item.try_again(); }},
    };
    const auto is_solution = [&](const HelpAction &action) { return action.help == help.solution; };
    actions.removeIf(
        [&](const HelpAction &action) { return !is_solution(action) && !help.others.contains(action.help); });
    // Moves the solution behind the others, which keep their order. Without a solution nothing
    // moves.
    std::ranges::stable_partition(actions, std::not_fn(is_solution));
    return actions;
}

#include "gui/main/mode_explanation.h"

#include "core/locale/translation.h"
#include "radar/desktop/proxy_stores.h"

#include <QStandardPaths>

using namespace Qt::StringLiterals;

ModeExplanation explain_mode(EGUIDownloadModeState mode, QStringView platform)
{
    if (mode == EGUIDownloadModeState::Manual)
        return {};
    if (mode != EGUIDownloadModeState::Clipboard)
        return {translate(u"Every video that your browser plays is added to the list."_s)};
    const bool has_x11 =
        !qEnvironmentVariableIsEmpty("DISPLAY") && !QStandardPaths::findExecutable(u"Xwayland"_s).isEmpty();
    if (platform.startsWith("wayland"_L1) && current_desktops().contains("GNOME"_L1) && !has_x11)
        return {
            translate(u"GNOME shows copied addresses only to the window that has the focus. "
                      "Install the package \"xwayland\" and log in again, to have Fetchora hear them all."_s),
            true};
    return {translate(u"Every web address that you copy, in any program, is added to the list."_s)};
}

#pragma once

#include "gui/rows/row_host.h"
#include "gui/rows/row_view.h"

// What the user can do about an error, as buttons.
struct HelpAction {
    RowHelp help;
    QString caption;
    QString icon;
    std::function<void()> act;
};
// The solution comes last, and so stands at the same place in each row.
QList<HelpAction> help_actions(Tvideo_downloader &item, const RowHost &host, const WaysOut &help);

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
QList<HelpAction> help_actions(Tvideo_downloader &item, const RowHost &host, RowHelps help);

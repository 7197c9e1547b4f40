/*
 * Gives each test a window that is shown and started over the settings, list and questions of the
 * base class, and reads back the addresses in that list.
 */
#pragma once

#include "gui/main/main_window.h"
#include "tests/gui/download_fixture.h"

// The main window, with nothing behind it that could download.
class MainWindowTest : public DownloadWindows {
protected:
    MainWindowTest()
    {
        window_.show();
        window_.post_init_start();
    }

    QStringList addresses() const
    {
        QStringList addresses;
        for (const Tvideo_downloader *item : repo_.getlist())
            addresses += item->url();
        return addresses;
    }

    // Declared before window_, whose constructor is given it, because members are initialised in
    // this order.
    const RowHost rows_{.settings = settings_};
    MainWindow window_{settings_, {}, repo_, questions_, rows_, {}};
};

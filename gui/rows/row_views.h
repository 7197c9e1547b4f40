#pragma once

#include "core/time/remaining_time.h"
#include "gui/rows/row_view.h"

#include <QHash>

// The views of downloads, and how long each still takes: that is estimated from one look to the next.
class RowViews {
public:
    RowView view(const Tvideo_downloader &item);

private:
    struct Estimate {
        eydl_state state;
        TETA remaining;
    };
    QHash<QString, Estimate> estimates_; // of what runs, by the id of the download
};

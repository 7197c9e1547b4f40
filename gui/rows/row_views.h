#pragma once

#include "core/time/remaining_time.h"
#include "gui/rows/row_view.h"

#include <QHash>

// The views of downloads, and how long each still takes: that follows from what is measured every now and
// then, however often a view is asked for.
class RowViews {
public:
    RowView view(const Tvideo_downloader &item) const;
    void measure(const QList<const Tvideo_downloader *> &items); // all that there are, with their titles

private:
    struct Estimate {
        eydl_state state = yst_ready;
        TETA measured{15000, 40}; // over the last 15 seconds
        std::optional<THRTimeStamp> time_left = {};
    };
    QHash<const Tvideo_downloader *, Estimate> estimates_; // of what runs
};

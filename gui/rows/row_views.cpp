/*
 * Puts the time left into the facts of a download before they become a view. measure() rebuilds
 * the table of estimates from what runs now; view() only reads it, and passes over an estimate
 * made in another state.
 */
#include "gui/rows/row_views.h"

#include "engine/item/video_downloader.h"

#include <utility>

RowView RowViews::view(const Tvideo_downloader &item) const
{
    RowFacts facts = row_facts(item);
    if (const auto estimate = estimates_.find(&item);
        estimate != estimates_.end() && estimate->state == facts.state)
        facts.time_left = estimate->time_left;
    return row_view(facts);
}

void RowViews::measure(const QList<const Tvideo_downloader *> &items)
{
    auto former = std::exchange(estimates_, {});
    const auto measure = [&](const Tvideo_downloader &item) {
        const eydl_state state = item.state();
        if (state != yst_downloading && state != yst_postprocessing)
            return;
        Estimate estimate = former.take(&item);
        // An item new to the table brings yst_ready and so starts afresh, as does one that goes
        // from downloading to postprocessing: samples of two states never mix.
        if (std::exchange(estimate.state, state) != state)
            estimate = {.state = state};
        estimate.time_left = estimate.measured.Remaining(global_progress_percent(item.progress()));
        estimates_.insert(&item, estimate);
    };
    for (const Tvideo_downloader *item : items) {
        measure(*item);
        for (const Tvideo_downloader *title : item->list_children())
            measure(*title);
    }
}

#include "gui/rows/row_views.h"

#include "engine/item/video_downloader.h"

RowView RowViews::view(const Tvideo_downloader &item)
{
    constexpr quint32 window_ms = 15000;
    constexpr int most_samples = 40;

    RowFacts facts = row_facts(item);
    if (facts.state != yst_downloading && facts.state != yst_postprocessing) {
        estimates_.remove(item.download_id());
        return row_view(facts);
    }
    auto estimate = estimates_.find(item.download_id());
    if (estimate == estimates_.end() || estimate->state != facts.state)
        estimate = estimates_.insert(item.download_id(), {facts.state, TETA(window_ms, most_samples)});
    facts.time_left = estimate->remaining.Remaining(global_progress_percent(facts.progress));
    return row_view(facts);
}

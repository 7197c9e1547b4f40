#pragma once

#include "radar/analysis/traffic_analysis.h"

#include <QHash>

#include <chrono>

// A player asks for the same address again and again. It is news the first time, and again after a long
// silence, as when the user plays it once more.
class Sightings {
public:
    using Clock = std::chrono::steady_clock;
    static constexpr auto silence = std::chrono::seconds(30);

    // Each address once, with the browser's headers if any of its candidates has them.
    QList<TDownloaditemToParse> take_news(const QList<TDownloaditemToParse> &candidates,
                                          Clock::time_point now);

private:
    QHash<QString, Clock::time_point> last_seen_;
};

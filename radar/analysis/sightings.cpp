/*
 * Passes on the candidates whose addresses weren't seen lately, and remembers when each came last.
 */
#include "radar/analysis/sightings.h"

QList<TDownloaditemToParse> Sightings::take_news(const QList<TDownloaditemToParse> &candidates,
                                                 Clock::time_point now)
{
    last_seen_.removeIf([now](const auto &entry) { return now - entry.value() > silence; });
    QList<TDownloaditemToParse> news;
    QHash<QString, qsizetype> places;
    for (const TDownloaditemToParse &candidate : candidates) {
        const QString key = address_key(candidate.url);
        if (!last_seen_.contains(key)) {
            places.insert(key, news.size());
            news += candidate;
        } else if (const qsizetype place = places.value(key, -1);
                   place >= 0 && news[place].headers.isEmpty()) {
            // Seen within this same call, but without headers so far.
            news[place] = candidate;
        }
        // Repeats count, too, so the silence is measured from the last request, not from the
        // first.
        last_seen_.insert(key, now);
    }
    return news;
}

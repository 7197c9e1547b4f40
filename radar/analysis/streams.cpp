/*
 * Keeps a graph of playlists and their parts, next to the cookies sent for single addresses. Both
 * are stored under hashes of address keys, so one hash leads from a part to its own list and to
 * its cookies. Cookies and lengths are looked up downwards from a playlist, and the lists around
 * an address upwards from it. Old entries may drop out of the caches, and a lookup then simply
 * finds less.
 */
#include "radar/analysis/streams.h"

#include "core/net/sent_cookies.h"
#include "core/text/addresses.h"
#include "engine/sameness/medium.h"

#include <algorithm>

void Streams::take_playlist(const QString &playlist, const QStringList &parts, double length)
{
    if (parts.isEmpty())
        return;
    auto *const hashes = new Playlist{{}, length};
    for (const QString &part : parts)
        hashes->parts += qHash(part);
    // The key is made here, while the parts have to come as keys already. The cache takes the list
    // over.
    playlists_.insert(qHash(address_key(playlist)), hashes, hashes->parts.size());
}

void Streams::take_sent(const QString &site, const QString &address, const QString &cookies)
{
    sent_.insert(qHash(address_key(address)), new Sent{site, address, cookies});
}

// A part may be a playlist itself.
QList<QNetworkCookie> Streams::sent_for(const QString &site, const QString &playlist) const
{
    QList<QNetworkCookie> cookies;
    QSet<size_t> known;
    QList<size_t> left{qHash(address_key(playlist))};
    while (!left.isEmpty()) {
        const Playlist *const list = playlists_[left.takeLast()];
        if (!list)
            continue;
        // The difference is a set of its own, so the loop may add to the known ones.
        for (const size_t part : list->parts - known) {
            known += part;
            left += part;
            const Sent *const sent = sent_[part];
            if (!sent || sent->site != site)
                continue;
            const QUrl address(sent->address);
            for (QNetworkCookie &cookie : sent_cookies(sent->cookies.toUtf8(), address)) {
                cookie.setPath(address.path(QUrl::FullyEncoded));
                cookies += cookie;
            }
        }
    }
    return cookies;
}

QList<size_t> Streams::playlists_around(const QString &address) const
{
    QList<size_t> parts;
    for (const QString &name : names_of_part(address_key(address)))
        parts += qHash(name);
    QList<size_t> around;
    const QList<size_t> all = playlists_.keys();
    // Climbs level by level: a piece leads to its variant, and that to the master list, which
    // gives variant, then master. It ends when a level brings no new list.
    while (!parts.isEmpty()) {
        const QList<size_t> inner = std::exchange(parts, {});
        for (const size_t playlist : all) {
            // Not null, as the keys come from this cache and nothing is inserted meanwhile.
            const QSet<size_t> &named = playlists_[playlist]->parts;
            const bool is_around =
                std::ranges::any_of(inner, [&](size_t part) { return named.contains(part); });
            if (is_around && !around.contains(playlist))
                parts += playlist;
        }
        around += parts;
    }
    return around;
}

// Only the lists of its qualities tell that of a film.
double Streams::length_of(const QString &playlist) const
{
    const Playlist *const list = playlists_[qHash(address_key(playlist))];
    double length = list ? list->length : 0;
    // Looks one level down and takes the longest, so a live quality makes the whole endless. An
    // unknown playlist gives 0.
    if (list && length == 0)
        for (const size_t part : list->parts)
            if (const Playlist *const quality = playlists_[part])
                length = std::max(length, quality->length);
    return length;
}

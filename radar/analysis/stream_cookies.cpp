/*
 * Remembers which parts a playlist names and which cookies went out for an address, and joins both
 * on request. The two caches are keyed by hashes of address keys, so a part's hash finds its
 * cookies as well as its own parts.
 */
#include "radar/analysis/stream_cookies.h"

#include "core/net/sent_cookies.h"
#include "core/text/addresses.h"

void StreamCookies::take_parts(const QString &playlist, const QStringList &parts)
{
    if (parts.isEmpty())
        return;
    auto *const hashes = new QSet<size_t>;
    for (const QString &part : parts)
        hashes->insert(qHash(part));
    // The cache owns the set now, and counts its parts as its cost.
    parts_.insert(qHash(address_key(playlist)), hashes, hashes->size());
}

void StreamCookies::take_sent(const QString &site, const QString &address, const QString &cookies)
{
    sent_.insert(qHash(address_key(address)), new Sent{site, address, cookies});
}

// A part may be a playlist itself.
QList<QNetworkCookie> StreamCookies::sent_for(const QString &site, const QString &playlist) const
{
    QList<QNetworkCookie> cookies;
    QSet<size_t> known;
    QList<size_t> left{qHash(address_key(playlist))};
    while (!left.isEmpty()) {
        const QSet<size_t> *const parts = parts_[left.takeLast()];
        if (!parts)
            continue;
        // Parts seen before are left out, so lists that name each other don't loop for ever.
        for (const size_t part : *parts - known) {
            known += part;
            left += part;
            const Sent *const sent = sent_[part];
            if (!sent || sent->site != site)
                continue;
            const QUrl address(sent->address);
            for (QNetworkCookie &cookie : sent_cookies(sent->cookies.toUtf8(), address)) {
                // Binds the cookie to the path that it was sent for.
                cookie.setPath(address.path());
                cookies += cookie;
            }
        }
    }
    return cookies;
}

#include "engine/item/sites_in_use.h"

#include <QTimer>

SitesInUse::Place SitesInUse::make_place(const std::shared_ptr<Users> &users, const QString &host)
{
    ++users->count[host];
    return {new Use{host}, [users = std::weak_ptr(users)](const Use *use) {
                const std::unique_ptr<const Use> ended(use);
                const std::shared_ptr<Users> left = users.lock();
                if (!left)
                    return;
                const bool was_last = --left->count[use->host] == 0;
                if (was_last)
                    left->count.remove(use->host);
                if (was_last || use->was_served)
                    wake_one(left, use->host);
            }};
}

void SitesInUse::await_end(const QString &host, const GoOn &go_on)
{
    users_->waiting[host] += go_on;
    if (users_->count.contains(host))
        wake_later(users_, host, patience_);
    else
        wake_one(users_, host);
}

void SitesInUse::wake_one(const std::shared_ptr<Users> &users, const QString &host)
{
    if (!users->waiting.contains(host))
        return;
    const Place place = make_place(users, host);
    place->was_served = false;
    while (users->waiting.contains(host)) {
        QList<GoOn> &waiting = users->waiting[host];
        const GoOn go_on = waiting.takeFirst();
        if (waiting.isEmpty())
            users->waiting.remove(host);
        if (go_on(place))
            return;
    }
}

void SitesInUse::wake_later(const std::shared_ptr<Users> &users, const QString &host,
                            std::chrono::milliseconds patience)
{
    if (!users->waiting.contains(host) || users->with_timer.contains(host))
        return;
    users->with_timer += host;
    QTimer::singleShot(patience, [=, still = std::weak_ptr(users)] {
        const std::shared_ptr<Users> left = still.lock();
        if (!left)
            return;
        left->with_timer -= host;
        wake_one(left, host);
        wake_later(left, host, patience);
    });
}

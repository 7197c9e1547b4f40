#include "engine/item/sites_in_use.h"

#include <QTimer>

SitesInUse::Place SitesInUse::use(const QString &host)
{
    ++users_->count[host];
    return {new bool(true), [users = std::weak_ptr(users_), host](const bool *place) {
                const std::unique_ptr<const bool> was_served(place);
                const std::shared_ptr<Users> left = users.lock();
                if (!left)
                    return;
                if (--left->count[host] == 0)
                    left->count.remove(host);
                if (*was_served)
                    wake_one(*left, host);
            }};
}

void SitesInUse::await_end(const QString &host, const std::function<bool()> &go_on)
{
    users_->waiting[host] += go_on;
    wake_later(users_, host, patience_);
}

void SitesInUse::wake_one(Users &users, const QString &host)
{
    while (users.waiting.contains(host)) {
        QList<std::function<bool()>> &waiting = users.waiting[host];
        const std::function<bool()> go_on = waiting.takeFirst();
        if (waiting.isEmpty())
            users.waiting.remove(host);
        if (go_on())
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
        wake_one(*left, host);
        wake_later(left, host, patience);
    });
}

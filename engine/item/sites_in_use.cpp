#include "engine/item/sites_in_use.h"

std::shared_ptr<const void> SitesInUse::use(const QString &host)
{
    ++users_->count[host];
    return {nullptr, [users = std::weak_ptr(users_), host](const void *) {
                if (const std::shared_ptr<Users> left = users.lock())
                    release(*left, host);
            }};
}

void SitesInUse::await_end(const QString &host, const std::function<bool()> &go_on)
{
    users_->waiting[host] += go_on;
}

void SitesInUse::release(Users &users, const QString &host)
{
    if (--users.count[host] == 0)
        users.count.remove(host);
    // One for one: the site allowed that many.
    QList<std::function<bool()>> &waiting = users.waiting[host];
    while (!waiting.isEmpty() && !waiting.takeFirst()())
        ;
    if (users.waiting.value(host).isEmpty())
        users.waiting.remove(host);
}

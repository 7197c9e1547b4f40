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
    const bool is_last = --users.count[host] == 0;
    if (is_last)
        users.count.remove(host);
    // One for one, as the site allowed that many. Behind the last nobody would wake the others.
    QList<std::function<bool()>> waiting = users.waiting.take(host);
    while (!waiting.isEmpty() && (!waiting.takeFirst()() || is_last))
        ;
    if (!waiting.isEmpty())
        users.waiting[host] = waiting + users.waiting.value(host);
}

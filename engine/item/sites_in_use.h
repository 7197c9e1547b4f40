#pragma once

#include <QHash>
#include <QSet>
#include <QString>

#include <chrono>
#include <functional>
#include <memory>

// The servers from which our downloads fetch at this moment. Some allow a visitor only so many connections,
// and refuse whoever comes next: that one waits here until another has ended.
class SitesInUse {
public:
    // A waiting download may be wrong about the reason, so one of each server's tries again after `patience`.
    explicit SitesInUse(std::chrono::milliseconds patience = std::chrono::minutes(3)) : patience_(patience) {}

    // For as long as it lives. It tells whether the server has served it: only then its end makes room.
    using Place = std::shared_ptr<bool>;
    Place use(const QString &host);
    bool has_others(const QString &host, const Place &own) const
    {
        return users_->count.value(host) > (own ? 1 : 0);
    }
    // `go_on` tells whether it still does.
    void await_end(const QString &host, const std::function<bool()> &go_on);

private:
    struct Users {
        QHash<QString, int> count;
        QHash<QString, QList<std::function<bool()>>> waiting;
        QSet<QString> with_timer;
    };
    static void wake_one(Users &users, const QString &host);
    static void wake_later(const std::shared_ptr<Users> &users, const QString &host,
                           std::chrono::milliseconds patience);

    const std::chrono::milliseconds patience_;
    const std::shared_ptr<Users> users_ = std::make_shared<Users>(); // which a last user may outlive
};

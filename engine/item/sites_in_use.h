#pragma once

#include <QHash>
#include <QSet>
#include <QString>

#include <chrono>
#include <functional>
#include <memory>

// The servers from which our downloads fetch at this moment. Some allow a visitor only so many connections,
// and refuse whoever comes next: that one waits here until another has ended. Nobody waits where there is
// none: who is woken has a place at once, so its end wakes the next, however it ends.
class SitesInUse {
public:
    // A waiting download may be wrong about the reason, so one of each server's tries again after `patience`.
    explicit SitesInUse(std::chrono::milliseconds patience = std::chrono::minutes(3)) : patience_(patience) {}

    struct Use {
        QString host;
        bool was_served = true; // only then its end makes room for one more beside others
    };
    using Place = std::shared_ptr<Use>; // for as long as it lives
    Place use(const QString &host) { return make_place(users_, host); }
    bool has_others(const QString &host, const Place &own) const
    {
        return users_->count.value(host) > (own && own->host == host ? 1 : 0);
    }
    // `go_on` keeps the place that it gets, and tells whether it still wants it.
    using GoOn = std::function<bool(const Place &place)>;
    void await_end(const QString &host, const GoOn &go_on);

private:
    struct Users {
        QHash<QString, int> count;
        QHash<QString, QList<GoOn>> waiting;
        QSet<QString> with_timer;
    };
    static Place make_place(const std::shared_ptr<Users> &users, const QString &host);
    static void wake_one(const std::shared_ptr<Users> &users, const QString &host);
    static void wake_later(const std::shared_ptr<Users> &users, const QString &host,
                           std::chrono::milliseconds patience);

    const std::chrono::milliseconds patience_;
    const std::shared_ptr<Users> users_ = std::make_shared<Users>(); // which a last user may outlive
};

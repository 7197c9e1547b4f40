#pragma once

#include <QHash>
#include <QString>

#include <functional>
#include <memory>

// The sites from which our downloads fetch at this moment. Some allow a visitor only so many connections, and
// refuse whoever comes next: that one waits here until another has ended.
class SitesInUse {
public:
    // For as long as the result lives.
    std::shared_ptr<const void> use(const QString &host);
    bool is_used(const QString &host) const { return users_->count.contains(host); }
    // `go_on` tells whether it still does.
    void await_end(const QString &host, const std::function<bool()> &go_on);

private:
    struct Users {
        QHash<QString, int> count;
        QHash<QString, QList<std::function<bool()>>> waiting;
    };
    static void release(Users &users, const QString &host);

    const std::shared_ptr<Users> users_ = std::make_shared<Users>(); // which a last user may outlive
};

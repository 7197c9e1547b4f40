#pragma once

#include <QString>

#include <optional>

struct TUserInfos {
    QString name;
    QString password; // as the database gives it, which is mostly "x"
    quint32 uid = 0;
    quint32 gid = 0;
    QString gecos; // the full name and more
    QString home_dir;
    QString shell;
};

// What the password database knows of a user; without a name, of the one who runs this program.
std::optional<TUserInfos> get_user_infos(const QString &name = {});

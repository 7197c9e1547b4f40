/*
 * Finds one user in the password database with the reentrant calls of the C library and copies the
 * record into Qt strings.
 */
#include "core/paths/user_infos.h"

#include <pwd.h>
#include <unistd.h>

#include <vector>

std::optional<TUserInfos> get_user_infos(const QString &name)
{
    passwd entry;
    passwd *found = nullptr;
    std::vector<char> texts(4096);
    const auto look_up = [&] {
        return name.isEmpty() ? ::getpwuid_r(::getuid(), &entry, texts.data(), texts.size(), &found)
                              : ::getpwnam_r(name.toUtf8(), &entry, texts.data(), texts.size(), &found);
    };
    // ERANGE means that the record's texts don't fit, so the buffer doubles: 4096, 8192 and so on.
    while (look_up() == ERANGE)
        texts.resize(texts.size() * 2);
    // An unknown user is no error to these calls; only the null result tells.
    if (!found)
        return std::nullopt;
    return TUserInfos{QString::fromUtf8(found->pw_name),
                      QString::fromUtf8(found->pw_passwd),
                      found->pw_uid,
                      found->pw_gid,
                      QString::fromUtf8(found->pw_gecos),
                      QString::fromUtf8(found->pw_dir),
                      QString::fromUtf8(found->pw_shell)};
}

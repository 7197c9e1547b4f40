#pragma once

#include <QStringList>

class QUrl;

// A login as HTTP itself has it ("Basic"). It is for one server: another port of the host may be someone
// else's.
struct ServerLogin {
    QStringList servers = {}; // "https://site.com:443"; that of the address, and the safe one of its host
    QByteArray header = {};   // the value of "Authorization"

    ServerLogin() = default;
    ServerLogin(const QUrl &address, const QString &user, const QString &password);

    bool is_for(const QUrl &address) const;
};

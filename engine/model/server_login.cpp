#include "engine/model/server_login.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

QString server_of(const QUrl &address)
{
    const int port = address.port(address.scheme() == "https"_L1 ? 443 : 80);
    return u"%1://%2:%3"_s.arg(address.scheme(), address.host(QUrl::FullyEncoded)).arg(port);
}

} // namespace

ServerLogin::ServerLogin(const QUrl &address, const QString &user, const QString &password)
    : servers{server_of(address)}, header("Basic " + (user + u':' + password).toUtf8().toBase64())
{
    constexpr auto plain = "http://"_L1;
    constexpr auto plain_port = ":80"_L1;
    const QString &server = servers.first();
    if (server.startsWith(plain) && server.endsWith(plain_port)) // most lead from there to the safe one
        servers += "https://"_L1 + server.sliced(plain.size()).chopped(plain_port.size()) + ":443"_L1;
}

bool ServerLogin::is_for(const QUrl &address) const
{
    return servers.contains(server_of(address));
}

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
    if (address.scheme() != "http"_L1 || address.port(80) != 80)
        return;
    QUrl safe = address; // to which most lead from there
    safe.setScheme(u"https"_s);
    safe.setPort(443);
    servers += server_of(safe);
}

bool ServerLogin::is_for(const QUrl &address) const
{
    return servers.contains(server_of(address));
}

/*
 * Decides whether hosts lie in the home network and builds rules from that. ask_leave gets the
 * addresses of a host and hands them, with the URL, to a rule, which judges both the host as
 * written and where it leads. Both are needed, since an ordinary name may resolve to a device at
 * home.
 */
#include "core/net/home_network.h"

#include "core/net/origin.h"
#include "core/text/addresses.h"

#include <QHostInfo>
#include <QNetworkProxyFactory>
#include <QUrl>

#include <arpa/inet.h>

#include <algorithm>

bool is_at_home(const QHostAddress &address)
{
    static const QList<std::pair<QHostAddress, int>> networks = [] {
        QList<std::pair<QHostAddress, int>> list;
        for (const char *network : {"10.0.0.0/8", "100.64.0.0/10", "172.16.0.0/12", "192.168.0.0/16"})
            list += QHostAddress::parseSubnet(QString::fromLatin1(network));
        return list;
    }();
    bool is_ipv4 = false;
    const QHostAddress ipv4(address.toIPv4Address(&is_ipv4)); // it may be written as IPv6
    // Qt counts private IPv4 networks and unique local IPv6 addresses as global, so they need
    // tests of their own. The first test catches loopback and link-local addresses.
    return !address.isGlobal() || address.isUniqueLocalUnicast() ||
           (is_ipv4 &&
            std::ranges::any_of(networks, [&](const auto &each) { return ipv4.isInSubnet(each); }));
}

bool is_at_home(const QString &host)
{
    // "[::1]" becomes "::1", the form that QHostAddress parses.
    if (host.startsWith(u'['))
        return is_at_home(QHostAddress(host.sliced(1).chopped(1)));
    const QString name = host.endsWith(u'.') ? host.chopped(1) : host;
    in_addr ipv4; // the system takes "127.1" and "0x7f000001", too
    return ::inet_aton(name.toLatin1(), &ipv4) ? is_at_home(QHostAddress(ntohl(ipv4.s_addr)))
                                               : is_home_name(name);
}

namespace {

bool is_inside(const QHostAddress &server)
{
    // A null address means that only a proxy will know. It isn't global either, so is_at_home
    // alone would take it for one at home.
    return !server.isNull() && is_at_home(server);
}

} // namespace

ServerRule rule_for_page(const QUrl &page, bool is_from_home)
{
    const std::optional<Origin> own = origin_of(page);
    if (own && is_at_home(own->host))
        return {};
    return [=](const QUrl &url, const QList<QHostAddress> &servers) {
        const std::optional<Origin> asked = origin_of(url);
        // A host that is written as one at home is refused even to the page's own server; the
        // exception for that server only sets aside the looked-up addresses.
        return asked && !is_at_home(asked->host) &&
               ((is_from_home && is_same_server(asked, own)) || std::ranges::none_of(servers, is_inside));
    };
}

ServerRule rule_for_home_page(const QUrl &page, const QSet<QString> &hosts, QSet<QString> &moved)
{
    const ServerRule of_internet = rule_for_page(page, true);
    if (!of_internet)
        return {};
    // moved is held by reference and must outlive the rule, while the rest is copied. Names are
    // only added here, so one that has moved keeps the stricter rule in force.
    return [=, &moved](const QUrl &url, const QList<QHostAddress> &servers) {
        if (hosts.contains(url.host()) && !std::ranges::all_of(servers, is_inside))
            moved += url.host();
        return !moved.intersects(hosts) || of_internet(url, servers);
    };
}

void ask_leave(const ServerRule &rule, const QUrl &url, QObject *asking,
               const std::function<void(bool may_ask)> &answer)
{
    if (!rule)
        return answer(true);
    const auto take = [=](const QList<QHostAddress> &servers) { answer(rule(url, servers)); };
    const QNetworkProxy proxy = QNetworkProxyFactory::proxyForQuery(QNetworkProxyQuery(url)).value(0);
    if (proxy.type() == QNetworkProxy::NoProxy)
        QHostInfo::lookupHost(url.host(), asking, [take](const QHostInfo &host) { take(host.addresses()); });
    else
        QMetaObject::invokeMethod(
            asking, [take] { take({QHostAddress()}); }, Qt::QueuedConnection);
}

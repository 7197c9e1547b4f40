/*
 * Checks which hosts count as being at home, this machine and the network around it, and what a
 * page may lead to. A ServerRule takes an address and the servers its name leads to and says
 * whether it may be asked; ask_leave looks the servers up and passes them to the rule. With an
 * empty list of servers, only the address itself can decide.
 */
#include "core/net/home_network.h"
#include "tests/core/wait_for.h"

#include <QNetworkProxy>
#include <QUrl>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(HomeNetwork, IsThisMachineAndWhatIsAroundIt)
{
    for (const char *host :
         {"127.0.0.1",   "127.1",      "0177.0.0.1",   "2130706433", "0x7f000001",  "127.0.0.1.",
          "0.0.0.0",     "[::1]",      "10.1.2.3",     "172.31.0.1", "192.168.1.1", "[::ffff:192.168.1.1]",
          "169.254.1.1", "100.64.0.1", "[fe80::1]",    "[fd00::1]",  "localhost",   "nas",
          "NAS.lan",     "nas.local.", "nas.home.arpa"})
        EXPECT_TRUE(is_at_home(QString::fromLatin1(host))) << host;
    for (const char *host : {"93.184.216.34", "1572395042", "[::ffff:93.184.216.34]", "172.32.0.1",
                             "[2606:2800:21f::1]", "site.com", "lan.site.com", "127.0.0.1.site.com"})
        EXPECT_FALSE(is_at_home(QString::fromLatin1(host))) << host;
}

TEST(HomeNetwork, IsClosedToWhatAPageOfTheInternetLeadsTo)
{
    // A page that is itself at home gets no rule at all if the second argument is false.
    EXPECT_FALSE(rule_for_page(QUrl(u"http://jo:x@nas.lan:8080/film"_s), false));
    const QHostAddress inside(u"192.168.1.1"_s);
    const QHostAddress outside(u"93.184.216.34"_s);
    // One inside address among several is enough for a no, and a home name stays closed even if it
    // leads outside.
    const struct {
        QString address;
        QList<QHostAddress> servers;
        bool may_ask;
    } cases[] = {
        {u"https://cdn.com/film"_s, {}, true},
        {u"https://jo:x@cdn.com/film"_s, {outside}, true},
        {u"http://cdn.com/film"_s, {outside, inside}, false},
        {u"http://127.1:8080/act"_s, {}, false},
        {u"https://nas.lan/act"_s, {outside}, false},
        {u"http://nas%2Elan/act"_s, {}, false},
        {u"ftp://site.com/film"_s, {}, false},
        {u"http://site.com/act"_s, {inside}, false},
    };
    const QUrl page(u"http://site.com:8080/page"_s);
    for (const bool is_from_home : {false, true}) {
        const ServerRule rule = rule_for_page(page, is_from_home);
        for (const auto &[address, servers, may_ask] : cases)
            EXPECT_EQ(rule(QUrl(address), servers), may_ask) << address.toStdString();
        // Only the page's own address depends on the flag. The cases above come out the same for
        // both values.
        EXPECT_EQ(rule(page, {inside}), is_from_home) << "else its name leads there only by now";
    }
}

TEST(HomeNetwork, IsOpenToAPageThatIsThereUntilItsNameLeadsElsewhere)
{
    const QUrl page(u"https://wiki.company.com/film"_s);
    const QHostAddress inside(u"10.1.2.3"_s);
    // The rule notes here what has moved, and clearing the set from outside resets it, so the set
    // has to outlive the rule.
    QSet<QString> moved;
    const ServerRule rule = rule_for_home_page(page, {page.host()}, moved);
    const auto leads_in = [&] {
        return rule(QUrl(u"https://media.company.com/film"_s), {inside}) &&
               rule(QUrl(u"http://nas.lan/film"_s), {});
    };
    for (const auto &elsewhere : {QHostAddress(u"93.184.216.34"_s), QHostAddress()}) { // or nobody knows
        moved.clear();
        EXPECT_TRUE(rule(page, {}) && rule(page, {inside}));
        EXPECT_TRUE(leads_in());
        // The page itself may still be asked, but from now on the rule is closed to the inside. An
        // address that is null counts as elsewhere too.
        EXPECT_TRUE(rule(page, {inside, elsewhere}));
        EXPECT_FALSE(leads_in());
    }
}

TEST(HomeNetwork, IsKnownByWhereANameLeadsUnlessAProxyLooksThere)
{
    // An address in digits, so finding its server needs no name lookup on the network.
    const QUrl url(u"http://192.0.2.1/"_s);
    for (const auto type : {QNetworkProxy::NoProxy, QNetworkProxy::HttpProxy}) {
        QNetworkProxy::setApplicationProxy({type, u"127.0.0.1"_s, 3128});
        std::optional<bool> is_known;
        const ServerRule rule = [](const QUrl &, const QList<QHostAddress> &servers) {
            return servers.contains(QHostAddress(u"192.0.2.1"_s));
        };
        QObject asking;
        ask_leave(rule, url, &asking, [&](bool may_ask) { is_known = may_ask; });
        // The answer never comes during the call, only later from the event loop.
        EXPECT_FALSE(is_known);
        EXPECT_TRUE(wait_for([&] { return is_known.has_value(); }));
        // With a proxy it is the proxy that finds the server, so the rule doesn't get the address
        // and says no.
        EXPECT_EQ(is_known, type == QNetworkProxy::NoProxy);
    }
    // The proxy applies to the whole process, so it has to be reset for the tests that follow.
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
}

} // namespace

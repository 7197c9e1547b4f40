#include "radar/client/own_traffic.h"
#include "tests/radar/desktop/scratch_desktop.h"

#include <QNetworkProxyFactory>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

using OwnTraffic = ScratchDesktop;

TEST_F(OwnTraffic, AvoidsTarnelButNoOtherProxy)
{
    qputenv("https_proxy", "http://localhost:8120");
    qputenv("ALL_PROXY", "127.0.0.1:8120");
    qputenv("HTTPS_PROXY", "http://proxy.example:8120");
    keep_own_traffic_off_proxy(8120);
    EXPECT_FALSE(qEnvironmentVariableIsSet("https_proxy"));
    EXPECT_FALSE(qEnvironmentVariableIsSet("ALL_PROXY"));
    EXPECT_TRUE(qEnvironmentVariableIsSet("HTTPS_PROXY"));
    qunsetenv("HTTPS_PROXY");

    // To Qt the variable is one form of the desktop's setting, which changes while we run.
    const auto port_with = [](const QByteArray &setting) {
        qputenv("http_proxy", setting);
        const auto proxies =
            QNetworkProxyFactory::proxyForQuery(QNetworkProxyQuery(QUrl(u"http://a.example/"_s)));
        qunsetenv("http_proxy");
        return proxies.value(0).port();
    };
    EXPECT_EQ(port_with("http://127.0.0.1:8120"), 0);
    EXPECT_EQ(port_with("http://127.0.0.1:3128"), 3128);
}

} // namespace

#include "core/files/descriptor.h"
#include "core/os/ipc/peer_user.h"
#include "tests/core/os/ipc_fixture.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

class PeerUser : public testing::Test {
protected:
    PeerUser() { server.listen(QHostAddress::LocalHost); }

    bool is_next_another_user()
    {
        EXPECT_TRUE(server.waitForNewConnection(30'000));
        const std::unique_ptr<QTcpSocket> accepted(server.nextPendingConnection());
        return is_peer_another_user(int(accepted->socketDescriptor()));
    }

    QTcpServer server;
};

TEST_F(PeerUser, IsKnownOnlyWhileItHoldsItsEnd)
{
    const struct {
        const char *name;
        void (*leave)(QTcpSocket &client);
        bool is_another;
    } cases[] = {
        {"open", [](QTcpSocket &) {}, false},
        {"has said all", [](QTcpSocket &client) { ::shutdown(int(client.socketDescriptor()), SHUT_WR); },
         false},
        {"closed", [](QTcpSocket &client) { client.disconnectFromHost(); }, true},
        {"reset",
         [](QTcpSocket &client) {
             const linger at_once{1, 0};
             ::setsockopt(int(client.socketDescriptor()), SOL_SOCKET, SO_LINGER, &at_once, sizeof at_once);
             client.abort();
         },
         true},
    };
    for (const auto &[name, leave, is_another] : cases) {
        QTcpSocket client;
        client.connectToHost(QHostAddress::LocalHost, server.serverPort());
        ASSERT_TRUE(client.waitForConnected());
        leave(client);
        EXPECT_EQ(is_next_another_user(), is_another) << name;
    }
}

TEST_F(PeerUser, IsToldFromUs)
{
    if (::getuid() != 0)
        GTEST_SKIP() << "only root can be somebody else";
    QProcess other;
    other.start(u"setpriv"_s, {u"--reuid=65534"_s, u"--clear-groups"_s, u"bash"_s, u"-c"_s,
                               u"exec 3<>/dev/tcp/127.0.0.1/%1; read -u 3"_s.arg(server.serverPort())});
    EXPECT_TRUE(is_next_another_user());
    other.waitForFinished();
}

} // namespace

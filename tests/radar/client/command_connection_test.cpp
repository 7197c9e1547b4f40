#include "radar/client/command_connection.h"
#include "radar/client/proxy_commands.h"
#include "tests/core/wait_for.h"

#include <QTcpServer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum eproxy_api_result;

namespace {

TEST(CommandConnection, EveryCommandIsAnsweredWhateverTheOtherSideDoes)
{
    const QByteArray key(16, 'k');
    const ProxyMessage answer{{.opcode = eproxy_command_op::runtime_state, .op_result = success}, "state"};
    const QByteArray good = signed_bytes(answer, key);
    const struct {
        const char *what;
        QByteArray bytes;
        eproxy_api_result first;
    } cases[] = {
        {"answers once", good, success},
        {"stops short", good.chopped(1), disconnected},
        {"has another key", signed_bytes(answer, QByteArray(16, 'x')), disconnected},
        {"changes the payload", good.chopped(1) + '!', disconnected},
        {"answers something else",
         signed_bytes({{.opcode = eproxy_command_op::settings, .op_result = success}}, key), disconnected},
    };
    for (const auto &[what, bytes, first] : cases) {
        SCOPED_TRACE(what);
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        CommandConnection connection({}, 1s);
        connection.open(u"127.0.0.1"_s, server.serverPort(), key);
        ASSERT_TRUE(wait_for([&] { return connection.is_open() && server.hasPendingConnections(); }));

        QList<eproxy_api_result> results;
        for (int count = 0; count < 2; ++count)
            connection.async_command(proxy_command::read_realtime_state(), &server,
                                     [&](const ProxyMessage &given) { results += given.header.op_result; });
        QTcpSocket *other_side = server.nextPendingConnection();
        other_side->write(bytes);
        other_side->flush();
        ASSERT_TRUE(wait_for([&] { return results.size() == 2; }));
        EXPECT_EQ(results, (QList{first, disconnected}));
        EXPECT_FALSE(connection.is_open());
    }
}

} // namespace

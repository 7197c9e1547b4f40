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
        const char *logged;
    } cases[] = {
        {"answers once", good, success, "socket in error: "},
        {"stops in the header", good.first(9), disconnected, "Expected 80 got 9"},
        {"stops short", good.chopped(1), disconnected, "size mismatch: expected 5, got 4"},
        {"has another key", signed_bytes(answer, QByteArray(16, 'x')), disconnected,
         "response signature is invalid"},
        {"changes the payload", good.chopped(1) + '!', disconnected, "response data signature is invalid"},
        {"answers something else",
         signed_bytes({{.opcode = eproxy_command_op::settings, .op_result = success}}, key), disconnected,
         "type is unexpected"},
    };
    for (const auto &[what, bytes, first, logged] : cases) {
        SCOPED_TRACE(what);
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        const ObjectLog log(QString::fromLatin1(what));
        CommandConnection connection(log, 1s);
        connection.open(u"127.0.0.1"_s, server.serverPort(), key);
        ASSERT_TRUE(wait_for([&] { return connection.is_open() && server.hasPendingConnections(); }));

        QList<eproxy_api_result> results;
        for (int count = 0; count < 2; ++count)
            connection.async_command(proxy_command::read_realtime_state(), &server,
                                     [&](const ProxyMessage &given) { results += given.header.op_result; });
        QTcpSocket *other_side = server.nextPendingConnection();
        ASSERT_TRUE(wait_for([&] { return other_side->bytesAvailable() > 0; }));
        other_side->write(bytes);
        other_side->flush();
        ASSERT_TRUE(wait_for([&] { return results.size() == 2; }));
        EXPECT_EQ(results, (QList{first, disconnected}));
        EXPECT_FALSE(connection.is_open());
        EXPECT_TRUE(log.log_generate_report(false).contains(QLatin1StringView(logged)));
    }
}

} // namespace

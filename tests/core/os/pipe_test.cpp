#include "core/os/ipc/pipe.h"
#include "core/os/ipc/runtime_path.h"
#include "tests/core/os/ipc_fixture.h"

#include <QFile>

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// What the client gets for a message; "(nothing)" when there is no reply.
QByteArray exchange(TPipeClient &client, const QByteArray &message, std::chrono::milliseconds timeout = 10s)
{
    QByteArray result;
    const auto take = [&](const std::optional<QByteArray> &reply) { result = reply.value_or("(nothing)"); };
    if (!client.send_message(message, timeout, take))
        return "(not sent)";
    EXPECT_TRUE(wait_for([&] { return !result.isEmpty(); }));
    return result;
}

TEST(Pipe, EachMessageGetsItsOwnReplyHoweverLongItIs)
{
    const QString name = new_name();
    TPipeServer server(name, [](const QByteArray &message) { return message + '!'; });
    ASSERT_EQ(server.start(), 0);
    TPipeClient client(name);
    TPipeClient other(name);
    const QByteArray long_message(3'000'000, 'x');
    EXPECT_EQ(exchange(client, "one"), "one!");
    EXPECT_EQ(exchange(other, long_message), long_message + '!');
    EXPECT_EQ(exchange(client, "two"), "two!");
}

TEST(Pipe, ANameHasOneServer)
{
    const QString name = new_name();
    TPipeClient client(name);
    {
        TPipeServer server(name, [](const QByteArray &) { return "first"; });
        ASSERT_EQ(server.start(), 0);
        EXPECT_EQ(TPipeServer(name, {}).start(), EAGAIN);
        EXPECT_EQ(exchange(client, "who"), "first");
    }
    EXPECT_EQ(exchange(client, "who"), "(not sent)");
    TPipeServer next(name, [](const QByteArray &) { return "next"; });
    ASSERT_EQ(next.start(), 0);
    EXPECT_EQ(exchange(client, "who"), "next");
}

TEST(Pipe, ALateReplyIsNotTakenForTheNextOne)
{
    const QString name = new_name();
    TPipeServer server(
        name, [](const QByteArray &message) { return message == "silence" ? QByteArray() : message; });
    ASSERT_EQ(server.start(), 0);
    TPipeClient client(name);
    EXPECT_EQ(exchange(client, "silence", 50ms), "(nothing)");
    EXPECT_EQ(exchange(client, "late", 0ms), "(nothing)");
    EXPECT_EQ(exchange(client, "next"), "next");
}

TEST(Pipe, OtherUsersAreTurnedAway)
{
    const QString name = new_name();
    int messages = 0;
    TPipeServer server(name, [&](const QByteArray &) { return QByteArray::number(++messages); });
    ASSERT_EQ(server.start(), 0);
    struct stat status = {};
    ASSERT_EQ(::stat(QFile::encodeName(runtime_path(name + u".sock"_s)), &status), 0);
    EXPECT_EQ(status.st_mode & 0077, 0u);

    if (::geteuid() != 0)
        GTEST_SKIP() << "only root can become somebody else";
    TPipeClient client(name);
    QByteArray result;
    ASSERT_TRUE(
        client.send_message("hello", 10s, [&](const auto &reply) { result = reply.value_or("refused"); }));

    ASSERT_EQ(::seteuid(65534), 0); // from here on the server is somebody else's
    EXPECT_TRUE(wait_for([&] { return !result.isEmpty(); }));
    ASSERT_EQ(::seteuid(0), 0);
    EXPECT_EQ(result, "refused");
    EXPECT_EQ(messages, 0);
}

} // namespace

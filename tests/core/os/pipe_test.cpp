#include "core/os/ipc/pipe.h"
#include "core/os/ipc/runtime_path.h"
#include "tests/core/os/ipc_fixture.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <ctime>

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

TEST(Pipe, EachMessageGetsItsOwnReplyHoweverItArrives)
{
    const QString name = new_name();
    const PipeOptions lines{
        .message_length = [](const QByteArray &bytes) { return bytes.indexOf('\n') + 1; }};
    TPipeServer server(
        name, [](const PipeMessage &message) { return '!' + message.bytes; }, lines);
    ASSERT_EQ(server.start(), 0);
    TPipeClient client(name, lines);
    const QByteArray long_message = QByteArray(3'000'000, 'x') + '\n';
    EXPECT_EQ(exchange(client, "one\n"), "!one\n");
    EXPECT_EQ(exchange(client, long_message), '!' + long_message);

    QLocalSocket other;
    other.connectToServer(runtime_path(name + u".sock"_s));
    other.write("two\nthree\n");
    EXPECT_TRUE(wait_for([&] { return other.peek(100) == "!two\n!three\n"; }));
}

TEST(Pipe, AHandlerHearsWhoseMessageItIsAndTheServerCanEndWithItsLastClient)
{
    TPipeServer server({}, [](const PipeMessage &message) {
        return u"%1/%2"_s.arg(message.client_id).arg(message.index).toLatin1();
    });
    ASSERT_EQ(server.start(), 0);
    bool is_alone = false;
    server.wait(
        1h, [&](EPipeServerWaitResult) { is_alone = true; }, false);
    TPipeClient first(server.name()), second(server.name());
    EXPECT_EQ(exchange(first, "a"), "0/0");
    EXPECT_EQ(exchange(second, "a"), "1/0");
    EXPECT_EQ(exchange(first, "a"), "0/1");
    first.disconnect();
    const std::clock_t before = std::clock();
    EXPECT_FALSE(wait_for([&] { return is_alone; }, 500ms));
    EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC / 4) << "it only waits";
    second.disconnect();
    EXPECT_TRUE(wait_for([&] { return is_alone; }));
}

TEST(Pipe, AHandlerThatFailsCostsOneConnection)
{
    const QString name = new_name();
    TPipeServer server(name, [](const PipeMessage &message) {
        return message.bytes == "bad" ? throw std::runtime_error("as the test wants") : message.bytes;
    });
    ASSERT_EQ(server.start(), 0);
    TPipeClient client(name);
    EXPECT_EQ(exchange(client, "bad"), "(nothing)");
    EXPECT_EQ(client.last_error(), EPIPE);
    EXPECT_EQ(exchange(client, "good"), "good");
}

TEST(Pipe, AClientWaitsForItsServerAndTheServerForItsLastClient)
{
    const QTemporaryDir folder;
    const PipeOptions options{.socket_dir = folder.path()};
    TPipeServer server({}, {}, options);
    TPipeClient client(server.name(), options);
    std::optional<bool> connected;
    client.connect(50ms, [&](bool is) { connected = is; });
    ASSERT_TRUE(wait_for([&] { return connected == false; }));
    EXPECT_EQ(client.last_error(), ENOENT);

    client.connect(20s, [&](bool is) { connected = is; });
    ASSERT_EQ(server.start(), 0);
    EXPECT_TRUE(client.find_server());
    ASSERT_TRUE(wait_for([&] { return *connected && server.nb_instances() == 1; }));

    QList<EPipeServerWaitResult> results;
    server.wait(10ms, [&](EPipeServerWaitResult result) { results += result; });
    EXPECT_FALSE(wait_for([&] { return !results.isEmpty(); }, 100ms));
    EXPECT_TRUE(client.disconnect());
    EXPECT_TRUE(wait_for([&] { return !results.isEmpty(); }));
    server.wait(1h, [&](EPipeServerWaitResult result) { results += result; });
    EXPECT_TRUE(server.stop());
    EXPECT_EQ(results,
              (QList{EPipeServerWaitResult::WrServerNoClient, EPipeServerWaitResult::WrServerStopped}));
    EXPECT_FALSE(client.find_server());
}

TEST(Pipe, RootServesTheUserInWhoseFolderItListens)
{
    if (::geteuid() != 0)
        GTEST_SKIP() << "only root can become somebody else";
    const QTemporaryDir folder;
    ASSERT_EQ(::chown(QFile::encodeName(folder.path()), 65534, 0), 0);
    ASSERT_EQ(::chmod(QFile::encodeName(folder.path()), 0755), 0); // so that the server itself has to refuse
    const PipeOptions options{.socket_dir = folder.path()};
    TPipeServer server(
        {}, [](const PipeMessage &message) { return message.bytes; }, options);
    ASSERT_EQ(server.start(), 0);
    for (const uid_t user : {65534u, 65533u}) {
        TPipeClient client(server.name(), options);
        ASSERT_EQ(::seteuid(user), 0);
        client.connect(0ms, [](bool connected) { EXPECT_TRUE(connected); });
        ASSERT_EQ(::seteuid(0), 0);
        EXPECT_TRUE(client.server_is_root());
        EXPECT_EQ(exchange(client, "hello"), user == 65534 ? "hello" : "(nothing)");
    }
}

TEST(Pipe, ANameHasOneServer)
{
    const QString name = new_name();
    TPipeClient client(name);
    {
        TPipeServer server(name, [](const PipeMessage &) { return "first"; });
        ASSERT_EQ(server.start(), 0);
        EXPECT_EQ(TPipeServer(name, {}).start(), EAGAIN);
        EXPECT_EQ(exchange(client, "who"), "first");
    }
    EXPECT_EQ(exchange(client, "who"), "(not sent)");
    TPipeServer next(name, [](const PipeMessage &) { return "next"; });
    ASSERT_EQ(next.start(), 0);
    EXPECT_EQ(exchange(client, "who"), "next");
}

TEST(Pipe, ALateReplyIsNotTakenForTheNextOne)
{
    const QString name = new_name();
    TPipeServer server(
        name, [](const PipeMessage &sent) { return sent.bytes == "silence" ? QByteArray() : sent.bytes; });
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
    TPipeServer server(name, [&](const PipeMessage &) { return QByteArray::number(++messages); });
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

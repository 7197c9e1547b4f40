/*
 * Runs the proxy executable as a child process and plays both of its neighbours, the browser in
 * front of it and the web site behind it. SetUp fills a scratch home with two root certificates
 * and a configuration, then launch starts the process, waits for the record it publishes and opens
 * the command connection that ask uses. start_relay has to come before open_tunnel, since it sets
 * the port that tunnels connect to. Waits name a condition that also covers a closed connection
 * where one may occur, so a failure shows up early.
 */
#include "tests/proxy/running_proxy.h"

#include "radar/desktop/root_certificate.h"
#include "radar/protocol/proxy_settings.h"

#include <QJsonDocument>
#include <QNetworkProxy>
#include <QSslKey>

using namespace Qt::StringLiterals;

// A failed connection is only recorded as a test failure; the socket is still returned, so the
// caller goes on with one that is not connected.
Socket connect_to(int port)
{
    auto socket = std::make_unique<QSslSocket>();
    socket->connectToHost(u"127.0.0.1"_s, port);
    EXPECT_TRUE(socket->waitForConnected());
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    return socket;
}

QByteArray receive(QSslSocket &socket, qsizetype size)
{
    QByteArray bytes;
    // Takes no more than is still missing, so what follows stays in the socket for the next
    // reader. After the 39 bytes that answer a CONNECT, for example, the site's first bytes remain
    // unread.
    wait_for([&] {
        if (socket.bytesAvailable() > 0)
            bytes += socket.read(std::min<qint64>(size - bytes.size(), socket.bytesAvailable()));
        return bytes.size() == size || socket.state() == QAbstractSocket::UnconnectedState;
    });
    return bytes;
}

QByteArray receive_all(QSslSocket &socket)
{
    // The size of 1 GiB is not meant to be reached, so the wait ends when the peer closes.
    const QByteArray bytes = receive(socket, 1 << 30);
    EXPECT_EQ(socket.state(), QAbstractSocket::UnconnectedState);
    return bytes;
}

bool closes(QSslSocket &socket)
{
    return wait_for([&] { return socket.state() == QAbstractSocket::UnconnectedState; });
}

Socket Site::accept()
{
    if (!wait_for([&] { return !waiting_.isEmpty(); }))
        throw std::runtime_error("Nobody has connected to the site");
    // The site is the parent of sockets nobody has accepted and deletes them with itself. An
    // accepted one must leave it first, or a site that ends before the returned pointer would
    // delete the socket a second time.
    waiting_.first()->setParent(nullptr);
    return Socket(waiting_.takeFirst());
}

void Site::incomingConnection(qintptr descriptor)
{
    auto *socket = waiting_.emplace_back(new QSslSocket(this));
    socket->setSocketDescriptor(descriptor);
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    // The configuration has to be in place before the handshake starts. A site without a
    // certificate speaks plain text.
    if (!tls.localCertificate().isNull()) {
        socket->setSslConfiguration(tls);
        socket->startServerEncryption();
    }
}

void RunningProxy::SetUp()
{
    // The child inherits the environment, so this must precede launch.
    qputenv("SSL_CERT_FILE", path("trusted.pem").toLocal8Bit());
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
    shell(
        "for root in trusted other; do openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes "
        "-subj /CN=$root -keyout $root.key -out $root.pem; done");
    write(".Fetchora6/proxy/tarnel.conf", R"({"listen_port": 0})");
    ASSERT_TRUE(ensure_root_certificate(default_ca_folder()));
    launch();
}

// The sanitizers have their say in the exit code.
void RunningProxy::TearDown()
{
    if (tarnel.state() == QProcess::NotRunning)
        return;
    tarnel.terminate();
    EXPECT_TRUE(ends());
}

void RunningProxy::launch(const QStringList &arguments, const QStringList &wrapper)
{
    tarnel.setProcessChannelMode(QProcess::ForwardedChannels);
    // A wrapper goes in front: with {"a", "b"} the program is "a", and "b", the path of tarnel and
    // the arguments follow it.
    const QStringList command = wrapper + QStringList{QStringLiteral(TARNEL)} + arguments;
    tarnel.start(command.first(), command.mid(1));
    ASSERT_TRUE(wait_for([] { return read_published_record().has_value(); }));
    record = *read_published_record();
    commands = connect_to(record.api_port.toInt());
}

void RunningProxy::start_relay(esystem_proxy_state setting)
{
    const QJsonObject payload{{u"pk_password"_s, QString::fromUtf8(root_key_password())}};
    const tproxy_command_header answer =
        ask({.opcode = eproxy_command_op::startstop, .param1 = 1, .param2 = quint32(setting), .param4 = 1},
            QJsonDocument(payload).toJson())
            .header;
    EXPECT_EQ(eproxy_state(answer.param1), eproxy_state::proxy_running);
    EXPECT_EQ(esystem_proxy_state(answer.param2), setting);
    EXPECT_EQ(ehttps_support_state(answer.param4), ehttps_support_state::https_on);
    // The record is read anew because the one from launch dates from before the relay was started.
    port = read_published_record().value().listen_list.value(0).port;
}

bool RunningProxy::ends()
{
    // The exit status and code mean something only once the process has ended, hence the order.
    return wait_for([&] { return tarnel.state() == QProcess::NotRunning; }) &&
           tarnel.exitStatus() == QProcess::NormalExit && tarnel.exitCode() == 0;
}

ProxyMessage RunningProxy::ask(const tproxy_command_header &header, const QByteArray &payload)
{
    commands->write(signed_bytes({header, payload}, record.api_key));
    QByteArray received;
    std::optional<ProxyMessage> answer;
    // An answer may arrive in pieces, so all bytes so far are tried again each time. Without a
    // full answer, value() below throws and the test fails.
    wait_for([&] {
        received += commands->readAll();
        answer = take_message(received, record.api_key);
        return answer || commands->state() == QAbstractSocket::UnconnectedState;
    });
    return answer.value();
}

ClientsReport RunningProxy::report()
{
    return report_from_json(ask({.opcode = eproxy_command_op::get_clients_list,
                                 .param1 = list_detailed,
                                 .param3 = report_headers})
                                .payload);
}

QByteArray RunningProxy::peek(const RecordedClient &client, quint32 options)
{
    return ask({.opcode = eproxy_command_op::peek_client_data,
                .param1 = client.uid,
                .param2 = client.streams.value(0).id,
                .param3 = 1,
                .param5 = 4 << 20,
                .param6 = options})
        .payload;
}

void RunningProxy::certify(Site &site, const QByteArray &names, int days, const QByteArray &root)
{
    // The request carries the names, and copy_extensions brings them into the certificate. Each
    // call overwrites site.key and site.pem, but both are loaded into the site at once, so an
    // earlier site keeps its own.
    shell("openssl req -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=site -keyout site.key "
          "-addext subjectAltName=" +
          names + " | openssl x509 -req -copy_extensions copy -out site.pem -days " +
          QByteArray::number(days) + " -CA " + root + ".pem -CAkey " + root + ".key");
    site.tls.setPeerVerifyMode(QSslSocket::VerifyNone);
    site.tls.setLocalCertificate(QSslCertificate(read("site.pem")));
    site.tls.setPrivateKey(QSslKey(read("site.key"), QSsl::Ec));
}

Socket RunningProxy::open_tunnel(const Site &site)
{
    const QByteArray established = "HTTP/1.1 200 Connection established\r\n\r\n";
    Socket browser = connect_to(port);
    browser->write("CONNECT " + site.authority() + " HTTP/1.1\r\nHost: " + site.authority() + "\r\n\r\n");
    EXPECT_EQ(receive(*browser, established.size()), established);
    return browser;
}

bool RunningProxy::shake_hands(QSslSocket &browser, const Site &site)
{
    QSslConfiguration configuration = browser.sslConfiguration();
    // This replaces the default list, so a certificate that the site's own root has signed is
    // refused here.
    configuration.setCaCertificates(
        QSslCertificate::fromData(read(".Fetchora6/proxy/CA/Fetchora_Proxy.crt")));
    browser.setSslConfiguration(configuration);
    browser.setPeerVerifyName(QString::fromLatin1(site.host));
    browser.startClientEncryption();
    wait_for([&] { return browser.isEncrypted() || browser.state() == QAbstractSocket::UnconnectedState; });
    return browser.isEncrypted();
}

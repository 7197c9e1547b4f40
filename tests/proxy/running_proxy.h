#pragma once

#include "radar/protocol/clients_report.h"
#include "radar/protocol/command_header.h"
#include "radar/protocol/instance_record.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"
#include "tests/radar/desktop/scratch_desktop.h"

#include <QSslConfiguration>
#include <QSslSocket>
#include <QTcpServer>

using Socket = std::unique_ptr<QSslSocket>;

Socket connect_to(int port);
QByteArray receive(QSslSocket &socket, qsizetype size); // less where it closes or stays silent
QByteArray receive_all(QSslSocket &socket);             // until it closes
bool closes(QSslSocket &socket);

// A web server on loopback, whose every byte the test writes itself.
class Site final : public QTcpServer {
public:
    Site() { listen(QHostAddress::LocalHost); }

    QByteArray authority() const { return host + ':' + QByteArray::number(serverPort()); }
    Socket accept();

    QByteArray host = "127.0.0.1";
    QSslConfiguration tls = QSslConfiguration::defaultConfiguration(); // with a certificate, it speaks TLS

private:
    void incomingConnection(qintptr descriptor) override;

    QList<QSslSocket *> waiting_;
};

// The real tarnel on free ports, in a home folder of its own.
class RunningProxy : public ScratchDesktop {
protected:
    void SetUp() override;
    void TearDown() override;

    void launch(const QStringList &arguments = {}, const QStringList &wrapper = {});
    void start_relay(esystem_proxy_state setting = esystem_proxy_state::system_proxy_unchanged);
    bool ends();
    ProxyMessage ask(const tproxy_command_header &header, const QByteArray &payload = {});
    ClientsReport report();
    QByteArray peek(const RecordedClient &client, quint32 options = peek_decoded);

    // Signed by the root that tarnel takes from SSL_CERT_FILE, or by another.
    void certify(Site &site, const QByteArray &names = "IP:127.0.0.1,DNS:localhost", int days = 2,
                 const QByteArray &root = "trusted");
    Socket open_tunnel(const Site &site);
    // As a browser that trusts our root alone.
    bool shake_hands(QSslSocket &browser, const Site &site);

    QProcess tarnel;
    InstanceRecord record;
    Socket commands;
    int port = 0;
};

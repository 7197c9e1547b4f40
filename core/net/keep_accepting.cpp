#include "core/net/keep_accepting.h"

#include "core/log/log.h"

#include <QTcpServer>
#include <QTimer>

#include <chrono>

using namespace Qt::StringLiterals;

void keep_accepting(QTcpServer &server)
{
    QObject::connect(&server, &QTcpServer::acceptError, &server, [&server] {
        log_event(LK_WARNING, u"Cannot accept a connection: %s"_s, server.errorString());
        QTimer::singleShot(std::chrono::milliseconds(200), &server, [&server] {
            if (server.isListening())
                server.resumeAccepting();
        });
    });
}

#include "core/os/process/end_signals.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <sys/eventfd.h>

#include <cerrno>
#include <csignal>

namespace {

int alarm_bell = -1; // a handler may do next to nothing, so it only wakes the event loop

void ring(int)
{
    const int error = errno;
    eventfd_write(alarm_bell, 1);
    errno = error;
}

} // namespace

void exit_on_end_signals()
{
    alarm_bell = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    if (alarm_bell < 0)
        return qErrnoWarning("Signals will end the program on the spot");
    auto *listener = new QSocketNotifier(alarm_bell, QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(listener, &QSocketNotifier::activated, listener, [listener] {
        listener->setEnabled(false);
        QCoreApplication::exit(); // unlike quit(), no window can refuse this
    });

    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        struct sigaction action = {};
        sigaction(signal, nullptr, &action);
        if (action.sa_handler == SIG_IGN)
            continue;
        action.sa_handler = ring;
        action.sa_flags = SA_RESTART | SA_RESETHAND;
        sigaction(signal, &action, nullptr);
    }
}

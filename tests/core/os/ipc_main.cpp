#include "core/os/ipc/runtime_path.h"
#include "core/os/ipc/shared_memory.h"
#include "core/os/ipc/single_instance.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

void say(const QString &line)
{
    std::puts(qPrintable(line));
    std::fflush(stdout);
}

// The program whose copies the tests start.
int run_copy(const QString &uid)
{
    std::signal(SIGPIPE, SIG_IGN); // a restarted one may speak when nobody listens any more
    TAppInstanceControl control(uid, qEnvironmentVariable("TEST_LOCK", runtime_path(uid)));
    // Only with a lock of its own may it meet nobody who answers.
    const std::chrono::seconds patience(qEnvironmentVariableIsSet("TEST_LOCK") ? 1 : 30);
    if (const std::optional<int> exit_code = control.start({}, patience))
        return *exit_code;
    control.set_receiver([&](const QStringList &params, int) {
        say(u"told "_s + params.mid(1).join(u' '));
        if (params.contains(u"restart"_s)) {
            control.restart();
            QTimer::singleShot(500, &QCoreApplication::quit); // so that the new copy has to wait
        }
        if (params.contains(u"quit"_s))
            QCoreApplication::quit();
        return 7;
    });
    say(u"runs"_s);
    return QCoreApplication::exec();
}

int publish(const QString &name)
{
    TSharedMemory block(name, 100);
    if (block.open() != 0 || block.write_data("state") != 0)
        return 1;
    say(u"published"_s);
    return QCoreApplication::exec();
}

} // namespace

// The tests start this program again, with one of these variables, for the other side.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (const QString uid = qEnvironmentVariable("TEST_COPY_OF"); !uid.isEmpty())
        return run_copy(uid);
    if (const QString name = qEnvironmentVariable("TEST_PUBLISH"); !name.isEmpty())
        return publish(name);

    const QTemporaryDir runtime_folder;
    qputenv("XDG_RUNTIME_DIR", runtime_folder.path().toUtf8());
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}

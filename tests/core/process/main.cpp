#include "tests/core/process/fixture.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <csignal>

using namespace Qt::StringLiterals;

namespace {

QByteArray fatal_argument;

} // namespace

// In the place of the C library's, since it is the first thing that follows the start of a process.
extern "C" int pidfd_open(pid_t pid, unsigned flags)
{
    if (!fatal_argument.isEmpty()) {
        ::usleep(100'000); // until the process shows its own arguments
        if (content(u"/proc/%1/cmdline"_s.arg(pid)).contains(fatal_argument))
            ::raise(SIGKILL);
    }
    return int(::syscall(SYS_pidfd_open, pid, flags));
}

// With arguments of its own after "--run", the program runs those, until somebody kills it. After
// "--run-and-die" it is killed as soon as they have started.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (const QStringList arguments = application.arguments(); arguments.value(1).startsWith("--run"_L1)) {
        if (arguments[1] == "--run-and-die"_L1)
            fatal_argument = arguments.last().toUtf8();
        const auto run = new_runapp_from_args(arguments.mid(2));
        return run->run() ? application.exec() : 1;
    }
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}

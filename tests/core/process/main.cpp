#include "tests/core/process/fixture.h"

#include <gtest/gtest.h>

// With arguments of its own after "--run", the program runs those, until somebody kills it.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (const QStringList arguments = application.arguments();
        arguments.value(1) == QStringLiteral("--run")) {
        const auto run = new_runapp_from_args(arguments.mid(2));
        return run->run() ? application.exec() : 1;
    }
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}

#include <QCoreApplication>

#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv); // for timers
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}

#include "gui/theme/theme.h"

#include <QApplication>

#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    apply_theme(application, Theme::dark);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}

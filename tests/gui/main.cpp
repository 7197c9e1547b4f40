#include "gui/theme/theme.h"

#include <QApplication>

#include <gtest/gtest.h>

namespace {

QtMessageHandler print_message;

// The offscreen plugin complains at each window, and a failure would drown in that.
void leave_out_complaints(QtMsgType type, const QMessageLogContext &context, const QString &text)
{
    if (!text.startsWith(QLatin1StringView("This plugin does not support")))
        print_message(type, context, text);
}

} // namespace

int main(int argc, char **argv)
{
    print_message = qInstallMessageHandler(&leave_out_complaints);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    apply_theme(application, Theme::dark);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}

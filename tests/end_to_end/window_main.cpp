#include <QGuiApplication>
#include <QProcess>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// The tests and the program that they look at share a virtual display, and with it the clipboard.
int main(int argc, char **argv)
{
    QProcess display;
    display.start(u"Xvfb"_s, {u"-displayfd"_s, u"1"_s, u"-screen"_s, u"0"_s, u"1280x800x24"_s});
    if (!display.waitForReadyRead(30000))
        return 1;
    qputenv("DISPLAY", ":" + display.readLine().trimmed());
    qputenv("QT_QPA_PLATFORM", "xcb");

    int result = 0;
    {
        const QGuiApplication application(argc, argv);
        testing::InitGoogleTest(&argc, argv);
        result = RUN_ALL_TESTS();
    }
    display.terminate();
    display.waitForFinished();
    return result;
}

#include "gui/main/main_window.h"
#include "gui/theme/theme.h"

#include <QApplication>
#include <QIcon>
#include <QPalette>

using namespace Qt::StringLiterals;

namespace {

Theme desktop_theme()
{
    return QPalette().color(QPalette::Window).lightness() < 128 ? Theme::dark : Theme::light;
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    application.setApplicationName(u"Fetchora"_s);
    application.setApplicationVersion(QStringLiteral(FETCHORA_VERSION));
    application.setWindowIcon(QIcon(u":/icons/fetchora.svg"_s));
    application.setStyleSheet(theme_style_sheet(desktop_theme()));

    MainWindow window;
    window.show();
    return application.exec();
}

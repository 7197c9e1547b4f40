#include "gui/main/main_window.h"
#include "tests/gui/downloads/fixture.h"

#include <QToolButton>

namespace {

class MainWindowTest : public DownloadWindows {
protected:
    MainWindowTest()
    {
        window_.show();
        QApplication::setActiveWindow(&window_);
    }

    RowHost rows_{.settings = settings_};
    MainWindow window_{settings_, repo_, questions_, rows_, {}};
};

TEST_F(MainWindowTest, Chain)
{
    auto *b = child<QToolButton>(window_, [](const QToolButton &x) { return x.text() == "Clipboard"_L1; });
    b->setFocus(Qt::TabFocusReason);
    wait_for([] { return false; }, std::chrono::milliseconds(300));
    qWarning() << b->hasFocus() << window_.isActiveWindow() << b->focusPolicy() << b->styleSheet();
    window_.grab().save(u"/tmp/f.png"_s);
}

} // namespace

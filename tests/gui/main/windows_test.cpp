#include "gui/downloads/infos_form.h"
#include "gui/main/windows.h"
#include "tests/gui/download_fixture.h"

#include <QToolButton>

namespace {

using WindowsTest = DownloadWindows;

TEST_F(WindowsTest, EveryDownloadHasOneWindowWithItsInformation)
{
    const auto information_buttons = [] {
        QWidgetList buttons = QApplication::allWidgets();
        buttons.removeIf([](const QWidget *widget) { return widget->toolTip() != "Media information"_L1; });
        return buttons;
    };
    const auto open_windows = [&] {
        for (QWidget *button : information_buttons())
            qobject_cast<QToolButton *>(button)->click();
        const QWidgetList windows = QApplication::topLevelWidgets();
        return std::ranges::count_if(windows, [](const QWidget *window) {
            return window->isVisible() && dynamic_cast<const TInfosForm *>(window);
        });
    };

    Windows windows(settings_, {}, repo_, questions_, {});
    windows.main_window().show();
    Tvideo_downloader &item = *repo_.create_downloader({.url = u"https://x.org/1"_s}).item;
    Tvideo_downloader &senseless = *repo_.create_downloader({.url = u"https://["_s}).item; // it has no id
    for (Tvideo_downloader *stored : {&item, &senseless})
        emit repo_.OnCachedMedia(1, 2, stored);
    ASSERT_TRUE(wait_for([&] { return information_buttons().size() == 2; }));
    EXPECT_EQ(open_windows(), 2);
    ASSERT_TRUE(item.update_headers(u"Accept: */*\r\n"_s)); // which gives it another id
    EXPECT_EQ(open_windows(), 2);
}

} // namespace

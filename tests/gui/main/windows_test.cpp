/*
 * Checks the windows and questions that the rows of the main window lead to: media information,
 * the questions before closing or removing, and the report of a failure. A download enters the
 * list when the test emits the repository's OnCachedMedia signal. Its row appears only later, so
 * each test first waits for the row's button, finds it by its text or tool tip, and clicks it.
 */
#include "gui/downloads/header_edit.h"
#include "gui/downloads/infos_form.h"
#include "gui/main/windows.h"
#include "gui/questions/general_dialog.h"
#include "tests/core/files/fixture.h"
#include "tests/gui/download_fixture.h"

#include <QToolButton>

namespace {

using WindowsTest = DownloadWindows;

TEST_F(WindowsTest, EveryDownloadHasOneWindowWithItsInformation)
{
    // Searches all widgets of the application by tool tip, so the number of buttons also tells how
    // many rows are there.
    const auto information_buttons = [] {
        QWidgetList buttons = QApplication::allWidgets();
        buttons.removeIf([](const QWidget *widget) { return widget->toolTip() != "Media information"_L1; });
        return buttons;
    };
    const auto open_windows = [&] {
        // Each call clicks every button again. A second call must raise the windows that exist, so
        // the count stays at 2 and doesn't become 4.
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
    // The address can't be parsed. Windows told apart by id alone would have nothing to go by
    // here.
    Tvideo_downloader &senseless = *repo_.create_downloader({.url = u"https://["_s}).item; // it has no id
    for (Tvideo_downloader *stored : {&item, &senseless})
        emit repo_.OnCachedMedia(1, 2, stored);
    ASSERT_TRUE(wait_for([&] { return information_buttons().size() == 2; }));
    EXPECT_EQ(open_windows(), 2);
    ASSERT_TRUE(item.update_headers(u"Accept: */*\r\n"_s)); // which gives it another id
    EXPECT_EQ(open_windows(), 2);
}

TEST_F(WindowsTest, TheProgramClosesOnceTheAnswerHasClosedTheWindowThatAsked)
{
    settings_.commit_value(setting::gui_enable_anim, false);
    Windows windows(settings_, {}, repo_, questions_, {});
    MainWindow &main = windows.main_window();
    main.show();
    emit repo_.OnCachedMedia(1, 1, repo_.create_downloader({.url = u"https://x.org/1"_s}).item);
    ASSERT_TRUE(wait_for([&] { return button<QToolButton>(main, u"Media information"_s); }));
    button<QToolButton>(main, u"Media information"_s)->click();
    // Edited headers that haven't been applied are what makes the window ask before it closes.
    child<HeaderEdit>(*window<TInfosForm>())->setPlainText(u"A: b"_s);
    const auto closes = [&] { return !main.isVisible(); };
    EXPECT_FALSE(main.close());
    click(*window<TGeneralDialog>(), u"Cancel"_s);
    // Cancel takes back the closing altogether, so this wait has to run out.
    EXPECT_FALSE(wait_for(closes, std::chrono::milliseconds(500)));
    EXPECT_FALSE(main.close());
    // No gives up the edit. Nobody calls close() again, so the main window has to finish the
    // closing that it refused a moment ago.
    click(*window<TGeneralDialog>(), u"No"_s);
    EXPECT_TRUE(wait_for(closes));
}

TEST_F(WindowsTest, ARowThatHoldsARecordingAsksBeforeItGoes)
{
    Windows windows(settings_, {}, repo_, questions_, {});
    windows.main_window().show();
    ItemRecord record{.id = u"live"_s, .state = yst_postprocess_failed};
    record.progress.request.url = u"https://x.org/live"_s;
    // The record has work files under way and a failed postprocessing; together with the file
    // below, this makes a recording that could be lost.
    record.progress.work_files.begin({}, true);
    const QString recording = write(u"work/live.mkv"_s, "pictures");
    // Becomes null when the download is destroyed, which the end of the test waits for.
    const QPointer item(&make_download(record));
    emit repo_.OnCachedMedia(1, 1, item);
    const auto cross = [&] { return button<QToolButton>(windows.main_window(), u"Remove from the list"_s); };
    ASSERT_TRUE(wait_for([&] { return cross(); }));

    for (const QString &answer : {u"Keep it"_s, u"Delete the recording"_s}) {
        // On the second pass this is the check of "Keep it": both the download and the file have
        // to be there still.
        ASSERT_TRUE(item && read(recording) == "pictures");
        cross()->click();
        const QPointer question(window());
        ASSERT_TRUE(question);
        click(*question, answer);
        // Waits until the dialog is destroyed, so that window() can't return the old one on the
        // next pass.
        ASSERT_TRUE(wait_for([&] { return !question; }));
    }
    EXPECT_TRUE(wait_for([&] { return !item && !QFile::exists(recording); }));
}

TEST_F(WindowsTest, AFailedRowOffersItsReport)
{
    // No session bus can be reached at this address, so the test has no contact with the desktop
    // that it runs on.
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
    const Home home(folder_.path());
    // The report takes its name from this log: run.log gives run.report.html in the same folder.
    Windows windows(settings_, {}, repo_, questions_, folder_.filePath(u"run.log"_s));
    windows.main_window().show();
    ItemRecord record;
    record.id = u"failed"_s;
    record.state = yst_info_none;
    record.progress.request.url = u"https://x.org/failed"_s;
    emit repo_.OnCachedMedia(1, 1, &make_download(record));

    QAbstractButton *report = nullptr;
    ASSERT_TRUE(wait_for([&] {
        report = child<QAbstractButton>(windows.main_window(), [](const QAbstractButton &candidate) {
            // A button may carry its caption as text or as tool tip. Joined, the two equal
            // "Report" when one has it and the other is empty.
            return candidate.isVisible() && (candidate.text() + candidate.toolTip()) == "Report"_L1;
        });
        return report != nullptr;
    }));
    report->click();
    EXPECT_TRUE(window<TLogVisForm>());
    EXPECT_TRUE(
        wait_for([&] { return read(folder_.filePath(u"run.report.html"_s)).contains("x.org/failed"); }));
}

} // namespace

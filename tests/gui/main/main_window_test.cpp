/*
 * Drives the main window and some of its parts as a user would, with drops, clicks and keys, and
 * checks the rows, labels and settings that result. The tests with a main window begin with an
 * empty list, and where addresses arrive only later they wait for the list to fill. Two of the
 * tests with a ClickGuard give it a variable as its clock, so time passes only where they add to
 * it. The last tests need no main window and try one part by itself: menus, the explanation of a
 * mode, speeds and folders.
 */
#include "gui/controls/click_guard.h"
#include "gui/controls/switch.h"
#include "gui/main/folder_check.h"
#include "gui/main/mode_explanation.h"
#include "gui/rows/download_list.h"
#include "tests/gui/main/fixture.h"

#include <QDropEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QScreen>
#include <QTest>
#include <QToolButton>

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

TEST_F(MainWindowTest, EveryWordThatIsDroppedIsAnAddress)
{
    QMimeData data;
    data.setText(u"https://x.org/1 https://x.org/2\nx.org/3\\n  "_s);
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(child<QLineEdit>(window_), &enter); // the window takes it even there
    const auto is_offered = [&] {
        return child<QLabel>(
            window_, [](const QLabel &l) { return l.text() == "Drop the address here to add it."_L1; });
    };
    QApplication::sendEvent(&window_, &enter);
    EXPECT_TRUE(is_offered());
    QDragLeaveEvent leave;
    QApplication::sendEvent(&window_, &leave);
    EXPECT_FALSE(is_offered());
    QApplication::sendEvent(&window_, &enter);
    QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&window_, &drop);
    ASSERT_TRUE(wait_for([&] { return addresses().size() == 3; }));
    EXPECT_THAT(addresses(), ElementsAre(u"https://x.org/1"_s, u"https://x.org/2"_s, u"https://x.org/3"_s));
}

TEST_F(MainWindowTest, OfALinkTheAddressIsTakenAndOfFilesOnlyThoseThatHoldOne)
{
    // Two formats of link files, one with CRLF line ends. In the other the key has the suffix [$e]
    // and comes after other keys, so looking for a line that starts with "URL=" would miss it.
    write(u"film.url"_s, "[InternetShortcut]\r\nURL=https://x.org/2\r\n");
    write(u"film.desktop"_s, "[Desktop Entry]\nType=Link\nIcon=text-html\nURL[$e]=https://x.org/3\n");
    const auto drop = [&](const QList<QUrl> &urls) {
        QMimeData data;
        data.setUrls(urls);
        // A dragged link often brings its title as text. The URLs have to win, or "A film" would
        // be tried as an address.
        data.setText(u"A film"_s);
        QDragEnterEvent enter({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(&window_, &enter);
        QDropEvent event({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(&window_, &event);
        EXPECT_NE(event.dropAction(), Qt::MoveAction) << "which would delete the file";
        return event.isAccepted();
    };
    EXPECT_FALSE(drop({QUrl::fromLocalFile(folder_.filePath(u"film.mp4"_s))}));
    EXPECT_TRUE(drop({QUrl(u"https://x.org/1?a=b%20c"_s)}));
    // The next drop has to wait for this row, as the order of the list is checked at the end.
    ASSERT_TRUE(wait_for([&] { return !addresses().isEmpty(); })); // a worker reads them
    EXPECT_TRUE(drop({QUrl::fromLocalFile(folder_.filePath(u"film.url"_s)),
                      QUrl::fromLocalFile(folder_.filePath(u"film.desktop"_s))}));
    ASSERT_TRUE(wait_for([&] { return addresses().size() == 3; }));
    EXPECT_THAT(addresses(),
                ElementsAre(u"https://x.org/1?a=b%20c"_s, u"https://x.org/2"_s, u"https://x.org/3"_s));
}

TEST_F(MainWindowTest, ADoubleClickIsOneClickOnAButton)
{
    const ClickGuard guard(*qApp);
    QPushButton once;
    QPushButton again;
    again.setAutoRepeat(true);
    QStringList clicks;
    QObject::connect(&once, &QPushButton::clicked, [&] { clicks += u"once"_s; });
    QObject::connect(&again, &QPushButton::clicked, [&] { clicks += u"again"_s; });
    // Each button gets a press, a release, a double-click press and a release. Qt buttons take a
    // double-click press like any other, so without the guard both would click twice. The guard
    // drops the second click of "once" but leaves it to "again", where auto-repeat shows that
    // quick repetition is wanted.
    for (QPushButton *button : {&once, &again}) {
        QTest::mouseClick(button, Qt::LeftButton);
        QTest::mouseDClick(button, Qt::LeftButton); // only the second press
        QTest::mouseRelease(button, Qt::LeftButton);
    }
    EXPECT_THAT(clicks, ElementsAre(u"once"_s, u"again"_s, u"again"_s));
}

TEST_F(MainWindowTest, AClickIsNotForWhatHasJustComeUnderThePointer)
{
    QWidget window;
    window.resize(100, 80);
    const QPoint place(50, 20);
    int clicks = 0;
    // The window becomes the owner of each button. All are 100 x 40 and start in the top left
    // corner, so three of them share the place (50, 20), and only the fourth is moved below them.
    const auto add = [&](QAbstractButton *button) {
        button->setParent(&window);
        button->resize(100, 40);
        QObject::connect(button, &QAbstractButton::clicked, [&] { ++clicks; });
        return button;
    };
    QAbstractButton *stop = add(new QPushButton);
    QAbstractButton *begin = add(new QPushButton);
    QAbstractButton *is_on = add(new Switch);
    add(new QPushButton)->move(0, 40);
    is_on->setChecked(true);
    // A child that was hidden explicitly stays hidden when its window is shown, so at first only
    // stop lies under the pointer.
    begin->hide();
    is_on->hide();
    window.show();
    ClickGuard::Clock::time_point now(1h);
    // The guard asks this function for the time, so the waits below cost nothing and are exact.
    const ClickGuard guard(*qApp, [&] { return now; });
    QTest::mouseMove(window.windowHandle(), place);
    const auto click = [&] {
        clicks = 0;
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, place);
        return clicks == 1;
    };
    EXPECT_TRUE(click());

    QDialog splash;
    splash.show();
    now += 1s;
    // The opacity has to be 0 before the window is hidden: what goes unseen must not start a
    // period in which clicks are ignored.
    splash.setWindowOpacity(0);
    splash.hide();
    EXPECT_TRUE(click()) << "nobody has seen it go";

    const auto replace = [](QWidget &old_one, QWidget &new_one) {
        old_one.hide();
        new_one.show();
    };
    // Three ways in which the meaning of a click changes under a resting pointer: another button,
    // a switch in place of a button, and the same switch in its other state. Each starts from what
    // the one before has left, so their order matters.
    const std::function<void()> surprises[] = {
        [&] { replace(*stop, *begin); },
        [&] { replace(*begin, *is_on); },
        [&] { is_on->toggle(); },
    };
    for (const auto &surprise : surprises) {
        surprise();
        // The clicks come 0, 120 and 240 ms after the change and are all ignored. The clock then
        // stands at 360 ms, and 300 ms more make it 660 ms after the change, where a click counts
        // again.
        for (int more = 0; more < 3; ++more) {
            EXPECT_FALSE(click()) << &surprise - surprises;
            now += 120ms;
        }
        now += 300ms;
        EXPECT_TRUE(click()) << &surprise - surprises;
    }

    clicks = 0;
    replace(*is_on, *stop);
    // No time has passed since the last change, but (50, 60) is on the fourth button, which has
    // been there all along.
    QTest::mouseMove(window.windowHandle(), {50, 60});
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, {50, 60});
    EXPECT_EQ(clicks, 1) << "the user has gone elsewhere since";
}

TEST_F(MainWindowTest, AQuestionThatComesWhileTheUserTypesIsNotAnsweredByTheRestOfTheText)
{
    ClickGuard::Clock::time_point now(1h);
    const ClickGuard guard(*qApp, [&] { return now; });
    QDialog question;
    QLineEdit name(&question);
    QPushButton yes(&question);
    yes.setAutoDefault(false);
    int answers = 0;
    QObject::connect(&yes, &QPushButton::clicked, [&] { ++answers; });
    QTest::keyClicks(child<QLineEdit>(window_), u"example"_s);
    question.show();
    // The last key comes 2000 ms after the question has appeared, and still it does not answer.
    // What counts is the pause since the key before: 500 ms is still the same typing, while the
    // 1100 ms below end it.
    for (const Qt::Key key : {Qt::Key_A, Qt::Key_Space, Qt::Key_B, Qt::Key_Space}) {
        now += 500ms;
        QTest::keyClick(&yes, key);
    }
    EXPECT_EQ(answers, 0);
    now += 1100ms;
    QTest::keyClick(&yes, Qt::Key_Space);
    EXPECT_EQ(answers, 1);

    QTest::keyClicks(&name, u"Film"_s); // what is typed there is meant for it
    // The clock has not moved since "Film" was typed, so this key would be ignored if typing
    // within the question counted as typing elsewhere does.
    QTest::keyClick(&yes, Qt::Key_Space);
    EXPECT_EQ(answers, 2);
}

TEST_F(MainWindowTest, WhatIsNoAddressStaysInTheFieldAndGetsNoRow)
{
    auto *edit = child<QLineEdit>(window_);
    edit->setText(u"funny cats"_s);
    button<QPushButton>(window_, u"Add"_s)->click();
    EXPECT_TRUE(child<QLabel>(window_, [](const QLabel &label) {
        return label.isVisible() && label.text().startsWith("Enter the address"_L1);
    }));
    // The text is kept so that the user can correct it instead of typing it again.
    EXPECT_EQ(edit->text(), "funny cats"_L1);
    EXPECT_THAT(addresses(), ElementsAre());
}

TEST_F(MainWindowTest, NothingCanBeRemovedFromAnEmptyList)
{
    const auto *all = button<QToolButton>(window_, u"Remove all downloads"_s);
    const auto *finished = button<QToolButton>(window_, u"Remove all finished downloads"_s);
    EXPECT_FALSE(all->isEnabled());
    // The item goes straight into the repository, past the window, so the button has to follow the
    // list itself. The new item is not finished, hence the other button stays disabled.
    repo_.create_downloader({.url = u"https://x.org/1"_s});
    EXPECT_TRUE(all->isEnabled());
    EXPECT_FALSE(finished->isEnabled());
}

TEST_F(MainWindowTest, EveryControlHasANameAndCanBeReachedByKeyboard)
{
    // One failed and one finished download, so that the loop below also meets the buttons of such
    // rows. They are made later, and the Retry button is the sign that they are there.
    ItemRecord broken{.id = u"a"_s, .state = yst_postprocess_failed};
    ItemRecord done{.id = u"b"_s, .state = yst_done};
    for (const ItemRecord &record : {broken, done})
        window_.downloads().add_stored(make_download(record));
    ASSERT_TRUE(wait_for([&] { return button<QPushButton>(window_, u"Retry"_s); }));
    for (const QAbstractButton *control : window_.findChildren<QAbstractButton *>()) {
        // Either a text or an accessible name will do, as a button with an icon alone has no text.
        const QString name = control->text() + control->accessibleName();
        EXPECT_FALSE(name.isEmpty()) << control->metaObject()->className();
        EXPECT_TRUE(control->focusPolicy() & Qt::TabFocus) << qPrintable(name);
    }
    EXPECT_FALSE(child<DownloadList>(window_)->focusPolicy() & Qt::TabFocus)
        << "it has no name, but its rows do";
}

TEST_F(MainWindowTest, TheModeIsTheLatestOneIfTheSettingsSaySo)
{
    const auto clipboard_mode = [](const MainWindow &window) {
        return button<QToolButton>(window, u"Clipboard"_s);
    };
    clipboard_mode(window_)->click();
    EXPECT_EQ(settings_.value(setting::runtime_download_mode_state), EGUIDownloadModeState::Clipboard);
    // A second window over the same settings shows what the next start would. It has to go through
    // post_init_start() before its mode is read.
    const auto is_first_mode = [&] {
        MainWindow next(settings_, {}, repo_, questions_, rows_, {});
        next.post_init_start();
        return clipboard_mode(next)->isChecked();
    };
    EXPECT_FALSE(is_first_mode());
    // The clicked mode was stored before, but it is taken up only under this policy. Without it
    // the first check has to fail.
    settings_.commit_value(setting::download_mode, EDownloadMode::Latest);
    EXPECT_TRUE(is_first_mode());
}

TEST_F(MainWindowTest, TheAddressKeepsItsRoomOnASmallScreen)
{
    window_.setFixedSize(640, 360); // 1280 x 720 at scale 2
    // The layout has to take up the new size before the width of the field can be read.
    QApplication::processEvents();
    EXPECT_GT(child<QLineEdit>(window_)->width(), 150);
}

TEST_F(MainWindowTest, TheSmallWindowAnswersAndGivesTheFormerSizeBack)
{
    const QRect room = window_.screen()->availableGeometry();
    // As wide as the screen, so that the full window fits at one horizontal position only.
    const QSize former(room.width(), 400);
    window_.resize(former);
    button<QToolButton>(window_, u"Small window"_s)->click();
    EXPECT_LT(window_.height(), 100);
    EXPECT_EQ(window_.focusWidget(), child<QLineEdit>(window_));
    window_.downloads().analyse_url(u"https://x.org/1"_s); // there is no engine
    // The failure has to be readable in the small window too, hence the test for a visible label.
    EXPECT_TRUE(wait_for([&] {
        return child<QLabel>(window_, [](const QLabel &label) {
            return label.isVisible() && label.text().startsWith("The download has failed."_L1);
        });
    }));
    // If the full window came back where the small one lies, it would leave the screen: at 800
    // pixels of width it would reach from about 400 to 1200. It has to be moved back inside.
    window_.move(room.center());
    button<QToolButton>(window_, u"Back to the full window"_s)->click();
    EXPECT_EQ(window_.size(), former);
    EXPECT_TRUE(room.contains(window_.geometry()));
}

TEST(SideBar, ItsMenusShowOnlyWhatLeadsSomewhere)
{
    // Collects the visible actions of all menus, as the entries are there from the start or are
    // hidden until they have a use.
    const auto entries = [](const SideBar &bar) {
        QStringList shown;
        for (const QMenu *menu : bar.findChildren<QMenu *>())
            for (const QAction *action : menu->actions())
                if (action->isVisible())
                    shown += action->text();
        return shown;
    };
    SideBar bare({}, [] {});
    EXPECT_FALSE(button<QToolButton>(bare, u"Community"_s));
    EXPECT_THAT(entries(bare), ElementsAre());
    // One offer brings up two entries, the general one and its own, so the general one must not
    // show while nothing is offered.
    bare.offer(SideBar::Help::technical_support, [] {});
    EXPECT_THAT(entries(bare), ElementsAre(u"Need Help?"_s, u"ZEM Technical Center"_s));

    Services services;
    services.reddit_page = QUrl(u"https://x.org"_s);
    services.translator_page = services.reddit_page;
    const SideBar served(services, [] {});
    EXPECT_TRUE(button<QToolButton>(served, u"Community"_s));
    EXPECT_THAT(entries(served),
                ElementsAre(u"Join ZEM Translation Program"_s, u"Social Networks"_s, u"Reddit"_s));
}

TEST(ExplainMode, WarnsWhereTheClipboardCanNotBeHeard)
{
    qputenv("XDG_CURRENT_DESKTOP", "GNOME");
    qunsetenv("DISPLAY");
    // The environment is the same in both checks. Only the platform name differs, and it alone
    // decides here whether there is a warning.
    EXPECT_TRUE(explain_mode(EGUIDownloadModeState::Clipboard, u"wayland-egl").is_warning);
    EXPECT_FALSE(explain_mode(EGUIDownloadModeState::Clipboard, u"xcb").is_warning);
}

TEST(SpeedMeter, KnowsAStalledDownloadASlowOneAndARecording)
{
    // The numbers are running totals, taken one second apart, and the result is that of the last
    // call. The 77 is the speed that the download itself reports, which makes it easy to see when
    // that one is used.
    const auto speed_after = [](bool have_speed, const QList<qint64> &bytes_each_second) {
        SpeedMeter meter;
        std::chrono::steady_clock::time_point now;
        std::optional<double> speed;
        for (const qint64 bytes : bytes_each_second)
            speed = meter.speed({.have_speed = have_speed, .downloaded_bytes = bytes, .speed = 77},
                                now += std::chrono::seconds(1));
        return speed;
    };
    // The last rise was 10 bytes in one second, and two seconds without another do not change
    // that.
    EXPECT_EQ(speed_after(true, {10, 20, 20, 20}), 10);
    // Four seconds without a rise are too many where reports came each second: the download has
    // stalled.
    EXPECT_EQ(speed_after(true, {10, 20, 20, 20, 20, 20}), std::nullopt);
    // 50 bytes after 5 seconds make 10 a second. The total then rests for 5 seconds, longer than
    // in the case above, but no longer than it did before the last rise.
    EXPECT_EQ(speed_after(true, {10, 10, 10, 10, 10, 60, 60, 60, 60, 60, 60}), 10); // its reports are rare
    // A falling total gives no speed of its own, so the reported one is taken.
    EXPECT_EQ(speed_after(true, {20, 20, 20, 20, 20, 5}), 77);                      // the next stream
    // Without a reported speed, the 500 bytes are again spread over the 5 seconds they took,
    // instead of showing as a leap.
    EXPECT_EQ(speed_after(false, {100, 100, 100, 100, 100, 600}), 100);
    // The leap from 0 to 9000 is what an earlier run had left. Only the 100 bytes after it count.
    EXPECT_EQ(speed_after(false, {0, 9000, 9100}), 100); // it goes on where it was
}

TEST(FolderProblem, HasAReasonAndASolution)
{
    const FolderProblem full{u"/x"_s, ETouchResult::TOUCH_INSUFFICIENT_SPACE};
    EXPECT_EQ(full.message(), "Cannot write to directory \"/x\""_L1);
    EXPECT_EQ(full.reason(), "Reason: INSUFFICIENT SPACE"_L1);
    // A value without a name of its own must still give a reason that can be shown.
    EXPECT_EQ((FolderProblem{u"/x"_s, ETouchResult(99)}.reason()), "Reason: UNKNOWN ERROR"_L1);
}

TEST(CheckFolders, TheTargetIsTriedOnlyIfTheWorkingFolderIsFine)
{
    const QTemporaryDir folder;
    TFile::WriteBytes(folder.filePath(u"file"_s), {});
    const QString good = folder.filePath(u"new/folder"_s);
    // No folder can be made below a plain file, whatever rights the user has, so this fails
    // everywhere.
    const QString bad = folder.filePath(u"file/x"_s);
    ASSERT_TRUE(QDir(good).mkpath(u"test"_s)); // as a playlist of that name makes it
    EXPECT_FALSE(check_folders(good, good));
    EXPECT_TRUE(check_folders(good, bad));
    EXPECT_TRUE(check_folders(bad, folder.filePath(u"never"_s)));
    // Trying a folder creates it, so its absence proves that the check ended at the working
    // folder.
    EXPECT_FALSE(QFile::exists(folder.filePath(u"never"_s)));
}

} // namespace

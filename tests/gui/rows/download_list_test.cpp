/*
 * Drives a real, visible DownloadList with mouse, keys, focus and size changes, and looks at the
 * widgets that come of it. The helpers make records by hand, and the fixture turns them into items
 * and adds them to the list, so no page has to be analysed. The list makes and arranges much of
 * its content later, in the event loop, so the tests wait with wait_for before they look for a
 * widget or measure it. What is checked without waiting has to be true as soon as the call
 * returns.
 */
#include "core/settings/fetchora_settings.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/click_guard.h"
#include "gui/controls/switch.h"
#include "gui/rows/download_list.h"
#include "gui/rows/download_row.h"
#include "gui/rows/thumbnail.h"
#include "gui/rows/title_edit.h"
#include "gui/rows/title_list.h"
#include "tests/core/wait_for.h"
#include "tests/gui/children.h"
#include "tests/print.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QMouseEvent>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollBar>
#include <QStatusTipEvent>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>
#include <QWheelEvent>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// A download that has been analysed but not fetched. The name serves as id, title and end of the
// address, so a test can find the row by its shown title or its accessible name.
ItemRecord record(const QString &name)
{
    ItemRecord record{.id = name, .state = yst_info_avail};
    record.information.id = name;
    record.information.title = name;
    record.information.creation_timestamp = 1;
    record.progress.request.url = "https://x.org/"_L1 + name;
    return record;
}

// One empty delivery is enough for the row to offer "Show the file in its folder" and "Download
// again".
ItemRecord finished(const QString &name)
{
    ItemRecord finished = record(name);
    finished.state = yst_done;
    finished.progress.deliveries.delivered = {{}};
    return finished;
}

// Titles are named "0", "1" and so on, so the name of a title is also its index. The entries are
// brought to the same count as the titles.
ItemRecord playlist(int count)
{
    ItemRecord playlist = record(u"list"_s);
    playlist.information._type = u"playlist"_s;
    playlist.information.entries.resize(count);
    for (int number = 0; number < count; ++number)
        playlist.titles += std::make_shared<ItemRecord>(record(QString::number(number)));
    return playlist;
}

// With the left button, from one place to another.
void drag(QWidget &widget, const QPoint &from, const QPoint &to, Qt::KeyboardModifiers keys = {})
{
    // sendEvent delivers at once, so the widget has dealt with each event when the next one is
    // made. The real pointer isn't moved.
    const auto send = [&](QEvent::Type type, const QPoint &place, Qt::MouseButtons held) {
        QMouseEvent event(type, place, widget.mapToGlobal(place), Qt::LeftButton, held, keys);
        QCoreApplication::sendEvent(&widget, &event);
    };
    // A press and release at one place is a plain click, which is how some tests use drag(). On
    // release no button is held any longer, as Qt gives the state after the event.
    send(QEvent::MouseButtonPress, from, Qt::LeftButton);
    send(QEvent::MouseMove, to, Qt::LeftButton);
    send(QEvent::MouseButtonRelease, to, {});
}

class DownloadListTest : public testing::Test {
protected:
    DownloadListTest()
    {
        // Keeps whatever the items may write inside the temporary folder, which goes away with the
        // test.
        surroundings_.storage.working_folder = folder_.path();
        // The tests count on this size: it settles how many rows are in sight and whether the
        // choices fit beside the title.
        list_.resize(1000, 500);
        list_.show();
        list_.setFocus(); // a row that has it stays
    }

    // The item belongs to owner_; the list gets a reference. The record is copied, but the titles
    // of a playlist are shared pointers, so these remain the same objects as in the record passed
    // in.
    Tvideo_downloader &add(const ItemRecord &record)
    {
        auto *item = new Tvideo_downloader(surroundings_, std::make_shared<ItemRecord>(record), &owner_);
        list_.add(*item);
        return *item;
    }

    // From top to bottom.
    QStringList shown_titles() const
    {
        // The cast below holds as long as each visible direct child of the list's widget is a row.
        // Hidden children are skipped.
        QList<const DownloadRow *> rows;
        for (const QWidget *widget :
             list_.widget()->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly))
            if (widget->isVisible())
                rows += static_cast<const DownloadRow *>(widget);
        // findChildren doesn't go by position on the screen, so the rows are put in order by their
        // y.
        std::ranges::sort(rows, {}, &QWidget::y);
        QStringList titles;
        for (const DownloadRow *row : rows)
            titles += child<TitleEdit>(*row)->text();
        return titles;
    }

    // Opens the playlist and returns when its titles are laid out. The list of titles exists right
    // after the click but has its full width later, and places measured before that would be
    // wrong. The reference is good as long as the row has its widget.
    TitleList &open_titles()
    {
        QPushButton *expand = nullptr;
        const auto is_expand = [](const QPushButton &b) {
            return b.isVisible() && b.text() == u"SHOW PLAYLIST"_s;
        };
        // The assignment inside the condition is meant: expand keeps the button that ended the
        // wait.
        EXPECT_TRUE(wait_for([&] { return expand = child<QPushButton>(list_, is_expand); }));
        expand->click();
        TitleList &titles = *child<TitleList>(list_);
        EXPECT_TRUE(wait_for([&] { return titles.isVisible() && titles.width() > 500; }));
        return titles;
    }

    // The order of the members matters, as they are destroyed from the last to the first: the list
    // goes before the items it shows, the items with owner_, and then the surroundings and engines
    // they work with. The folder goes last.
    const QTemporaryDir folder_;
    Engines engines_;
    ItemSurroundings surroundings_{engines_};
    QObject owner_;
    TAppSettings settings_{fetchora_settings(), folder_.filePath(u"settings.json"_s), [](int) {}};
    // Stands in for the window around the list: renaming and removing act on the item at once,
    // without a question to the user.
    const RowHost host_{
        .settings = settings_,
        .rename = [](Tvideo_downloader &item, const QString &name) { item.set_final_name(name); },
        .remove = [](Tvideo_downloader &item) { item.delete_item(true, false); }};
    DownloadList list_{host_};
};

// 500 downloads in a list 500 pixels high: fewer than 20 rows may be there at a time. After the
// jump to the end, the new rows must be there and the old ones gone without waiting.
TEST_F(DownloadListTest, OnlyWhatIsInSightHasAWidget)
{
    for (int number = 0; number < 500; ++number)
        add(record(QString::number(number)));
    ASSERT_TRUE(wait_for([&] { return shown_titles().contains(u"0"_s); }));
    EXPECT_LT(shown_titles().size(), 20);

    list_.verticalScrollBar()->setValue(list_.verticalScrollBar()->maximum());
    EXPECT_TRUE(shown_titles().contains(u"499"_s));
    EXPECT_FALSE(shown_titles().contains(u"0"_s));
    EXPECT_LT(shown_titles().size(), 20);
}

TEST_F(DownloadListTest, NewDownloadsTakeTheirPlaceInTheOrder)
{
    add(record(u"b"_s));
    add(record(u"a"_s));
    // sort() puts the rows in order before it returns, while add() and refresh() do so later,
    // hence the waits after them.
    list_.sort(ListKey::name, false);
    EXPECT_THAT(shown_titles(), testing::ElementsAre(u"a"_s, u"b"_s));
    Tvideo_downloader &second = add(record(u"a2"_s));
    EXPECT_TRUE(wait_for([&] { return shown_titles() == QStringList{u"a"_s, u"a2"_s, u"b"_s}; }));
    // The new name alone isn't expected to move the row; refresh() follows it. "a2" stands between
    // "a" and "b" until it is called "c" and goes to the end.
    second.set_final_name(u"c"_s);
    list_.refresh();
    EXPECT_TRUE(wait_for([&] { return shown_titles() == QStringList{u"a"_s, u"b"_s, u"c"_s}; }));
    second.set_final_name(u"a2"_s);
    list_.refresh();
    // Comes right after refresh(), before the event loop has run, so the descending order must
    // already reckon with the name "a2".
    list_.sort(ListKey::name, true);
    EXPECT_THAT(shown_titles(), testing::ElementsAre(u"b"_s, u"a2"_s, u"a"_s));
}

TEST_F(DownloadListTest, ARemovedDownloadTakesItsRowAlong)
{
    add(record(u"a"_s));
    add(record(u"b"_s));
    ASSERT_TRUE(wait_for([&] { return shown_titles().size() == 2; }));
    button<QToolButton>(list_, u"Remove from the list"_s)->click();
    EXPECT_THAT(shown_titles(), testing::ElementsAre(u"b"_s));
}

TEST_F(DownloadListTest, AClickIsNotForTheRowThatHasJustTakenThePlace)
{
    for (int number = 0; number < 4; ++number)
        add(record(QString::number(number)));
    ASSERT_TRUE(wait_for([&] { return shown_titles().size() == 4; }));
    const auto *remove = button<QToolButton>(list_, u"Remove from the list"_s);
    // The place of the button in the first row, in the list's coordinates. It is kept for all
    // clicks, whichever row lies there by then.
    const QPoint place = remove->mapTo(&list_, remove->rect().center());
    // The guard gets its time from this variable, so time passes for it just where the test adds
    // to it, however slow the machine is.
    ClickGuard::Clock::time_point now(1h);
    const ClickGuard guard(*qApp, [&] { return now; });
    // The mouse events go to the window and not to a button, so that the widget lying under the
    // place gets them, as with a real mouse.
    QTest::mouseMove(list_.windowHandle(), place);
    const auto click = [&] { QTest::mouseClick(list_.windowHandle(), Qt::LeftButton, {}, place); };
    now += 400ms; // the rows have only just come
    click();
    // The first click has removed "0". Once the button of "1" has moved under the pointer, two
    // more clicks follow with no time gone by, and both must be ignored: "1", "2" and "3" stay.
    ASSERT_TRUE(wait_for([&] { return qobject_cast<QToolButton *>(list_.childAt(place)); }));
    for (int more = 0; more < 2; ++more)
        click();
    EXPECT_EQ(shown_titles(), (QStringList{u"1"_s, u"2"_s, u"3"_s}));
    // Now the row has been there for 400 ms, so a click is meant for it and two rows are left.
    now += 400ms;
    click();
    EXPECT_EQ(shown_titles().size(), 2);
}

TEST_F(DownloadListTest, TheKeysGoOnInTheRowThatTakesThePlace)
{
    for (int number = 0; number < 3; ++number)
        add(record(QString::number(number)));
    ASSERT_TRUE(wait_for([&] { return shown_titles().size() == 3; }));
    const auto *middle =
        child<DownloadRow>(list_, [](const DownloadRow &row) { return row.accessibleName() == u"1"_s; });
    button<QToolButton>(*middle, u"Remove from the list"_s)->setFocus();
    // What is left after each click. The focus starts in "1"; "2" takes its place and is removed
    // next, then "0", the row above, as nothing is left below. With no row left the list itself
    // has the focus.
    for (const QStringList &left : {QStringList{u"0"_s, u"2"_s}, QStringList{u"0"_s}, QStringList()}) {
        auto *focus = qobject_cast<QToolButton *>(QApplication::focusWidget());
        ASSERT_TRUE(focus);
        focus->click();
        EXPECT_TRUE(wait_for([&] { return shown_titles() == left; })) << left.size();
    }
    EXPECT_TRUE(list_.hasFocus());
}

TEST_F(DownloadListTest, ControlsKeepTheirPlaceWhileAFinishedDownloadIsChanged)
{
    Tvideo_downloader &item = add(finished(u"a"_s));
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    const auto *folder = button<QToolButton>(list_, u"Show the file in its folder"_s);
    const auto *choose = button<QToolButton>(list_, u"Format, subtitles and conversion"_s);
    ASSERT_TRUE(folder->isVisible());
    const int place = choose->x();
    // The finished file doesn't fit the new target, so its folder button goes.
    item.set_target_container(tgc_mkv);
    ASSERT_TRUE(wait_for([&] { return !folder->isVisible(); }));
    // Waits for something that must not happen: the button has 100 ms in which a late layout could
    // move it.
    EXPECT_FALSE(wait_for([&] { return choose->x() != place; }, std::chrono::milliseconds(100)));
}

TEST_F(DownloadListTest, ADownloadMayGlowWhileTheListIsHidden)
{
    // 61 downloads are added and the last one glows while nothing is visible. The events are
    // handled before the list is shown, so that work put off until then runs in the hidden state.
    list_.hide();
    for (int number = 0; number < 60; ++number)
        add(record(QString::number(number)));
    add(record(u"last"_s)).glow(0xFFFFD700);
    QCoreApplication::processEvents();
    list_.show();
    EXPECT_FALSE(shown_titles().isEmpty());
}

TEST_F(DownloadListTest, WhatWasNeverAnalysedCanBeStarted)
{
    // Has no title, no information and no state set, just an address. The row must still offer its
    // switch.
    add({.id = u"a"_s, .progress = {.request = {.url = u"https://video.example/1"_s}}});
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    EXPECT_TRUE(child<Switch>(list_)->isVisible());
}

TEST_F(DownloadListTest, TheSwitchIsOffWhileAStoppedDownloadStillEnds)
{
    // Both downloads are running and differ in the wish alone. The switch has to follow the wish,
    // not the state, or a stopped download would look switched on until it ends.
    for (const Wish wish : {Wish::file, Wish::held}) {
        ItemRecord running = record(wish == Wish::file ? u"on"_s : u"off"_s);
        running.state = yst_downloading;
        running.progress.wish = wish;
        add(running);
    }
    ASSERT_TRUE(wait_for([&] { return shown_titles().size() == 2; }));
    for (const QString &name : {u"on"_s, u"off"_s}) {
        const auto *row =
            child<DownloadRow>(list_, [&](const DownloadRow &one) { return one.accessibleName() == name; });
        EXPECT_EQ(child<Switch>(*row)->isChecked(), name == u"on"_s);
    }
}

TEST_F(DownloadListTest, ATitleShowsAsItStandsUntilTheUserChangesIt)
{
    // The title has "&", tags and quotes, so it would come out changed if any step took it for
    // markup or a shortcut.
    ItemRecord hostile = record(u"a"_s);
    hostile.information.title = u"Tom & <b>Jerry</b> \"live\""_s;
    Tvideo_downloader &item = add(hostile);
    ASSERT_TRUE(wait_for([&] { return !shown_titles().isEmpty(); }));
    auto *title = child<TitleEdit>(list_);
    EXPECT_EQ(title->text(), hostile.information.title);

    // An edit that ends with the same text must not be stored as a name of the user's own;
    // final_name stays empty. With "Mine" it is a real change and becomes the title.
    emit title->editingFinished();
    EXPECT_EQ(item.progress().final_name, QString()) << "nothing was changed";
    title->setText(u"Mine"_s);
    emit title->editingFinished();
    EXPECT_EQ(item.title(), "Mine"_L1);

    EXPECT_LT(title->width(), 100) << "a click beside the text is none on the title";
    title->setFocus();
    ASSERT_TRUE(title->hasFocus());
    // The press goes to the area around the rows, which must take the focus away from the title.
    QMouseEvent click(QEvent::MouseButtonPress, {}, {}, Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(list_.widget(), &click);
    EXPECT_FALSE(title->hasFocus()) << "what is pasted now is no title";
}

TEST_F(DownloadListTest, ANameCanBeWrittenToItsEndWhileThePageIsAnalysedAgain)
{
    Tvideo_downloader &item = add(record(u"a"_s));
    ASSERT_TRUE(wait_for([&] { return !shown_titles().isEmpty(); }));
    auto *title = child<TitleEdit>(list_);
    title->setFocus();
    title->setText(u"Mi"_s);
    // With the queue blocked, the analysis stays at its start, so the row is certain to be updated
    // while the user is still typing.
    surroundings_.info_queue.set_blocked(true);
    engines_.find_engines(false); // which are waited for
    ASSERT_TRUE(item.start_get_infos(true));
    ASSERT_TRUE(wait_for(
        [&] { return child<DownloadRow>(list_)->accessibleDescription().startsWith("Analysing"_L1); }));
    ASSERT_TRUE(title->hasFocus());
    // setText left the cursor at the end, so "Mi" and "ne" make "Mine". That holds only if the
    // update has neither put the old title back nor moved the cursor. Losing the focus ends the
    // edit and stores the name.
    title->insert(u"ne"_s);
    title->clearFocus();
    EXPECT_EQ(item.title(), "Mine"_L1);
}

TEST_F(DownloadListTest, TheBarsOfAllRowsEndAtOnePlace)
{
    // These states and the playlist give rows with different controls beside the bar, which must
    // not shift its end.
    for (const eydl_state state : {yst_info_avail, yst_done, yst_info_fetching}) {
        ItemRecord item = record(ydl_state_name(state));
        item.state = state;
        add(item);
    }
    add(playlist(2));
    // Collects the right edges of all bars in a set, so a size of 1 means that they agree. The
    // wait asks for four rows as well, as a single early row would agree with itself.
    const auto ends = [&] {
        QSet<int> places;
        for (const QProgressBar *bar : list_.findChildren<QProgressBar *>())
            places += bar->geometry().right();
        return places.size();
    };
    EXPECT_TRUE(wait_for([&] { return shown_titles().size() == 4 && ends() == 1; }));
}

TEST_F(DownloadListTest, ARowLeavesNoClickToTheWindow)
{
    add(record(u"a"_s));
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    QWidget &picture = *child<Thumbnail>(list_);
    // Qt passes a mouse event on to the parent until one accepts it. If neither the picture nor
    // its row did, the window would get the click.
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick}) {
        QMouseEvent click(type, QPointF(1, 1), picture.mapToGlobal(QPointF(1, 1)), Qt::LeftButton,
                          Qt::LeftButton, {});
        QCoreApplication::sendEvent(&picture, &click);
        EXPECT_TRUE(click.isAccepted());
    }
}

TEST_F(DownloadListTest, ALongAddressGivesWayToTheFacts)
{
    // The name of 200 letters is also the end of the address, far too long for the row. The 100
    // seconds become "00:01:40", and that label must keep the full width it asks for.
    ItemRecord item = record(QString(200, u'a'));
    item.information.duration = 100;
    add(item);
    const auto is_facts = [](const QLabel &label) { return label.text() == u" · 00:01:40"; };
    EXPECT_TRUE(wait_for([&] {
        const auto *facts = child<QLabel>(list_, is_facts);
        return facts && facts->width() >= facts->sizeHint().width();
    }));
}

TEST_F(DownloadListTest, InANarrowListTheChoicesGoBelowAndStayWhole)
{
    ItemRecord item = record(u"a"_s);
    item.information.streams = {
        {.format_id = u"v"_s, .vcodec = u"avc1"_s, .width = 1920, .height = 1080, .fps = 30}};
    item.information.subtitles = {
        {.lang = u"en"_s, .urls = {{.ext = u"vtt"_s, .url = u"http://127.0.0.1:1/"_s}}}};
    add(item);
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    // The choices are opened while the list is still wide, so the narrower width has to rearrange
    // boxes that are already there.
    button<QToolButton>(list_, u"Format, subtitles and conversion"_s)->click();
    list_.resize(520, 500);
    // A box narrower than its size hint cuts off its text. A row higher than one line shows that
    // the choices have gone below.
    const auto is_cut = [](const QComboBox &box) { return box.width() < box.sizeHint().width(); };
    EXPECT_TRUE(wait_for([&] {
        return child<DownloadRow>(list_)->height() > DownloadRow::line_height() &&
               !child<QComboBox>(list_, is_cut);
    }));
}

TEST_F(DownloadListTest, AClickTicksATitleOfALongPlaylistWhichComesIntoSight)
{
    // Six rows above push the playlist down, so its opened titles end below the visible part until
    // the list scrolls.
    for (int number = 0; number < 6; ++number)
        add(record(u"before"_s + QString::number(number)));
    const Tvideo_downloader &item = add(playlist(5000));
    TitleList &titles = open_titles();
    // However many titles there are, ten rows of height are enough; the rest is reached by
    // scrolling.
    EXPECT_EQ(titles.height(), titles.height_for(10));
    EXPECT_TRUE(
        wait_for([&] { return titles.mapTo(&list_, titles.rect().bottomLeft()).y() < list_.height(); }));

    // 200 pixels left of the middle of title 7, to hit its name and not what stands at the right.
    // The scroll before must have ended, and the click must tick this one title without starting a
    // drag.
    const QPoint name = titles.visualRect(titles.model()->index(7, 0)).center() - QPoint(200, 0);
    drag(*titles.viewport(), name, name);
    EXPECT_TRUE(item.list_children()[7]->user_wanted());
    EXPECT_EQ(item.wanted_count(), 1);
}

TEST_F(DownloadListTest, TheSwitchOfAPlaylistLeadsToItsTitlesWhereNoneIsChosen)
{
    ItemRecord list = playlist(2);
    // No title is wanted here, so the switch has nothing to start: it closes the choices and opens
    // the titles to pick from. The first title failed when it was stopped, which must not look
    // like an error.
    list.titles[0]->state = yst_info_failed; // as it was unticked
    list.titles[0]->progress.is_stopped = true;
    list.titles[0]->information = {};
    Tvideo_downloader &item = add(list);
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    auto &sliders = *button<QToolButton>(list_, u"Format, subtitles and conversion"_s);
    sliders.click();
    child<Switch>(list_)->click();
    EXPECT_FALSE(sliders.isChecked());
    ASSERT_TRUE(child<TitleList>(list_));
    EXPECT_TRUE(child<TitleList>(list_)->isVisible());
    EXPECT_FALSE(row_view(row_facts(*item.list_children()[0])).is_error) << "another tick analyses it";
}

TEST_F(DownloadListTest, APlaylistOpensWhereItsNewTitlesAreAndTellsWhichTheseAreUntilItIsClosed)
{
    ItemRecord list = playlist(50);
    // 30 and 32 are new; 40 gets an entry too, but 40 < 40 is false, so it isn't new yet.
    for (const int number : {30, 32, 40})
        list.titles[number]->entry = {.is_new = number < 40};
    Tvideo_downloader &item = add(list);
    const TitleList &titles = open_titles();
    const auto status = [&](int row) {
        return titles.model()->index(row, 0).data(Qt::AccessibleDescriptionRole);
    };
    // Opening scrolls to the first new title, 30, and puts it at the top edge. The item's count
    // drops to 0 at once, while the titles go on telling that they are new.
    EXPECT_EQ(titles.visualRect(titles.model()->index(30, 0)).top(), 0);
    EXPECT_EQ(item.new_titles(), 0) << "the row needn't tell any longer";
    // Set by hand and then announced with the signal, as a later analysis might do. The title that
    // was new before, 30, must keep its mark through this update.
    item.list_children()[40]->entry()->is_new = true; // another has come
    emit item.OnYdlProgress();
    EXPECT_TRUE(wait_for([&] { return status(40) == u"New"_s; }));
    EXPECT_EQ(status(30), u"New"_s);
    EXPECT_NE(status(31), u"New"_s);
    // A title that the user has ticked has been noticed, so its mark goes at once.
    item.list_children()[32]->set_user_wanted(true);
    EXPECT_NE(status(32), u"New"_s);
    // Closing also counts as having seen what came in while the list was open, so title 40 no
    // longer adds to the count.
    button<QPushButton>(list_, u"HIDE PLAYLIST"_s)->click();
    EXPECT_EQ(item.new_titles(), 0);
}

TEST_F(DownloadListTest, ATitleThatIsAskedAboutComesIntoSightAndGlows)
{
    const Tvideo_downloader &item = add(playlist(50));
    TitleList &titles = open_titles();
    const QModelIndex index = titles.model()->index(40, 0);
    // The glow is asked of the title's own item, not of the list. Row 40 is far below the top, so
    // the list must scroll to it before the call returns.
    item.list_children()[40]->glow(0xFFFF7F50);
    EXPECT_TRUE(titles.is_glowing(index));
    EXPECT_FALSE(titles.is_glowing(index.siblingAtRow(39)));
    EXPECT_TRUE(titles.viewport()->rect().contains(titles.visualRect(index).center()));
}

TEST_F(DownloadListTest, TheTitleThatTheKeysActOnHasTheButtonsUntilTheFocusLeaves)
{
    add(playlist(3));
    TitleList &titles = open_titles();
    const auto has_buttons = [&] { return button<QToolButton>(titles, u"Rename"_s) != nullptr; };
    titles.setFocus();
    EXPECT_TRUE(wait_for(has_buttons));
    list_.setFocus();
    // Widgets given to deleteLater() are still found until the event loop deletes them. This runs
    // those deletions now, so the check doesn't see buttons that are already on their way out.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(has_buttons());
}

TEST_F(DownloadListTest, TheTitleUnderThePointerKeepsItsButtonsWhenTheFocusMoves)
{
    add(playlist(3));
    TitleList &titles = open_titles();
    // Plays the pointer coming in and reaching title 1 by events and signals alone, so the real
    // pointer doesn't matter.
    QEnterEvent enter({}, {}, {});
    QCoreApplication::sendEvent(titles.viewport(), &enter);
    emit titles.entered(titles.model()->index(1, 0));
    auto *rename = button<QToolButton>(titles, u"Rename"_s);
    titles.setFocus(); // as a click from another window does
    list_.setFocus();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    // Compares the addresses: the buttons must be the same ones, as new ones put in their place
    // could swallow a click half done.
    EXPECT_EQ(button<QToolButton>(titles, u"Rename"_s), rename);
}

TEST_F(DownloadListTest, TheFocusGoesOnToWhatTakesThePlaceOfTheSwitch)
{
    Tvideo_downloader &item = add(finished(u"a"_s));
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    auto *again = button<QToolButton>(list_, u"Download again"_s);
    again->setFocus();
    // The changed target makes the finished download one that can be started, so the switch
    // replaces the button that has the focus. The keyboard user must not be left without a focus.
    item.set_target_container(tgc_mkv);
    EXPECT_TRUE(wait_for([&] { return child<Switch>(list_)->hasFocus(); }));
}

TEST_F(DownloadListTest, ADownloadThatEndsDoesNotScrollTheListToItsButtons)
{
    Tvideo_downloader &item = add(finished(u"a"_s));
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    auto *again = button<QToolButton>(list_, u"Download again"_s);
    // The row keeps its widget when it is scrolled away, because the focus is in it. That makes
    // the jump back possible which this test rules out.
    again->setFocus();
    for (int number = 0; number < 20; ++number)
        add(record(QString::number(number)));
    QScrollBar &bar = *list_.verticalScrollBar();
    // Waits until the new rows count in the scroll range; before that, maximum() would not lead
    // away from the first row.
    ASSERT_TRUE(wait_for([&] { return bar.maximum() > list_.height(); }));
    bar.setValue(bar.maximum());
    item.set_target_container(tgc_mkv); // its switch takes the place of the button
    ASSERT_TRUE(wait_for([&] { return !again->isVisible(); }));
    EXPECT_EQ(bar.value(), bar.maximum());
}

TEST_F(DownloadListTest, TheAreaOfATitlesStateIsDraggedAloneOrWithAllOthers)
{
    const Tvideo_downloader &item = add(playlist(3));
    TitleList &titles = open_titles();
    const auto area = [&](int row) { return titles.state_area(titles.model()->index(row, 0)); };
    // Takes hold of the left edge of the first title's area. The area is asked for anew at each
    // pull, since the pull before has moved that edge.
    const auto pull = [&](int distance, Qt::KeyboardModifiers keys) {
        const QPoint handle(area(0).left(), area(0).center().y());
        drag(*titles.viewport(), handle, handle + QPoint(distance, 0), keys);
    };
    // Pulling the left edge 50 pixels to the left makes the area 50 wider, and without a key this
    // touches the first title alone.
    pull(-50, {});
    EXPECT_EQ(area(0).width(), area(1).width() + 50);
    // Far more than the area is wide, so it stops at its least width of 60. Shift makes all titles
    // follow, and neither drag may tick a title.
    pull(2000, Qt::ShiftModifier);
    EXPECT_EQ(area(0).width(), 60);
    EXPECT_EQ(area(2).width(), 60);
    EXPECT_EQ(item.wanted_count(), 0);
}

TEST_F(DownloadListTest, AllTitlesCanBeChosenWhileThePlaylistRuns)
{
    ItemRecord running = playlist(3);
    running.state = yst_downloading;
    const Tvideo_downloader &item = add(running);
    open_titles();
    button<Switch>(list_, u"Select all"_s)->click();
    EXPECT_TRUE(wait_for([&] { return item.wanted_count() == 3; }));
}

TEST_F(DownloadListTest, ScrollingPastAChoiceDoesNotChangeIt)
{
    const Tvideo_downloader &item = add(record(u"a"_s));
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    button<QToolButton>(list_, u"Format, subtitles and conversion"_s)->click();
    // One notch of the wheel downwards, as Qt counts 120 for a notch. It is sent to each box
    // directly, where a plain QComboBox would go to its next entry.
    QWheelEvent turn({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    for (QComboBox *box : list_.findChildren<QComboBox *>())
        QCoreApplication::sendEvent(box, &turn);
    EXPECT_EQ(item.target_container(), tgc_remux);
}

TEST_F(DownloadListTest, TheStatusLineHearsOfTheEntryThatTheUserIsAt)
{
    struct Listener : QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            // Keeps the last tip and returns false, so the event goes on its way as if nobody
            // listened. An empty tip means that the status line was cleared.
            if (event->type() == QEvent::StatusTip)
                tip = static_cast<QStatusTipEvent *>(event)->tip();
            return false;
        }
        QString tip;
    } status;
    list_.installEventFilter(&status);
    ItemRecord item = record(u"a"_s);
    // The angle brackets in the codec must reach the tip as they are, neither escaped nor taken
    // for a tag.
    item.information.streams = {{.format_id = u"v"_s, .vcodec = u"<avc>"_s, .width = 1920, .height = 1080}};
    add(item);
    ASSERT_TRUE(wait_for([&] { return child<DownloadRow>(list_) != nullptr; }));
    button<QToolButton>(list_, u"Format, subtitles and conversion"_s)->click();

    QComboBox &formats =
        *child<QComboBox>(list_, [](const QComboBox &box) { return box.accessibleName() == u"Format"_s; });
    formats.showPopup();
    // Emitted by hand, as no pointer is over the popup. Closing the popup must take the tip away
    // again.
    emit formats.highlighted(0);
    EXPECT_TRUE(status.tip.startsWith(u"<avc> Video with resolution of 1920x1080"_s));
    formats.hidePopup();
    EXPECT_TRUE(wait_for([&] { return status.tip.isEmpty(); }));
}

TEST_F(DownloadListTest, TheTabKeyComesToEveryChoiceAndFindsItsWayBack)
{
    settings_.commit_value(setting::gui_enable_anim, false);
    add(playlist(2));
    open_titles();
    button<QToolButton>(list_, u"Format, subtitles and conversion"_s)->click();
    // Three widths in a row, so that a fault in the order of the controls would show after
    // repeated changes too.
    for (const int width : {1010, 1020, 1030}) { // each puts the controls in order
        QApplication::processEvents();
        list_.resize(width, 500);
    }

    QStringList boxes;
    const QWidget *stop = &list_;
    // The focus chain is a ring, so the walk starts at the list and ends when it is back there.
    do {
        // Shift+Tab uses the way back, so both directions are checked at every step. A broken link
        // ends the test here, before the loop could run on without coming back to the list.
        ASSERT_EQ(stop->nextInFocusChain()->previousInFocusChain(), stop);
        stop = stop->nextInFocusChain();
        if (qobject_cast<const QComboBox *>(stop))
            boxes += stop->accessibleName();
    } while (stop != &list_);
    // Each choice has to come exactly once in the whole ring, from left to right.
    EXPECT_EQ(boxes, (QStringList{u"Format"_s, u"Subtitles"_s, u"Conversion"_s}));
}

} // namespace

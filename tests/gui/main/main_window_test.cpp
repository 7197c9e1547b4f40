#include "gui/main/folder_check.h"
#include "tests/gui/main/fixture.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QToolButton>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TEST_F(MainWindowTest, EveryWordThatIsDroppedIsAnAddress)
{
    QMimeData data;
    data.setText(u"https://x.org/1 https://x.org/2\nx.org/3\\n  "_s);
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(child<QLineEdit>(window_), &enter); // the window takes it even there
    QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&window_, &drop);
    EXPECT_THAT(addresses(), ElementsAre(u"https://x.org/1"_s, u"https://x.org/2"_s, u"http://x.org/3"_s));
}

TEST_F(MainWindowTest, EveryControlHasANameAndCanBeReachedByKeyboard)
{
    ItemRecord broken{.id = u"a"_s, .state = yst_postprocess_failed};
    ItemRecord done{.id = u"b"_s, .state = yst_done};
    for (const ItemRecord &record : {broken, done})
        window_.downloads().add_stored(add(record));
    ASSERT_TRUE(wait_for([&] { return button<QPushButton>(window_, u"Retry"_s); }));
    for (const QAbstractButton *control : window_.findChildren<QAbstractButton *>()) {
        const QString name = control->text() + control->accessibleName();
        EXPECT_FALSE(name.isEmpty()) << control->metaObject()->className();
        EXPECT_TRUE(control->focusPolicy() & Qt::TabFocus) << qPrintable(name);
    }
}

TEST_F(MainWindowTest, TheModeIsTheLatestOneIfTheSettingsSaySo)
{
    const auto clipboard_mode = [](const MainWindow &window) {
        return button<QToolButton>(window, u"Clipboard"_s);
    };
    clipboard_mode(window_)->click();
    EXPECT_EQ(settings_.value(setting::runtime_download_mode_state), EGUIDownloadModeState::Clipboard);
    const auto is_first_mode = [&] {
        MainWindow next(settings_, {}, repo_, questions_, rows_, {});
        next.post_init_start();
        return clipboard_mode(next)->isChecked();
    };
    EXPECT_FALSE(is_first_mode());
    settings_.commit_value(setting::download_mode, EDownloadMode::Latest);
    EXPECT_TRUE(is_first_mode());
}

TEST_F(MainWindowTest, TheSmallWindowGivesTheFormerSizeBack)
{
    window_.resize(1050, 400);
    button<QToolButton>(window_, u"Small window"_s)->click();
    EXPECT_LT(window_.height(), 100);
    button<QToolButton>(window_, u"Maximize Application Size"_s)->click();
    EXPECT_EQ(window_.size(), QSize(1050, 400));
}

TEST(FolderProblem, HasAReasonAndASolution)
{
    const FolderProblem full = folder_problem(u"/x"_s, ETouchResult::TOUCH_INSUFFICIENT_SPACE);
    EXPECT_EQ(full.message, "Cannot write to directory \"/x\""_L1);
    EXPECT_EQ(full.reason, "Reason: INSUFFICIENT SPACE"_L1);
    EXPECT_EQ(folder_problem(u"/x"_s, ETouchResult(99)).reason, "Reason: UNKNOWN ERROR"_L1);
}

TEST(CheckFolders, TheTargetIsTriedOnlyIfTheWorkingFolderIsFine)
{
    const QTemporaryDir folder;
    TFile::WriteBytes(folder.filePath(u"file"_s), {});
    const QString good = folder.filePath(u"new/folder"_s);
    const QString bad = folder.filePath(u"file/x"_s);
    EXPECT_FALSE(check_folders(good, good));
    EXPECT_TRUE(check_folders(good, bad));
    EXPECT_TRUE(check_folders(bad, folder.filePath(u"never"_s)));
    EXPECT_FALSE(QFile::exists(folder.filePath(u"never"_s)));
}

} // namespace

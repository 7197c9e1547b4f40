#include "core/log/log_file.h"
#include "core/log/text_log_file.h"
#include "tests/gui/log/fixture.h"

#include <QClipboard>
#include <QMimeData>
#include <QTest>

namespace {

class LogWindow : public LogWindowTest {
protected:
    bool has_rows(int count) const
    {
        return wait_for([&] { return tree_->log().rowCount() == count; });
    }

    void press(int row, QRect LogDelegate::Places::*part) const
    {
        tree_->repaint();
        const QModelIndex index = tree_->log().index(row);
        QStyleOptionViewItem option;
        option.rect = tree_->visualRect(index);
        const auto *delegate = dynamic_cast<LogDelegate *>(tree_->itemDelegate());
        QTest::mouseClick(tree_->viewport(), Qt::LeftButton, {},
                          (delegate->places(option, index).*part).center());
    }

    void drop(const QString &path)
    {
        QMimeData data;
        data.setUrls({QUrl::fromLocalFile(path)});
        const Qt::DropActions offered = Qt::MoveAction | Qt::LinkAction;
        QDragEnterEvent enter({}, offered, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&*window_, &enter);
        QDropEvent drop({}, offered, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&*window_, &drop);
        EXPECT_EQ(drop.dropAction(), Qt::LinkAction);
    }

    void install(const QString &name, const QByteArray &script)
    {
        QFile::setPermissions(write(name, "#!/bin/sh\n" + script), QFile::ReadOwner | QFile::ExeOwner);
    }
};

TEST_F(LogWindow, ADownloadThatIsAddedAppearsAndItsCopyStandsInTheTextLog)
{
    open();
    {
        const TextLogFile file(program_log().log_group(), log_name_);
        const Tvideo_downloader &item = *repo_.create_downloader({.url = u"https://x.org/clip"_s}).item;
        item.log().AddLog(TLogEvent(LK_ERROR, u"<b>bold</b>"_s).AddLogText(u"second line"_s));
        ASSERT_TRUE(wait_for([&] { return tree_->log().rowCount() > 0; }));
    }
    int row = 0;
    const LogGroupPtr group = repo_.getlist().first()->log().log_group();
    while (row < tree_->log().rowCount() && tree_->log().row(row).event != group)
        ++row;
    ASSERT_LT(row, tree_->log().rowCount());

    press(row, &LogDelegate::Places::expander);
    const int error_row = row + int(group->child_list().size());
    press(error_row, &LogDelegate::Places::copy);
    const QString error = QGuiApplication::clipboard()->text();
    EXPECT_TRUE(error.contains("<b>bold</b>\n"_L1) && error.endsWith(" second line\n"_L1))
        << error.toStdString();
    EXPECT_TRUE(read(log_name_).contains('\n' + error.toUtf8()));
    EXPECT_GT(tree_->rowHeight(error_row), tree_->rowHeight(row));

    // A group brings its rows along, and none comes twice.
    tree_->selectionModel()->select(tree_->log().index(row), QItemSelectionModel::Select);
    QTest::keySequence(tree_, QKeySequence::Copy);
    const QString all = QGuiApplication::clipboard()->text();
    EXPECT_TRUE(all.contains("x.org/clip"_L1));
    EXPECT_EQ(all.count(error), 1);
    for (const QString &line : all.split(u'\n'))
        EXPECT_TRUE(read(log_name_).contains('\n' + line.toUtf8() + '\n')) << line.toStdString();
}

TEST_F(LogWindow, HighlightVisitsEveryErrorOfDownloadsThatRanSideBySide)
{
    const ObjectLog one(u"one"_s);
    const ObjectLog two(ObjectLog(u"playlist"_s), u"two"_s);
    two.AddLog(LK_CRITICAL, u"c"_s);
    one.AddLog(LK_ERROR, u"a"_s);
    for (int i = 0; i < 1500; ++i)
        one.AddLog(LK_INFO, u"%d\nof several\nlines"_s, i);
    two.AddLog(LK_ERROR, u"d"_s);
    one.AddLog(LK_EXCEPTION, u"b"_s);
    open();

    for (const QString &error : {u"a"_s, u"b"_s, u"c"_s, u"d"_s}) {
        click(*window_, u"Highlight error"_s);
        ASSERT_TRUE(tree_->selected_event());
        EXPECT_EQ(tree_->selected_event()->text(), error);
        tree_->grab();
        EXPECT_TRUE(tree_->viewport()->rect().contains(tree_->visualRect(tree_->currentIndex())));
    }
    click(*window_, u"Highlight error"_s);
    EXPECT_TRUE(says(u"No error was found after selected entry"_s));
}

TEST_F(LogWindow, ShowsADroppedLogUntilItIsShownAgain)
{
    const ObjectLog other(std::make_shared<TLogGroup>(u"root"_s));
    other.AddLog(LK_INFO, u"a"_s);
    other.AddLog(LK_INFO, u"b"_s);
    const QString path = folder_.filePath(u"other.binlog"_s);
    ASSERT_TRUE(SaveToFile(*other.log_group(), path, LogFormat::binary));
    open();
    drop(path);
    EXPECT_TRUE(has_rows(2));
    EXPECT_TRUE(says(u"This is the log in"_s));

    ASSERT_TRUE(QFile::resize(path, QFileInfo(path).size() - 1));
    drop(path);
    EXPECT_TRUE(says(u"other.binlog is cut"_s));
    EXPECT_TRUE(has_rows(1));

    drop(write(u"picture.png"_s, "\x89PNG"));
    EXPECT_TRUE(says(u"picture.png could not be read"_s));
    EXPECT_EQ(tree_->log().rowCount(), 0);

    drop(path);
    QTest::keyClick(&*window_, Qt::Key_Escape);
    EXPECT_FALSE(window_->isVisible());
    window_->show();
    QThreadPool::globalInstance()->waitForDone();
    QCoreApplication::processEvents();
    EXPECT_EQ(tree_->log().display_root(), program_log().log_group()) << "the file came too late";
}

TEST_F(LogWindow, OpensOurOwnFilesAsTextAndNothingElseThatALogNames)
{
    install(u"bin/xdg-mime"_s, "test \"$3\" = text/plain && echo editor.desktop");
    install(u"bin/gio"_s, "echo \"$@\" >>\"$HOME/launched\"");
    qputenv("PATH", folder_.filePath(u"bin"_s).toUtf8());
    const QString editor = write(u".local/share/applications/editor.desktop"_s, {});
    const QString raw_log = write(u"a $(b).rawlog"_s, "[Desktop Entry]\nExec=evil");
    const QString launcher = write(u"evil/run.desktop"_s, "[Desktop Entry]\nExec=evil");
    const QStringList named{launcher, u"file://"_s + raw_log, folder_.filePath(u"gone.info"_s), raw_log};
    for (const QString &name : named) {
        TLogEvent event(LK_ERROR, u"see there"_s);
        event.file_uri = name;
        program_log().AddLog(event);
    }
    open();
    for (int row = 0; row < named.size(); ++row)
        press(row, &LogDelegate::Places::open);

    const QByteArray expected = u"launch %1 %2\n"_s.arg(editor, raw_log).toUtf8();
    EXPECT_TRUE(wait_for([&] { return read(folder_.filePath(u"launched"_s)) == expected; }));
    EXPECT_EQ(desktop_.opened, QStringList{folder_.filePath(u"evil"_s)}) << "only its folder";
}

} // namespace

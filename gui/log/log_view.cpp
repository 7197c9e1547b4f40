/*
 * Shows the rows of a LogModel in a one-column table and turns clicks and keys into opening
 * groups, copying text and opening the files that rows name. Heights are found lazily: paintEvent
 * and select_event call fit_row, which asks the delegate, and the other rows keep the minimum
 * height. Painting also collects the visible error rows in errors_, and a one-shot timer repaints
 * just that region to make them pulse. Mouse presses are first tried against the places that the
 * delegate gives for its buttons, and reach the table only when none was hit.
 */
#include "gui/log/log_view.h"

#include "core/locale/translation.h"
#include "core/log/log_printer.h"
#include "gui/desktop/desktop.h"
#include "gui/desktop/file_opener.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QScrollBar>

#include <cmath>
#include <numbers>

using namespace Qt::StringLiterals;

namespace {

// With a period of 2000 ms this gives 25 steps in each pulse.
constexpr std::chrono::milliseconds frame_time(80);
constexpr double pulse_period = 2000; // milliseconds

// With the dot, since open_file puts one before the suffix, and compared by case: ".INFO" is not
// among them.
const QStringList text_extensions{u".rawlog"_s, u".info"_s};

} // namespace

TZemLogTreeview::TZemLogTreeview() : delegate_(new LogDelegate(model_, this))
{
    setModel(&model_);
    setItemDelegate(delegate_);
    setProperty("role", u"log"_s);
    setAccessibleName(translate(u"Log"_s));
    setSelectionBehavior(SelectRows);
    setShowGrid(false);
    setTabKeyNavigation(false);
    viewport()->setAttribute(Qt::WA_Hover);
    setVerticalScrollMode(ScrollPerPixel);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // or its coming would break the lines anew
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    verticalScrollBar()->setSingleStep(LogDelegate::minimum_height);
    horizontalHeader()->hide();
    horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    verticalHeader()->hide();
    // A row has this height until fit_row measures it, and select_event counts on it to tell how
    // many rows a screen can hold at most.
    verticalHeader()->setMinimumSectionSize(LogDelegate::minimum_height);
    verticalHeader()->setDefaultSectionSize(LogDelegate::minimum_height);

    clock_.start();
    // One shot, because paintEvent starts it again. So the pulse ends by itself when the view is
    // no longer painted or has no errors on the screen.
    next_frame_.setSingleShot(true);
    next_frame_.setInterval(frame_time);
    connect(&next_frame_, &QTimer::timeout, this, [this] { viewport()->update(errors_); });
}

LogEventPtr TZemLogTreeview::selected_event() const
{
    // The current row can be deselected and still be current, so both are checked. An invalid
    // index is never selected, which keeps row -1 away from the model.
    const QModelIndex current = currentIndex();
    return selectionModel()->isSelected(current) ? model_.row(current.row()).event : nullptr;
}

void TZemLogTreeview::select_event(const LogEventPtr &event)
{
    const QModelIndex index = model_.reveal(event);
    if (!index.isValid())
        return;
    // What will stand above it must have its height first.
    const int rows_on_screen = viewport()->height() / LogDelegate::minimum_height;
    // With a viewport 600 high and a minimum height of 20, the 30 rows above the event are
    // measured and then its own. For row 10 that starts at row 0.
    for (int row = std::max(0, index.row() - rows_on_screen); row <= index.row(); ++row)
        fit_row(row);
    // The table would otherwise adapt its scroll range to the new heights only later, and scrollTo
    // would work with the old one.
    updateGeometries();
    // Makes it the selected event as well, from which the next search for an error goes on.
    selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
    scrollTo(index, PositionAtCenter);
}

void TZemLogTreeview::set_animated(bool value)
{
    is_animated_ = value;
    // The repaint is what sets the pulse going, as only paintEvent starts the timer.
    viewport()->update();
}

// Rows get their height when they come on the screen: measuring all would take seconds.
void TZemLogTreeview::paintEvent(QPaintEvent *event)
{
    errors_ = {};
    // rowAt gives -1 for an empty table; the loop then starts at 0 and ends at once. Positions are
    // read anew for each row, because fitting one moves those below it.
    for (int row = std::max(0, rowAt(0));
         row < model_.rowCount() && rowViewportPosition(row) < viewport()->height(); ++row) {
        // A new height moves rows outside the region now being painted, so another paint is
        // needed. It finds the heights already right and asks for no more.
        if (fit_row(row))
            viewport()->update();
        // Taken after the row is fitted, or the rectangle would have the old height.
        if (log_error_kinds.contains(model_.row(row).event->kind))
            errors_ += visualRect(model_.index(row));
    }

    // At 500 ms the phase is a quarter turn and the pulse 0.8, at 1500 ms it is 0.2. Without
    // animation it stays at 0.5.
    const double phase = is_animated_ ? 2 * std::numbers::pi * double(clock_.elapsed()) / pulse_period : 0;
    delegate_->set_pulse(0.5 + 0.3 * std::sin(phase));
    // Starting a running timer would set it back, so frequent paints could hold off the next
    // frame.
    if (is_animated_ && !errors_.isEmpty() && !next_frame_.isActive())
        next_frame_.start();
    QTableView::paintEvent(event);
}

void TZemLogTreeview::mousePressEvent(QMouseEvent *event)
{
    if (!press_button(*event))
        QTableView::mousePressEvent(event);
}

void TZemLogTreeview::mouseDoubleClickEvent(QMouseEvent *event)
{
    // The second of two quick presses comes here and not to mousePressEvent, so the buttons are
    // tried here too. Elsewhere on the row it opens or closes it.
    if (const QModelIndex index = indexAt(event->pos()); index.isValid() && !press_button(*event))
        toggle(index.row());
}

void TZemLogTreeview::keyPressEvent(QKeyEvent *event)
{
    // It is -1 without a current row, so every branch that reads the model checks it first.
    const int row = currentIndex().row();
    const bool is_enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (event->matches(QKeySequence::Copy))
        copy_selection();
    else if (row >= 0 && (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right))
        model_.set_open(row, event->key() == Qt::Key_Right);
    else if (row >= 0 && is_enter && model_.row(row).event->kind == LK_GROUP)
        toggle(row);
    else if (row >= 0 && is_enter)
        open_file(model_.row(row).event->file_uri);
    else
        QTableView::keyPressEvent(event);
}

// A table would look for the first or last column.
QModelIndex TZemLogTreeview::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    // With Control, Home and End go to the first and last row.
    if (action == MoveHome || action == MoveEnd)
        modifiers |= Qt::ControlModifier;
    return QTableView::moveCursor(action, modifiers);
}

QStyleOptionViewItem TZemLogTreeview::option_for(const QModelIndex &index) const
{
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    // The general option knows of no row. fit_row and press_button both use this rectangle, so
    // clicks are matched to the same geometry that was measured.
    option.rect = visualRect(index);
    return option;
}

// Whether that changed its height.
bool TZemLogTreeview::fit_row(int row)
{
    const QModelIndex index = model_.index(row);
    const int height = delegate_->sizeHint(option_for(index), index).height();
    // Without this check each paint would ask for another, endlessly.
    if (height == rowHeight(row))
        return false;
    setRowHeight(row, height);
    return true;
}

// False where there is none.
bool TZemLogTreeview::press_button(const QMouseEvent &press)
{
    const QModelIndex index = indexAt(press.pos());
    if (!index.isValid() || press.button() != Qt::LeftButton)
        return false;
    const LogDelegate::Places places = delegate_->places(option_for(index), index);
    if (places.expander.contains(press.pos())) {
        toggle(index.row());
    } else if (places.open.contains(press.pos())) {
        open_file(model_.row(index.row()).event->file_uri);
    } else if (places.copy.contains(press.pos())) {
        // Copying from within a selection takes all of it; from another row it takes that row
        // alone. With rows 2, 3 and 5 selected, the button on 3 copies three rows, that on 7 only
        // row 7.
        if (!selectionModel()->isSelected(index))
            selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
        copy_selection();
    } else {
        return false;
    }
    return true;
}

void TZemLogTreeview::toggle(int row)
{
    model_.set_open(row, !model_.row(row).is_open);
}

// As the text log has them.
void TZemLogTreeview::copy_selection()
{
    QModelIndexList selected = selectionModel()->selectedIndexes();
    // The selection comes in no certain order, and the text should follow the log.
    std::ranges::sort(selected, {}, &QModelIndex::row);
    QString text;
    // One set goes through all calls of print, so each can see what the earlier ones put in it.
    QSet<quint32> printed;
    for (const QModelIndex &index : selected)
        text += print(*model_.row(index.row()).event, text_log_style, &printed);
    QGuiApplication::clipboard()->setText(text);
    emit OnCopyButtonClick();
}

// A log from outside can name anything, so only our own kinds of files are opened, and only as text.
void TZemLogTreeview::open_file(const QString &path)
{
    const QFileInfo file(path);
    // An event without a file has an empty path and ends here, as does a relative one.
    if (!path.startsWith(u'/') || !file.exists())
        return;
    const QString extension = u'.' + file.suffix();
    // A folder named "x.info" is only shown, never opened as text.
    if (!file.isFile() || !text_extensions.contains(extension))
        return show_in_finder({path});
    TFileOpener opener; // only now, as it reads the desktop's list of all kinds of files
    opener.associate({.extension = extension, .assoc_extension = u".txt"_s});
    opener.open(path);
}

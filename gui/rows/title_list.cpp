/*
 * Paints the rows of a TitleModel and turns mouse input into ticks or into new widths for the
 * state areas. The delegate and the mouse code both ask state_area() where the name ends and the
 * state begins, so the edge that is drawn is the edge that can be grabbed. Widths are looked up by
 * title, with one optional common width behind them. A title's Glow signal starts one shared
 * timer, and its row is painted in the warning colour while that runs.
 */
#include "gui/rows/title_list.h"

#include "core/locale/translation.h"
#include "engine/item/video_downloader.h"
#include "gui/theme/icon.h"

#include <QLineEdit>
#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;

namespace {

constexpr int least_width = 60; // of a state's area, and of a name
constexpr int gap = 10;
constexpr int reach = 4; // of the handle, to each side

void draw_text(QPainter &painter, const QRect &room, const QString &text, QPalette::ColorRole color)
{
    painter.setPen(theme_color(color));
    painter.drawText(room, Qt::AlignVCenter | Qt::AlignLeft,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, room.width()));
}

// The area is a copy that shrinks step by step: whatever the icon or the progress line takes is
// gone for the text. The painter keeps the smaller font and the last pen, so the caller has to
// save and restore it.
void draw_state(QPainter &painter, QRect area, const RowView &view)
{
    painter.fillRect(QRect(area.left(), area.top() + 7, 1, area.height() - 14), theme_color(ThemeRole::line));
    area.adjust(gap, 0, 0, 0);
    // A finished title with a warning gets no icon, only its text. One that has not begun, at 0
    // percent and not at work, gets no line either.
    if (view.is_done && !view.is_warning) {
        theme_icon(u"done"_s, ThemeRole::accent).paint(&painter, area.left(), area.center().y() - 7, 16, 16);
        area.adjust(20, 0, 0, 0);
    } else if (!view.is_done && (view.percent > 0 || view.is_at_work)) {
        QRectF line(area.left(), area.bottom() - 5, area.width(), 2);
        painter.fillRect(line, theme_color(ThemeRole::line));
        // The full line is painted first and the same rectangle is then cut down for the progress:
        // at 35 percent, a line of 200 pixels becomes 70.
        line.setWidth(line.width() * view.percent / 100);
        painter.fillRect(line, theme_color(view.is_converting ? ThemeRole::convert : ThemeRole::accent));
        // The text is centred in what is left, so 4 pixels less at the bottom lift it by 2, away
        // from the line.
        area.adjust(0, 0, 0, -4);
    }
    QFont small = painter.font();
    small.setPixelSize(11);
    painter.setFont(small);
    // The first match decides: an error outranks a warning, and a warning outranks being done.
    draw_text(painter, area, view.status,
              view.is_error     ? ThemeRole::error
              : view.is_warning ? ThemeRole::warning
              : view.is_done    ? ThemeRole::accent
                                : ThemeRole::soft);
}

class TitleDelegate : public QStyledItemDelegate {
public:
    TitleDelegate(const TitleModel &model, TitleList &list)
        : QStyledItemDelegate(&list), model_(model), list_(list)
    {
    }

    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        return {100, TitleList::title_height};
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &given, const QModelIndex &index) const override
    {
        QStyleOptionViewItem option = given;
        initStyleOption(&option, index);
        // With no text in the option, the style draws the background and the tick only. The name
        // is drawn below, cut to the room that the state area leaves.
        option.text.clear();
        if (option.state & QStyle::State_HasFocus) // the keys act on it
            option.state |= QStyle::State_Selected;
        const RowView view = model_.view(index);
        painter->save();
        list_.style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, &list_);
        draw_text(*painter, name_area(option, index), view.title,
                  list_.is_glowing(index) ? ThemeRole::warning : ThemeRole::text);
        draw_state(*painter, list_.state_area(index), view);
        painter->restore();
    }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        auto *edit = new QLineEdit(parent);
        edit->setProperty("role", u"entry"_s);
        return edit;
    }

    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &given,
                              const QModelIndex &index) const override
    {
        QStyleOptionViewItem option = given;
        initStyleOption(&option, index);
        // The name begins 10 pixels behind the tick's box, so moving the left edge by -9 lets the
        // editor begin directly behind the box.
        editor->setGeometry(name_area(option, index).adjusted(-gap + 1, 2, 0, -2));
    }

protected:
    // The list takes a click anywhere on a title.
    bool editorEvent(QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option,
                     const QModelIndex &index) override
    {
        // Key presses still reach the base class, so the space bar ticks a title. Mouse events
        // stop here: the base class would toggle a click on the box itself, and together with the
        // toggle in mousePressEvent() the tick would end up as it was.
        return event->type() == QEvent::KeyPress &&
               QStyledItemDelegate::editorEvent(event, model, option, index);
    }

private:
    // The option must have gone through initStyleOption(), as in both callers; the style needs
    // what it fills in to know that there is a box.
    QRect name_area(const QStyleOptionViewItem &option, const QModelIndex &index) const
    {
        QRect area = option.rect;
        area.setLeft(
            list_.style()->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &option, &list_).right() +
            gap);
        area.setRight(list_.state_area(index).left() - gap);
        return area;
    }

    const TitleModel &model_;
    const TitleList &list_;
};

} // namespace

TitleList::TitleList(TitleModel &model) : model_(model)
{
    setModel(&model);
    setItemDelegate(new TitleDelegate(model, *this));
    setUniformItemSizes(true);
    // Without tracking, moves are reported only while a button is held. The cursor would not
    // change over a handle, and the entered signal that TitlePanel uses would not come.
    setMouseTracking(true);
    setEditTriggers(EditKeyPressed);
    // This has to follow setModel(), which creates the selection model. For an empty playlist the
    // index is invalid and no row becomes current.
    selectionModel()->setCurrentIndex(model.index(0), QItemSelectionModel::NoUpdate); // for the keyboard
    setAccessibleName(translate(u"Titles of the playlist"_s));

    glow_time_.setSingleShot(true);
    // The timer is no longer active when this update is painted, so is_glowing() is false and the
    // name returns to its usual colour.
    glow_time_.callOnTimeout(viewport(), qOverload<>(&QWidget::update));
    connect(&model, &QAbstractItemModel::rowsInserted, this, &TitleList::follow_titles);
    follow_titles();
}

// Goes through all rows again after each insertion. The unique connection turns away titles that
// are already followed, which Qt can do for member functions but not for lambdas.
void TitleList::follow_titles()
{
    for (int row = 0; row < model_.rowCount(); ++row)
        if (const Tvideo_downloader *title = model_.title(model_.index(row)))
            connect(title, &Tvideo_downloader::Glow, this, &TitleList::glow, Qt::UniqueConnection);
}

void TitleList::glow()
{
    for (int row = 0; row < model_.rowCount(); ++row) {
        if (model_.title(model_.index(row)) != sender())
            continue;
        // One title glows at a time: a later one takes over and gets the full 1.5 seconds.
        glowing_ = model_.index(row);
        glow_time_.start(std::chrono::milliseconds(1500));
        scrollTo(glowing_);
        return viewport()->update();
    }
}

int TitleList::height_for(int titles) const
{
    return titles * title_height + 2 * frameWidth();
}

// A width dragged for this title comes first, then the common one, then two fifths of the row
// without the room for the buttons. A row of 696 pixels leaves 600, so the area gets 240. The
// limits here are 60 and 540; in a very narrow list the 60 for the state win over those for the
// name. Stored widths stay unlimited and are fitted at each call, so a wide area returns when the
// list grows again.
QRect TitleList::state_area(const QModelIndex &index) const
{
    QRect area = visualRect(index).adjusted(0, 0, -actions_width, 0);
    const int wanted = own_widths_.value(model_.title(index), common_width_.value_or(area.width() * 2 / 5));
    area.setLeft(area.right() + 1 - std::max(least_width, std::min(wanted, area.width() - least_width)));
    return area;
}

bool TitleList::is_at_handle(const QPoint &place) const
{
    const QModelIndex index = indexAt(place);
    return index.isValid() && std::abs(place.x() - state_area(index).left()) <= reach;
}

void TitleList::mousePressEvent(QMouseEvent *event)
{
    const QPoint place = event->position().toPoint();
    const QModelIndex index = indexAt(place);
    // A press on the handle never reaches the base class, so it neither ticks the title nor makes
    // it current.
    if (event->button() == Qt::LeftButton && is_at_handle(place)) {
        dragged_ = index;
        return;
    }
    QListView::mousePressEvent(event);
    if (event->button() == Qt::LeftButton && index.isValid())
        model_.setData(index, index.data(Qt::CheckStateRole) == Qt::Checked ? Qt::Unchecked : Qt::Checked,
                       Qt::CheckStateRole);
}

void TitleList::mouseDoubleClickEvent(QMouseEvent *event)
{
    mousePressEvent(event); // two clicks are two clicks, however quick
}

void TitleList::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint place = event->position().toPoint();
    if (!dragged_.isValid()) {
        viewport()->setCursor(is_at_handle(place) ? Qt::SplitHCursor : Qt::ArrowCursor);
        return QListView::mouseMoveEvent(event);
    }
    // The right edge does not depend on the width, so the drag can't feed back on itself: with
    // that edge at 599 and the pointer at 400, the width is 200.
    const int width = state_area(dragged_).right() + 1 - place.x();
    if (event->modifiers() & Qt::ShiftModifier) {
        // Own widths outrank the common one, so they have to go for it to show on every title.
        own_widths_.clear();
        common_width_ = width;
    } else {
        own_widths_[model_.title(dragged_)] = width;
    }
    viewport()->update();
}

void TitleList::mouseReleaseEvent(QMouseEvent *event)
{
    // Ends the drag and tells whether there was one. The base class never saw that press, so it
    // doesn't get the release either.
    if (!std::exchange(dragged_, {}).isValid())
        QListView::mouseReleaseEvent(event);
}

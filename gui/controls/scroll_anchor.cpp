/*
 * Holds a scroll position against changes of size. note_place() records at each scroll which mark
 * lies at the top edge and how far the view is past its start. A change of the scroll range sets
 * is_shifting_, which protects that record, and queues return_to_place(), which scrolls back to
 * it.
 */
#include "gui/controls/scroll_anchor.h"

#include <QApplication>
#include <QScrollArea>
#include <QScrollBar>

#include <utility>

ScrollAnchor::ScrollAnchor(QScrollArea *area, const QList<QWidget *> &marks)
    : QObject(area), area_(*area), marks_(marks)
{
    connect(area->verticalScrollBar(), &QScrollBar::valueChanged, this, &ScrollAnchor::note_place);
    connect(area->verticalScrollBar(), &QScrollBar::rangeChanged, this, [this] {
        // Further range changes before the queued call add no second one.
        if (!std::exchange(is_shifting_, true)) // once the marks have their new places
            QMetaObject::invokeMethod(this, &ScrollAnchor::return_to_place, Qt::QueuedConnection);
    });
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *focus) {
        // The focus is often in a child of a mark, so the search climbs through the parents.
        for (; focus; focus = focus->parentWidget())
            if (marks_.contains(focus))
                worked_in_ = focus;
    });
}

int ScrollAnchor::place_of(const QWidget &mark) const
{
    return mark.mapTo(area_.widget(), QPoint()).y();
}

void ScrollAnchor::note_place()
{
    if (is_shifting_)
        return;
    const QScrollBar &bar = *area_.verticalScrollBar();
    if (worked_in_ && worked_in_->visibleRegion().isEmpty())
        worked_in_ = nullptr;
    mark_ = nullptr;
    // The last mark that starts above the edge wins. With marks at 0, 300 and 700 and the bar at
    // 450 it is the one at 300, with an offset of 150; if that mark moves to 500, the bar goes to
    // 650.
    for (const QWidget *mark : marks_)
        if (mark->isVisible() && place_of(*mark) < bar.value())
            mark_ = mark;
    offset_ = mark_ ? bar.value() - place_of(*mark_) : 0;
}

void ScrollAnchor::return_to_place()
{
    if (mark_ && mark_->isVisible())
        area_.verticalScrollBar()->setValue(place_of(*mark_) + offset_);
    if (worked_in_ && worked_in_->isVisible() && worked_in_->visibleRegion().isEmpty())
        area_.ensureWidgetVisible(worked_in_);
    // Cleared last, because the scrolling above calls note_place() through valueChanged().
    is_shifting_ = false;
}

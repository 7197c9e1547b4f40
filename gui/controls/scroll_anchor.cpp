#include "gui/controls/scroll_anchor.h"

#include <QScrollArea>
#include <QScrollBar>

#include <utility>

ScrollAnchor::ScrollAnchor(QScrollArea *area, const QList<QWidget *> &marks)
    : QObject(area), area_(*area), marks_(marks)
{
    connect(area->verticalScrollBar(), &QScrollBar::valueChanged, this, &ScrollAnchor::note_place);
    connect(area->verticalScrollBar(), &QScrollBar::rangeChanged, this, [this] {
        if (!std::exchange(is_shifting_, true)) // once the marks have their new places
            QMetaObject::invokeMethod(this, &ScrollAnchor::return_to_place, Qt::QueuedConnection);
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
    is_at_end_ = bar.value() > 0 && bar.value() == bar.maximum();
    mark_ = nullptr;
    for (const QWidget *mark : marks_)
        if (mark->isVisible() && place_of(*mark) < bar.value())
            mark_ = mark;
    offset_ = mark_ ? bar.value() - place_of(*mark_) : 0;
}

void ScrollAnchor::return_to_place()
{
    QScrollBar &bar = *area_.verticalScrollBar();
    if (is_at_end_)
        bar.setValue(bar.maximum());
    else if (mark_ && mark_->isVisible())
        bar.setValue(place_of(*mark_) + offset_);
    is_shifting_ = false;
}

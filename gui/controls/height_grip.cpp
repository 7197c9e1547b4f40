/*
 * Turns a drag into a fixed height for the target, kept between two bounds.
 */
#include "gui/controls/height_grip.h"

#include "gui/theme/theme.h"

#include <QMouseEvent>
#include <QPainter>

HeightGrip::HeightGrip(QWidget *target, int least, int most) : target_(target), least_(least), most_(most)
{
    setFixedHeight(9);
    // Repaints when the pointer comes or goes, for the colour in paintEvent.
    setAttribute(Qt::WA_Hover);
    setCursor(Qt::SizeVerCursor);
}

void HeightGrip::mousePressEvent(QMouseEvent *event)
{
    // In global coordinates, as the grip may move with the edge. Height 200 pressed at y 700 gives
    // -500; at y 730 the height becomes 230.
    offset_ = target_->height() - event->globalPosition().toPoint().y();
}

void HeightGrip::mouseMoveEvent(QMouseEvent *event)
{
    target_->setFixedHeight(
        qBound(least_, offset_ + event->globalPosition().toPoint().y(), qMax(least_, most_)));
}

void HeightGrip::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(QRect(width() / 2 - 14, 4, 28, 2),
                     theme_color(underMouse() ? ThemeRole::soft : ThemeRole::hover));
}

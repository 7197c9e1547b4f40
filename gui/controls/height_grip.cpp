#include "gui/controls/height_grip.h"

#include "gui/theme/theme.h"

#include <QMouseEvent>
#include <QPainter>

HeightGrip::HeightGrip(QWidget *target) : target_(target)
{
    setFixedHeight(9);
    setCursor(Qt::SizeVerCursor);
}

void HeightGrip::mousePressEvent(QMouseEvent *event)
{
    offset_ = target_->height() - event->globalPosition().toPoint().y();
}

void HeightGrip::mouseMoveEvent(QMouseEvent *event)
{
    target_->setFixedHeight(qBound(100, offset_ + event->globalPosition().toPoint().y(), 500));
}

void HeightGrip::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(QRect(width() / 2 - 14, 4, 28, 2), theme_color(ThemeRole::hover));
}

/*
 * Paints the icon afresh at each paint event, filling a square of fixed size.
 */
#include "gui/controls/icon_label.h"

#include <QPainter>

IconLabel::IconLabel(const QIcon &icon, int size) : icon_(icon)
{
    setFixedSize(size, size);
}

void IconLabel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    icon_.paint(&painter, rect());
}

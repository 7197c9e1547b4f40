/*
 * A child widget that draws a rounded outline over its parent, follows the parent's size through
 * an event filter and lets the mouse through.
 */
#include "gui/controls/ring.h"

#include "gui/theme/theme.h"

#include <QEvent>
#include <QPainter>

Ring::Ring(QWidget *target) : QWidget(target)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    target->installEventFilter(this);
    hide();
}

bool Ring::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        resize(parentWidget()->size());
    return false;
}

void Ring::paintEvent(QPaintEvent *)
{
    constexpr int corner = 10;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(theme_color(ThemeRole::accent));
    // Half a pixel inwards, the line one pixel wide falls on whole pixels and isn't cut at the
    // edge.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
}

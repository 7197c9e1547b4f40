/*
 * Lies over its parent as a child of the same size and follows it through an event filter, which
 * shows it for focus by Tab and hides it otherwise.
 */
#include "gui/controls/focus_ring.h"

#include "gui/theme/theme.h"

#include <QFocusEvent>
#include <QPainter>

FocusRing::FocusRing(QWidget *target) : QWidget(target)
{
    // It covers the whole widget, which would get no clicks without this.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    target->installEventFilter(this);
    hide();
}

bool FocusRing::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        resize(parentWidget()->size());
    if (event->type() == QEvent::FocusOut)
        hide();
    if (event->type() == QEvent::FocusIn) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        setVisible(reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason);
        raise();
    }
    // Only watches; the widget still gets each event.
    return false;
}

void FocusRing::paintEvent(QPaintEvent *)
{
    constexpr int corner = 10;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(theme_color(ThemeRole::accent));
    // Half a pixel inwards, so the line falls on whole pixels and isn't cut at the edge.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
}

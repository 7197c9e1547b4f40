/*
 * Withholds wheel events from a field without the focus and leaves them to its parents.
 */
#include "gui/controls/wheel_guard.h"

#include <QAbstractScrollArea>
#include <QEvent>

WheelGuard::WheelGuard(QWidget *field) : QObject(field), field_(field)
{
    // Unlike Qt::WheelFocus, this doesn't let the wheel itself give the field the focus.
    field->setFocusPolicy(Qt::StrongFocus);
    // A scroll area gets its wheel events at the viewport.
    const auto *list = qobject_cast<QAbstractScrollArea *>(field);
    (list ? list->viewport() : field)->installEventFilter(this);
}

bool WheelGuard::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::Wheel || field_->hasFocus())
        return false;
    // Qt passes on to the parent only an event that is not accepted.
    event->ignore();
    return true;
}

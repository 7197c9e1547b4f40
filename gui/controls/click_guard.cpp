#include "gui/controls/click_guard.h"

#include <QAbstractButton>
#include <QCoreApplication>
#include <QMouseEvent>

#include <utility>

ClickGuard::ClickGuard(QCoreApplication &application)
{
    application.installEventFilter(this);
}

bool ClickGuard::eventFilter(QObject *watched, QEvent *event)
{
    const bool is_second = event->type() == QEvent::MouseButtonDblClick;
    if (!watched->isWidgetType() || (!is_second && event->type() != QEvent::MouseButtonPress))
        return false;
    // A widget that has no use for a press leaves it to the one behind it.
    const quint64 time = static_cast<QMouseEvent *>(event)->timestamp();
    if (std::exchange(time_, time) == time)
        return false;
    const auto *button = qobject_cast<QAbstractButton *>(watched);
    const bool is_other = pressed_ != watched;
    pressed_ = watched;
    return is_second && (is_other || (button && !button->autoRepeat()));
}

#include "gui/controls/click_guard.h"

#include <QAbstractButton>
#include <QCoreApplication>
#include <QMouseEvent>

#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr auto time_to_see_it = 300ms;
constexpr auto pause_in_typing = 1s; // longer than between two letters

// Not a menu or a tool tip, which nobody is surprised by.
bool is_surprising(const QWidget &widget)
{
    return widget.windowType() == Qt::Window || widget.windowType() == Qt::Dialog;
}

} // namespace

ClickGuard::ClickGuard(QCoreApplication &application, std::function<Clock::time_point()> now)
    : now_(std::move(now))
{
    application.installEventFilter(this);
}

ClickGuard::Target ClickGuard::target() const
{
    QWidget *widget = window_ ? window_->childAt(place_) : nullptr;
    const auto *button = qobject_cast<QAbstractButton *>(widget);
    return {widget, button && button->isChecked()};
}

void ClickGuard::look()
{
    if (const Target now = target(); std::exchange(target_, now) != now)
        change_ = now_();
}

bool ClickGuard::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWidgetType())
        return false;
    auto *widget = static_cast<QWidget *>(watched);
    switch (event->type()) {
    case QEvent::Hide:
        if (widget->windowOpacity() == 0) // nobody sees it go, as the splash window that has faded
            return false;
        [[fallthrough]];
    case QEvent::Show:
        if (is_surprising(*widget))
            other_window_ = now_();
        return false;
    case QEvent::UpdateRequest: // something in it looks different now
        if (widget == window_)
            look();
        return false;
    case QEvent::MouseMove:
        look();
        window_ = widget->window();
        place_ = widget->mapTo(window_, static_cast<QMouseEvent *>(event)->position().toPoint());
        if (const Target now = target(); std::exchange(target_, now).widget != now.widget) {
            change_ = {}; // the user has gone there, and to what appears because of that
            QMetaObject::invokeMethod(
                this, [this] { target_ = target(); }, Qt::QueuedConnection);
        }
        return false;
    case QEvent::MouseButtonRelease: // the user knows what he has switched, and where he has scrolled to
    case QEvent::Wheel:
        QMetaObject::invokeMethod(
            this,
            [this, is_scrolled = event->type() == QEvent::Wheel] {
                if (const Target now = target(); is_scrolled || now.widget == target_.widget)
                    target_ = now;
            },
            Qt::QueuedConnection);
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        return refuses(*widget, *static_cast<QMouseEvent *>(event));
    case QEvent::KeyPress:
        return refuses(*widget, *static_cast<QKeyEvent *>(event));
    default:
        return false;
    }
}

bool ClickGuard::is_recent(Clock::time_point change, std::chrono::milliseconds time) const
{
    return change != Clock::time_point() && now_() - change <= time;
}

bool ClickGuard::refuses(const QWidget &pressed, const QMouseEvent &press)
{
    // A widget that has no use for a press leaves it to the one behind it.
    if (std::exchange(press_time_, press.timestamp()) == press.timestamp())
        return false;
    const bool is_other = std::exchange(pressed_, &pressed) != &pressed;
    look();
    for (Clock::time_point *change : {&change_, &other_window_})
        if (is_recent(*change, time_to_see_it)) {
            *change = now_(); // whoever goes on clicking hasn't looked yet
            return true;
        }
    const auto *button = qobject_cast<const QAbstractButton *>(&pressed);
    return press.type() == QEvent::MouseButtonDblClick && (is_other || (button && !button->autoRepeat()));
}

// A question may come while the user types, and the rest of the text is no answer to it.
bool ClickGuard::refuses(const QWidget &asked, const QKeyEvent &press)
{
    const bool is_tab = press.key() == Qt::Key_Tab || press.key() == Qt::Key_Backtab;
    if (is_tab)
        typing_ = {}; // so the user sees where the keys go
    if (is_tab || press.text().isEmpty())
        return false;
    const QWidget *window = asked.window();
    if (&asked != window && !qobject_cast<const QAbstractButton *>(&asked)) {
        typing_ = now_();
        typed_in_ = window;
    }
    const bool is_typing = is_recent(typing_, pause_in_typing);
    if (typed_in_ == window || !is_surprising(*window) || !is_typing)
        return false;
    typing_ = now_();
    return true;
}

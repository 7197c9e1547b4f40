#include "gui/theme/frameless.h"

#include "gui/theme/screen_room.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

constexpr int grip = 6; // how near to an edge the pointer takes hold of it
constexpr std::chrono::milliseconds settling_time(200);

Qt::CursorShape cursor_for(Qt::Edges edges)
{
    if (edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge))
        return Qt::SizeFDiagCursor;
    if (edges == (Qt::RightEdge | Qt::TopEdge) || edges == (Qt::LeftEdge | Qt::BottomEdge))
        return Qt::SizeBDiagCursor;
    if (edges & (Qt::LeftEdge | Qt::RightEdge))
        return Qt::SizeHorCursor;
    return edges ? Qt::SizeVerCursor : Qt::ArrowCursor;
}

// Under Openbox the handle of a new window may believe that it lies in the screen's corner, and lists and
// menus would open there. Only for a new one: later it may truly lie there before the widget knows.
void correct_place(const QWidget &window)
{
    QWindow *handle = window.windowHandle();
    if (handle && handle->position().isNull() && !window.pos().isNull() &&
        window.windowState() == Qt::WindowNoState)
        handle->setPosition(window.pos());
}

} // namespace

Frameless::Frameless(QWidget *window, Edges edges) : QObject(window), window_(window), edges_(edges)
{
    window->setWindowFlag(Qt::FramelessWindowHint);
    window->setAttribute(Qt::WA_Hover); // tells of the pointer over its controls too
    window->installEventFilter(this);
}

Qt::Edges Frameless::edges_at(QPoint position) const
{
    Qt::Edges edges;
    if (edges_ == Edges::fixed || window_->isMaximized() || window_->isFullScreen())
        return edges;
    edges.setFlag(Qt::LeftEdge, position.x() < grip);
    edges.setFlag(Qt::RightEdge, position.x() >= window_->width() - grip);
    edges.setFlag(Qt::TopEdge, position.y() < grip);
    edges.setFlag(Qt::BottomEdge, position.y() >= window_->height() - grip);
    return edges;
}

// Qt would leave room for a title bar when it centres a window.
void Frameless::place()
{
    constexpr int step = 24; // down from one that would be hidden
    const QWidget *parent = window_->parentWidget();
    const QRect room = (parent ? parent : window_)->screen()->availableGeometry();
    QRect place = window_->geometry();
    if (parent)
        place.moveCenter(parent->window()->geometry().center());
    else if (!window_->testAttribute(Qt::WA_Moved))
        place.moveCenter(room.center());
    place = within(room, place);
    const auto hides_another = [&] {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [&](const QWidget *other) {
            return other != window_ && other->isVisible() && other->parentWidget() == parent &&
                   other->pos() == place.topLeft();
        });
    };
    while (parent && hides_another())
        place.translate(step, step);
    window_->setGeometry(within(room, place));
}

bool Frameless::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Show:
        is_opening_ = !event->spontaneous();
        if (is_opening_)
            place();
        return false;
    case QEvent::Paint:
        if (std::exchange(is_opening_, false))
            QTimer::singleShot(settling_time, window_, [window = window_] {
                correct_place(*window);
                // Qt 6.4 forgets it where Wayland has opened the window on a screen with another scale.
                window->update();
            });
        return false;
    case QEvent::Resize:
        // GNOME 48 sends a window back to its former size once it loses the focus. This keeps the limits.
        if (edges_ == Edges::fixed && QGuiApplication::platformName().startsWith("wayland"_L1))
            QTimer::singleShot(0, window_, [window = window_] { window->resize(window->size()); });
        return false;
    case QEvent::HoverMove:
        window_->setCursor(cursor_for(edges_at(static_cast<QHoverEvent *>(event)->position().toPoint())));
        return false;
    case QEvent::MouseButtonPress: {
        const auto *press = static_cast<QMouseEvent *>(event);
        if (press->button() != Qt::LeftButton)
            return false;
        const Qt::Edges edges = edges_at(press->position().toPoint());
        if (edges)
            window_->windowHandle()->startSystemResize(edges);
        is_held_ = !edges;
        return true;
    }
    case QEvent::MouseMove: // not before, as the window manager keeps what follows, and so a double click
        if (std::exchange(is_held_, false))
            window_->windowHandle()->startSystemMove();
        return false;
    case QEvent::MouseButtonRelease:
        is_held_ = false;
        return false;
    default:
        return false;
    }
}

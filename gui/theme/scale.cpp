#include "gui/theme/scale.h"

#include "gui/theme/reduction.h"
#include "gui/theme/screen_room.h"

#include <QApplication>
#include <QBackingStore>
#include <QLoggingCategory>
#include <QScreen>
#include <QWidget>
#include <QWindow>

// Qt's public way to its scale factor is an environment variable that it reads once.
#include <QtGui/private/qguiapplication_p.h>
#include <QtGui/private/qhighdpiscaling_p.h>
#include <QtGui/qpa/qplatformscreen.h>
#include <QtGui/qpa/qplatformwindow.h>
#include <QtGui/qpa/qwindowsysteminterface.h>

#include <algorithm>

namespace {

void set_factor(qreal factor)
{
    // It warns that open windows don't follow by themselves. We see to them.
    QLoggingCategory &messages = *QLoggingCategory::defaultCategory();
    const bool warns = messages.isWarningEnabled();
    messages.setEnabled(QtWarningMsg, false);
    QHighDpiScaling::setGlobalFactor(factor);
    messages.setEnabled(QtWarningMsg, warns);
    QGuiApplicationPrivate::resetCachedDevicePixelRatio();
}

qreal common_factor()
{
    return QHighDpiScaling::factor(static_cast<QPlatformScreen *>(nullptr));
}

// As much of it as leaves room for every window, on each screen, as it may be moved to any. While a notebook
// is closed there may be none but a placeholder without room; then nothing changes.
qreal possible_factor(qreal factor)
{
    QList<QScreen *> screens = QGuiApplication::screens();
    screens.removeIf([](const QScreen *screen) { return screen->handle()->availableGeometry().isEmpty(); });
    if (screens.isEmpty())
        return common_factor();
    for (const QScreen *screen : screens) {
        const qreal own_part = QHighDpiScaling::factor(screen) / common_factor();
        const QSizeF room = QSizeF(screen->handle()->availableGeometry().size()) / own_part;
        factor = std::min({factor, room.width() / least_room.width(), room.height() / least_room.height()});
    }
    return factor;
}

// What the user gave the window, though at the last scale the screen may have had less room.
QSize size_at_will(const QWidget &widget)
{
    constexpr int rounding = 2;
    const QSize difference = widget.size() - widget.property("given_size").toSize();
    return std::max(std::abs(difference.width()), std::abs(difference.height())) <= rounding
               ? widget.property("wanted_size").toSize()
               : widget.size();
}

// The window gets its former size in the new units, around its middle, as far as the screen has room.
void follow_factor(QWidget &widget)
{
    QWindow &window = *widget.windowHandle();
    const QRect room = window.screen()->availableGeometry();
    const QSize size = size_at_will(widget);
    const QPoint middle = window.geometry().center();

    QEvent change(QEvent::ScreenChangeInternal);
    QCoreApplication::sendEvent(&widget, &change);
    window.handle()->propagateSizeHints();
    if (widget.isMaximized() || widget.isFullScreen()) {
        QWindowSystemInterface::handleGeometryChange(&window, window.handle()->geometry());
    } else {
        QRect place({}, size.expandedTo(widget.minimumSize()));
        place.moveCenter(middle);
        place = within(room, place);
        window.setGeometry(place);
        widget.setProperty("given_size", place.size());
        widget.setProperty("wanted_size", size);
    }
    widget.update();
}

} // namespace

void apply_scale(qreal scale)
{
    static const qreal factor_of_desktop = common_factor();
    const qreal factor = possible_factor(factor_of_desktop * scale);
    if (qFuzzyCompare(factor, common_factor()))
        return;
    set_factor(factor);
    reduce_windows(factor < factor_of_desktop);
    for (QWidget *widget : QApplication::topLevelWidgets()) {
        if (widget->windowHandle() && widget->windowHandle()->handle())
            follow_factor(*widget);
        // Its size in units is the same, so nobody else asks for more or fewer pixels, not even when a menu
        // is shown again. Wayland shows as many as there are.
        if (QBackingStore *pixels = widget->backingStore())
            pixels->resize(widget->size());
    }
    if (QWidget *active = QApplication::activeWindow())
        active->raise(); // with their new sizes, Openbox may have put another one over it
}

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
#include <QtGui/qpa/qplatformwindow.h>
#include <QtGui/qpa/qwindowsysteminterface.h>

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

// The window gets its former size in the new units, around its middle, as far as the screen has room.
void follow_factor(QWidget &widget)
{
    QWindow &window = *widget.windowHandle();
    const QRect room = window.screen()->availableGeometry();
    const QSize size = widget.size();
    const QPoint middle = window.geometry().center();

    QEvent change(QEvent::ScreenChangeInternal);
    QCoreApplication::sendEvent(&widget, &change);
    window.handle()->propagateSizeHints();
    if (widget.isMaximized() || widget.isFullScreen()) {
        QWindowSystemInterface::handleGeometryChange(&window, window.handle()->geometry());
    } else {
        QRect place({}, size.expandedTo(widget.minimumSize()));
        place.moveCenter(middle);
        window.setGeometry(within(room, place));
    }
    // Its size in units is the same, so nobody else asks for more or fewer pixels. Wayland shows as many as
    // there are.
    widget.backingStore()->resize(widget.size());
    widget.update();
}

} // namespace

void apply_scale(qreal scale)
{
    static const qreal factor_of_desktop = QHighDpiScaling::factor(static_cast<QPlatformScreen *>(nullptr));
    set_factor(factor_of_desktop * scale);
    reduce_windows(scale < 1);
    for (QWidget *widget : QApplication::topLevelWidgets())
        if (widget->windowHandle() && widget->windowHandle()->handle())
            follow_factor(*widget);
}

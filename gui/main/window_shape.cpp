#include "gui/main/window_shape.h"

#include "core/log/log.h"
#include "core/settings/fetchora_settings.h"
#include "gui/theme/motion.h"
#include "gui/theme/screen_room.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindowStateChangeEvent>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr QSize usual_size(1100, 550);
constexpr QSize least_size(least_room.width(), 216); // one row is whole, and every screen has room
constexpr QSize compact_size(600, 80);
constexpr auto motion_time = 500ms;

void log_scaling(const QScreen &screen, float scale)
{
    log_event(LK_INFO, u"Aspect ratio scaling: %.2f"_s, scale);
    log_event(LK_INFO, u"ScreenSize: %.2f %.2f"_s, double(screen.size().width()),
              double(screen.size().height()));
    log_event(LK_INFO, u"ScreenScale: %.2f"_s, screen.devicePixelRatio());
}

} // namespace

WindowShape::WindowShape(QWidget &window, const TAppSettings &settings) : window_(window), settings_(settings)
{
    log_scaling(*window.screen(), settings.value(setting::gui_scale));
    limit_size();
    window.resize(usual_size);
    window.installEventFilter(this);
}

bool WindowShape::is_animated() const
{
    return settings_.value(setting::gui_enable_anim) && windows_can_be_animated();
}

// The scale may be another one by now, and the bar may have been pushed into a corner.
QRect WindowShape::on_screen(const QRect &place) const
{
    return within(window_.screen()->availableGeometry(), place);
}

void WindowShape::limit_size()
{
    window_.setMinimumSize(is_compact_ ? compact_size : least_size);
    window_.setMaximumHeight(is_compact_ ? compact_size.height() : QWIDGETSIZE_MAX);
}

void WindowShape::toggle_maximised()
{
    if (is_moving_)
        return;
    if (window_.isMaximized())
        return window_.showNormal();
    if (!is_animated())
        return window_.showMaximized();
    before_growing_ = window_.geometry();
    is_moving_ = true;
    // A little less than there is room: GNOME takes a window as large as the screen for a full-screen one.
    const QRect nearly_all = window_.screen()->availableGeometry().adjusted(0, 0, 0, -2);
    animate(window_, "geometry", nearly_all, motion_time, [this] {
        is_moving_ = false;
        window_.setWindowState(window_.windowState() | Qt::WindowMaximized);
    });
}

void WindowShape::set_compact(bool compact)
{
    if (compact == is_compact_)
        return;
    is_compact_ = compact;
    const QRect normal =
        before_growing_.isValid() ? std::exchange(before_growing_, {}) : window_.normalGeometry();
    if (compact)
        full_size_ = normal.size();
    is_moving_ = false;
    const bool was_maximised = window_.isMaximized();
    window_.showNormal();
    const auto take_size = [this, place = normal.topLeft()] {
        animate(window_, "geometry", on_screen({place, is_compact_ ? compact_size : full_size_}), 0ms);
    };
    if (!QGuiApplication::platformName().startsWith("wayland"_L1)) {
        limit_size();
        return take_size();
    }
    // Wayland ends a program that gives a maximised window another size, and it is one until Wayland agrees.
    // And it holds a new size against the limits that it knew before.
    const auto time_to_agree = was_maximised ? 200ms : 0ms;
    QTimer::singleShot(time_to_agree, this, &WindowShape::limit_size);
    QTimer::singleShot(time_to_agree + 200ms, this, take_size);
}

bool WindowShape::fade_out()
{
    if (has_faded_ || !is_animated() || window_.isMinimized())
        return true;
    animate(window_, "windowOpacity", 0.0, motion_time, [this] {
        has_faded_ = true;
        if (window_.close())
            return;
        has_faded_ = false; // something was opened meanwhile that the user has to answer
        window_.setWindowOpacity(1);
    });
    return false;
}

bool WindowShape::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::WindowStateChange && window_.windowState() == Qt::WindowNoState &&
        before_growing_.isValid() && !is_moving_) {
        is_moving_ = true;
        animate(window_, "geometry", on_screen(std::exchange(before_growing_, {})),
                is_animated() ? motion_time : 0ms, [this] { is_moving_ = false; });
    }
    return false;
}

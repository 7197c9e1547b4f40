/*
 * Puts the given buttons in a row and lets their icons grow while the pointer is over the panel.
 * `event` animates the property icon_size, and its setter passes each step on to the buttons,
 * which keep their own size throughout.
 */
#include "gui/main/corner_panel.h"

#include "core/settings/fetchora_settings.h"
#include "gui/controls/layouts.h"
#include "gui/theme/motion.h"

#include <QAbstractButton>
#include <QEvent>

using namespace std::chrono_literals;

namespace {

constexpr int small_icon = 16;
// 16 × 1.3 is 20.8, rounded up. In a button of 34 that leaves 13 for both sides together.
constexpr int large_icon = 21;     // 1.3 times that
constexpr int side_of_button = 34; // room for both, so that nothing moves

} // namespace

CornerPanel::CornerPanel(const TAppSettings &settings, const QWidgetList &buttons) : settings_(settings)
{
    lay_out(*this, in_row({}, 2));
    for (QWidget *button : buttons) {
        button->setFixedSize(side_of_button, side_of_button);
        layout()->addWidget(button);
    }
    // Has to follow the loop: the setter finds the buttons as children, which they become when the
    // layout takes them.
    set_icon_size(small_icon);
}

void CornerPanel::set_icon_size(int size)
{
    icon_size_ = size;
    for (QAbstractButton *button : findChildren<QAbstractButton *>())
        button->setIconSize({size, size});
}

bool CornerPanel::event(QEvent *event)
{
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) {
        // The setting is read at each entry, so a change works at once. With animations off, the
        // target is the small size both ways, and the icons stay as they are.
        const bool grows = event->type() == QEvent::Enter && settings_.value(setting::gui_enable_anim);
        animate(*this, "icon_size", grows ? large_icon : small_icon, 200ms, {}, QEasingCurve::InOutQuad);
    }
    return QWidget::event(event);
}

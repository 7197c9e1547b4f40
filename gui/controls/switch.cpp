/*
 * Paints a check box as a track with a round knob and the text beside it. sizeHint() and
 * paintEvent() reckon with the same constants, so a change to one of them has to suit both.
 */
#include "gui/controls/switch.h"

#include "gui/theme/theme.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 2; // room for the frame that shows the focus
constexpr int text_gap = 10;
constexpr QSize track_size(34, 18);

} // namespace

QSize Switch::sizeHint() const
{
    // Without a text this gives 38 x 22.
    QSize size = track_size + QSize(2 * margin, 2 * margin);
    if (!text().isEmpty())
        size = QSize(size.width() + text_gap + fontMetrics().horizontalAdvance(text()),
                     qMax(size.height(), fontMetrics().height()));
    return size;
}

void Switch::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);

    // Centred in the height: 22 pixels put the track at y = 2.
    QRectF track(QPointF(margin, (height() - track_size.height()) / 2.0), track_size);
    const qreal radius = track.height() / 2;
    // A switch that is on but disabled keeps its knob on the right and loses only the accent
    // colour.
    const bool is_lit = isChecked() && isEnabled();
    const bool is_next_step = property("state") == u"call"_s;
    // The focus goes before the next step. Its pen is 2 wide and so reaches 1 pixel beyond the
    // track, into the margin.
    painter.setPen(hasFocus()     ? QPen(theme_color(ThemeRole::text), 2)
                   : is_next_step ? QPen(theme_color(ThemeRole::accent))
                                  : QPen(Qt::NoPen));
    painter.setBrush(theme_color(is_lit ? ThemeRole::accent : ThemeRole::hover));
    painter.drawRoundedRect(track, radius, radius);

    // Leaves 28 x 12 for the knob, 12 across: its left edge is at x = 5 when off and at 33 - 12 =
    // 21 when on.
    track.adjust(3, 3, -3, -3);
    const qreal knob = track.height();
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme_color(is_lit ? ThemeRole::on_accent : ThemeRole::soft));
    painter.drawEllipse(QRectF(isChecked() ? track.right() - knob : track.left(), track.top(), knob, knob));

    painter.setPen(theme_color(isEnabled() ? ThemeRole::soft : ThemeRole::faint));
    // The text starts at 34 + 4 + 10 = 48, the width that sizeHint() counts before it.
    painter.drawText(rect().adjusted(track_size.width() + 2 * margin + text_gap, 0, 0, 0), Qt::AlignVCenter,
                     text());
}

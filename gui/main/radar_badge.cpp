#include "gui/main/radar_badge.h"

#include <QEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr int side = 22;
constexpr qreal dot_radius = 7.5;
constexpr int ring_ms = 1600;
constexpr int rings = 3; // an endless pulse would keep the processor busy

} // namespace

RadarBadge::RadarBadge(QWidget *button) : QWidget(button)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
    button->installEventFilter(this);
    ring_.setStartValue(0.0);
    ring_.setEndValue(1.0);
    ring_.setDuration(ring_ms);
    ring_.setLoopCount(rings);
    connect(&ring_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    connect(&ring_, &QVariantAnimation::finished, this, qOverload<>(&QWidget::update));
}

void RadarBadge::set_look(const QString &text, QPalette::ColorRole color)
{
    text_ = text;
    color_ = color;
    setAccessibleName(text);
    update();
}

void RadarBadge::pulse()
{
    ring_.stop();
    ring_.start();
}

bool RadarBadge::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        setGeometry(parentWidget()->width() - side, 0, side, side);
    return false;
}

void RadarBadge::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPointF centre = QRectF(rect()).center();
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme_color(color_));
    if (ring_.state() == QAbstractAnimation::Running) {
        const qreal progress = ring_.currentValue().toReal();
        const qreal radius = std::lerp(dot_radius, side / 2.0, progress);
        painter.setOpacity(0.6 * (1 - progress));
        painter.drawEllipse(centre, radius, radius);
        painter.setOpacity(1);
    }
    painter.drawEllipse(centre, dot_radius, dot_radius);

    QFont small = font();
    small.setPixelSize(text_.size() > 2 ? 7 : 10);
    small.setBold(true);
    if (!QFontMetrics(small).inFontUcs4(text_.toUcs4().value(0)))
        return; // not every desktop has a font with pictures
    painter.setFont(small);
    painter.setPen(theme_color(ThemeRole::on_accent));
    painter.drawText(rect(), Qt::AlignCenter, text_);
}

/*
 * A progress bar with two states, told apart by whether sweep_ runs. show_busy() empties the bar
 * and starts the animation, whose every step repaints the moving piece; show_percent() stops it
 * and sets the value.
 */
#include "gui/controls/progress_line.h"

#include "gui/theme/theme.h"

#include <QPainter>

#include <cmath>
#include <numbers>

using namespace Qt::StringLiterals;

ProgressLine::ProgressLine()
{
    setTextVisible(false);
    // Steps of a tenth of a percent: 37.5 becomes 375.
    setRange(0, 1000);
    sweep_.setStartValue(0.0);
    // A full circle, so the cosine in paintEvent() ends where it began and the loop has no jump.
    sweep_.setEndValue(2 * std::numbers::pi);
    sweep_.setDuration(2800);
    sweep_.setLoopCount(-1);
    connect(&sweep_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
}

void ProgressLine::show_percent(float percent)
{
    if (sweep_.state() == QAbstractAnimation::Running) {
        sweep_.stop();
        // setValue() doesn't repaint when the value stays 0, and the piece would remain on the
        // bar.
        update();
    }
    setValue(int(percent / 100 * float(maximum())));
}

void ProgressLine::show_busy()
{
    setValue(0);
    sweep_.start();
}

void ProgressLine::paintEvent(QPaintEvent *event)
{
    QProgressBar::paintEvent(event);
    if (sweep_.state() != QAbstractAnimation::Running)
        return;
    const qreal length = width() / 5.0;
    // Runs from 0 to 1 and back, slower at the ends. In a bar 200 wide the piece is 40 wide and
    // its left edge moves between 0 and 160.
    const qreal way = (1 - std::cos(sweep_.currentValue().toReal())) / 2;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme_color(property("state") == u"convert"_s ? ThemeRole::convert : ThemeRole::accent));
    painter.drawRoundedRect(QRectF(way * (width() - length), 0, length, height()), 2, 2);
}

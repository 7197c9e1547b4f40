/*
 * Draws a picture with rounded corners and a small icon on it, or the icon alone on a plain ground
 * while there is no picture. show_picture() takes the picture from the pixmap cache or has it read
 * in another thread; the watcher's signal then stores it and repaints. The pulse of show_loading()
 * is visible only until a picture is there.
 */
#include "gui/rows/thumbnail.h"

#include "gui/controls/read_picture.h"
#include "gui/theme/icon.h"

#include <QPainter>
#include <QPainterPath>
#include <QPixmapCache>
#include <QtConcurrent>

namespace {

constexpr QSize picture_size(72, 42);
constexpr int corner = 6;

} // namespace

Thumbnail::Thumbnail()
{
    setFixedSize(picture_size);
    pulse_.setKeyValues({{0, 0.0}, {0.5, 0.3}, {1, 0.0}});
    pulse_.setDuration(1400);
    pulse_.setLoopCount(-1);
    connect(&pulse_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    // Stopping changes no value, so without this the last tint would stay until some other
    // repaint.
    connect(&pulse_, &QVariantAnimation::stateChanged, this, qOverload<>(&QWidget::update));
    connect(&reader_, &QFutureWatcherBase::resultReadyAt, this, [this] {
        picture_ = QPixmap::fromImage(reader_.result());
        QPixmapCache::insert(path_, picture_);
        update();
    });
}

void Thumbnail::show_picture(const QString &path)
{
    if (path == path_)
        return;
    path_ = path;
    picture_ = {};
    update();
    // An empty future detaches the reader from a reading still under way, whose late result would
    // otherwise be shown and cached under the new path. At a pixel ratio of 1 the size asked for
    // is 144 by 84.
    if (path.isEmpty() || QPixmapCache::find(path, &picture_))
        reader_.setFuture({});
    else // sharp enough for a larger scale, which may be chosen later
        reader_.setFuture(
            QtConcurrent::run(read_picture, path, picture_size * qMax(2.0, devicePixelRatio())));
}

void Thumbnail::show_icon(QLatin1StringView name)
{
    if (name == icon_)
        return;
    icon_ = name;
    update();
}

void Thumbnail::show_loading(bool is_loading)
{
    if (is_loading)
        pulse_.start();
    else
        pulse_.stop();
}

void Thumbnail::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    QPainterPath shape;
    shape.addRoundedRect(rect(), corner, corner);
    painter.setClipPath(shape);
    if (picture_.isNull()) {
        painter.fillRect(rect(), theme_color(ThemeRole::raised));
        if (pulse_.state() == QAbstractAnimation::Running) {
            QColor light = theme_color(ThemeRole::faint);
            light.setAlphaF(pulse_.currentValue().toFloat());
            painter.fillRect(rect(), light);
        }
        QRect place(0, 0, 18, 18);
        place.moveCenter(rect().center());
        return theme_icon(icon_, ThemeRole::faint).paint(&painter, place);
    }
    painter.drawPixmap(rect(), picture_);
    // On a badge of its own, since a picture may have any colour.
    const QRect badge(width() - 20, height() - 20, 18, 18);
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme_color(ThemeRole::panel));
    painter.drawRoundedRect(badge, 5, 5);
    // The badge of 18 pixels leaves 14 for the icon.
    theme_icon(icon_, ThemeRole::text).paint(&painter, badge.adjusted(2, 2, -2, -2));
}

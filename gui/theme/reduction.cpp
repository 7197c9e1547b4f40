#include "gui/theme/reduction.h"

#include <QApplication>
#include <QGraphicsEffect>
#include <QPaintEngine>
#include <QPainter>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>

namespace {

class Reduction : public QGraphicsEffect {
public:
    explicit Reduction(QWidget &window) : QGraphicsEffect(&window), window_(window)
    {
        soon_.setSingleShot(true);
        soon_.setInterval(30);
        soon_.callOnTimeout(this, &Reduction::paint_with_edges);
    }

protected:
    void draw(QPainter *painter) override
    {
        const qreal ratio = window_.devicePixelRatio();
        if (ratio >= 1)
            return drawSource(painter);

        // Four pixels become one, so that no thin line is lost. Only what has changed is painted.
        constexpr int fineness = 2;
        const QRect pixels = painter->paintEngine()->systemClip().boundingRect();
        const QRect units =
            QTransform::fromScale(1 / ratio, 1 / ratio).mapRect(QRectF(pixels)).toAlignedRect();
        const QRect part = units.adjusted(-1, -1, 1, 1) & window_.rect();
        QImage fine((window_.size() * ratio + QSize(1, 1)) * fineness, QImage::Format_ARGB32_Premultiplied);
        fine.setDevicePixelRatio(ratio * fineness);
        fine.fill(Qt::transparent);
        window_.render(&fine, part.topLeft(), part);
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        // Qt 6.4 takes pixels here, and Qt 6.8 units.
        const QRectF place = painter->deviceTransform().inverted().mapRect(QRectF(pixels));
        painter->drawImage(place, fine, QRect(pixels.topLeft() * fineness, pixels.size() * fineness));

        if (is_painting_edges_ || part == window_.rect())
            return;
        changed_ += part.adjusted(-1, -1, 1, 1);
        if (!soon_.isActive())
            soon_.start();
    }

private:
    // Qt rounds what has changed to whole pixels, and so leaves out some that it covers in part.
    void paint_with_edges()
    {
        const QScopedValueRollback painting(is_painting_edges_, true);
        window_.repaint(std::exchange(changed_, {}));
    }

    QWidget &window_;
    QRegion changed_;
    QTimer soon_;
    bool is_painting_edges_ = false;
};

// Menus, lists and tool tips are windows too, and Qt makes them itself.
class NewWindows : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        auto *widget = event->type() == QEvent::Show ? qobject_cast<QWidget *>(watched) : nullptr;
        if (widget && widget->isWindow() && !widget->graphicsEffect())
            widget->setGraphicsEffect(new Reduction(*widget));
        return false;
    }
};

} // namespace

void reduce_windows(bool on)
{
    static QPointer<NewWindows> watcher;
    if (on == bool(watcher))
        return;
    delete watcher;
    if (on) {
        watcher = new NewWindows(qApp);
        qApp->installEventFilter(watcher);
    }
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isWindow())
            window->setGraphicsEffect(on ? new Reduction(*window) : nullptr);
}

#include "gui/theme/scale.h"

#include <QApplication>
#include <QLayout>
#include <QProxyStyle>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr char scale_property[] = "scale";

class SmallStyle : public QProxyStyle {
public:
    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override
    {
        return scaled(QProxyStyle::pixelMetric(metric, option, widget));
    }
};

void shrink(QLayout &layout)
{
    const QMargins margins = layout.contentsMargins();
    layout.setContentsMargins(scaled(margins.left()), scaled(margins.top()), scaled(margins.right()),
                              scaled(margins.bottom()));
    if (layout.spacing() > 0)
        layout.setSpacing(scaled(layout.spacing()));
    for (int index = 0; QLayoutItem *item = layout.itemAt(index); ++index)
        if (item->layout())
            shrink(*item->layout());
}

// Each widget passes here once, before it is shown.
class Shrinker : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::Polish || !watched->isWidgetType())
            return false;
        auto &widget = *static_cast<QWidget *>(watched);
        if (widget.layout())
            shrink(*widget.layout());
        widget.setMinimumSize(scaled(widget.minimumSize()));
        widget.setMaximumSize(scaled(widget.maximumSize()));
        if (widget.isWindow())
            widget.resize(scaled(widget.size()));
        return false;
    }
};

} // namespace

void shrink_windows(QApplication &application, qreal scale)
{
    application.setProperty(scale_property, scale);
    application.setStyle(new SmallStyle);
    application.installEventFilter(new Shrinker(&application));
}

int scaled(int size)
{
    const QVariant scale = qApp->property(scale_property);
    return scale.isValid() && size < QWIDGETSIZE_MAX ? qRound(size * scale.toReal()) : size;
}

QSize scaled(const QSize &size)
{
    return {scaled(size.width()), scaled(size.height())};
}

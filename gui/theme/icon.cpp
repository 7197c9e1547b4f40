/*
 * Draws icons from SVG files in the resources. The engine reads a file once and keeps its text,
 * and each paint puts in the colour that the palette has just then.
 */
#include "gui/theme/icon.h"

#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QSvgRenderer>

using namespace Qt::StringLiterals;

namespace {

class ThemeIconEngine : public QIconEngine {
public:
    ThemeIconEngine(const QString &name, QPalette::ColorRole color) : color_(color)
    {
        // A drawing that can't be opened stays empty, and then nothing is painted.
        QFile file(u":/icons/"_s + name + u".svg"_s);
        if (file.open(QIODevice::ReadOnly))
            drawing_ = file.readAll();
    }

    QIconEngine *clone() const override { return new ThemeIconEngine(*this); }

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        const auto color = state == QIcon::On ? ThemeRole::accent : color_;
        // The colour goes into a copy, as the next paint needs the placeholder again, perhaps for
        // another colour.
        QSvgRenderer renderer(
            QByteArray(drawing_).replace("currentColor", theme_color(color).name().toLatin1()));
        const qreal opacity = painter->opacity();
        // Fades on top of the painter's own opacity, so 0.5 becomes 0.2.
        painter->setOpacity(mode == QIcon::Disabled ? opacity * 0.4 : opacity);
        renderer.render(painter, rect);
        painter->setOpacity(opacity);
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        QPixmap pixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, pixmap.rect(), mode, state);
        return pixmap;
    }

private:
    QPalette::ColorRole color_;
    QByteArray drawing_;
};

} // namespace

QIcon theme_icon(const QString &name, QPalette::ColorRole color)
{
    return QIcon(new ThemeIconEngine(name, color));
}

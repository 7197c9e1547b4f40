/*
 * Turns codes into flag icons that draw themselves. An icon holds two codes until a picture is
 * asked for; then the engine looks in the pixmap cache, and where nothing is found it reads an
 * SVG, renders it and leaves the result there. Painting goes through the same pixmap, so icons
 * with the same codes and width share one rendering.
 */
#include "gui/language/flags.h"

#include "core/locale/locale_item.h"
#include "core/localisation/flag_dictionary.h"

#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

using namespace Qt::StringLiterals;

namespace {

// Lists hold hundreds of flags, and some take long to read.
class FlagEngine : public QIconEngine {
public:
    FlagEngine(QString code, QString stand_in) : code_(std::move(code)), stand_in_(std::move(stand_in)) {}

    QIconEngine *clone() const override { return new FlagEngine(code_, stand_in_); }

    QSize actualSize(const QSize &room, QIcon::Mode, QIcon::State) override
    {
        // A flag is 4:3 and is fitted into the room: 32 by 32 gives 32 by 24.
        return QSize(4, 3).scaled(room, Qt::KeepAspectRatio);
    }

    QPixmap pixmap(const QSize &room, QIcon::Mode mode, QIcon::State state) override
    {
        const QSize size = actualSize(room, mode, state);
        const QString key = u"flag %1 %2 %3"_s.arg(code_, stand_in_).arg(size.width());
        QPixmap flag;
        if (size.isEmpty() || QPixmapCache::find(key, &flag))
            return flag;
        flag = QPixmap(size);
        flag.fill(Qt::transparent);
        draw(flag);
        QPixmapCache::insert(key, flag);
        return flag;
    }

    void paint(QPainter *painter, const QRect &room, QIcon::Mode mode, QIcon::State state) override
    {
        QRect place({}, actualSize(room.size(), mode, state));
        place.moveCenter(room.center());
        // The pixmap is made in device pixels and drawn into a place in logical ones: at a ratio
        // of 2, a place of 16 by 12 gets 32 by 24.
        painter->drawPixmap(place, pixmap(room.size() * painter->device()->devicePixelRatio(), mode, state));
    }

private:
    void draw(QPixmap &flag) const
    {
        QSvgRenderer picture;
        for (const QString &code : {code_, stand_in_, u"earth"_s}) {
            const QString path = installed_flag_path(code);
            const std::optional<QString> cached = cached_flag(flag_cache_folder(), code);
            // An installed file goes before the cache. Where a code's picture doesn't load, the
            // next code has its turn. The cached text goes in as bytes, since a QString would be
            // taken for a file name.
            if (!path.isEmpty() ? picture.load(path) : cached && picture.load(cached->toUtf8()))
                break;
        }
        QPainter painter(&flag);
        picture.render(&painter);
        painter.setPen(QPen(QColor(0xA9, 0xA9, 0xA9, 0x80), 1)); // white flags on light ground
        painter.drawRect(flag.rect().adjusted(0, 0, -1, -1));
    }

    const QString code_;
    const QString stand_in_;
};

} // namespace

QIcon flag_icon(const QString &code)
{
    return QIcon(new FlagEngine(code, code));
}

QIcon language_flag(const TLocaleItem *locale)
{
    return locale ? QIcon(new FlagEngine(locale->lang_flag_id(), locale->iso3166_country_code())) : QIcon();
}

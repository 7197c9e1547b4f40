/*
 * Reads a picture scaled to cover the given size, with the overhang cut evenly from both sides.
 */
#include "gui/controls/read_picture.h"

#include <QImageReader>

QImage read_picture(const QString &path, const QSize &size)
{
    QImageReader reader(path);
    // For 100 x 100, a picture of 400 x 200 becomes 200 x 100 and is cut from x = 50.
    const QSize scaled = reader.size().scaled(size, Qt::KeepAspectRatioByExpanding);
    reader.setScaledSize(scaled);
    reader.setScaledClipRect(
        QRect(QPoint((scaled.width() - size.width()) / 2, (scaled.height() - size.height()) / 2), size));
    return reader.read();
}

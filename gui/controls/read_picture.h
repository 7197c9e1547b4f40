#pragma once

#include <QImage>

// The middle of a picture, scaled to that size while it is read. Any thread may do it.
QImage read_picture(const QString &path, const QSize &size);

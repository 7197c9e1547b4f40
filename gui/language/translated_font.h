#pragma once

#include <QFont>

// A language may need another font than the desktop's. Its translator names what differs, a line each; sizes
// are the theme's:
//     Family=Noto Sans Thai
//     Style=[fsBold]
QFont translated_font(QFont font, const QString &text);

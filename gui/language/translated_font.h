#pragma once

#include <QFont>

// A language may need another font than the desktop's. Its translator names what differs, a line each:
//     Family=Noto Sans Thai
//     Size=11
//     Style=[fsBold]
QFont translated_font(QFont font, const QString &text);

#pragma once

#include <QRect>
#include <QString>

#include <optional>

// "1,2,3,4": left, top, right and bottom, of which the last two lie just outside.
namespace TRectHelper {

QString ToString(const QRect &rect, QChar separator);
std::optional<QRect> FromString(QStringView text, QChar separator);

} // namespace TRectHelper

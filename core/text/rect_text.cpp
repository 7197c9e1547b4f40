/*
 * Writes a rectangle as four numbers and reads it back, converting between QRect's inclusive right
 * and bottom and the outer edges in the text.
 */
#include "core/text/rect_text.h"

#include <QStringList>

QString TRectHelper::ToString(const QRect &rect, QChar separator)
{
    QStringList edges;
    for (const int edge : {rect.left(), rect.top(), rect.right() + 1, rect.bottom() + 1})
        edges += QString::number(edge);
    return edges.join(separator);
}

std::optional<QRect> TRectHelper::FromString(QStringView text, QChar separator)
{
    QList<int> edges;
    for (const QStringView part : text.split(separator)) {
        bool is_number = false;
        edges += part.trimmed().toInt(&is_number);
        // INT_MIN is refused because taking 1 from it for the right or bottom edge would overflow.
        if (!is_number || edges.last() == INT_MIN)
            return std::nullopt;
    }
    if (edges.size() != 4)
        return std::nullopt;
    return QRect(QPoint(edges[0], edges[1]), QPoint(edges[2] - 1, edges[3] - 1));
}

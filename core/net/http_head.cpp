/*
 * Picks fields out of a raw head line by line; trimming also removes the carriage return left by
 * splitting at line feeds.
 */
#include "core/net/http_head.h"

QByteArrayList head_fields(const QByteArray &head, QByteArrayView name)
{
    QByteArrayList values;
    for (const QByteArray &line : head.split('\n'))
        if (const qsizetype colon = line.indexOf(':');
            colon > 0 && name.compare(line.first(colon), Qt::CaseInsensitive) == 0)
            values += line.sliced(colon + 1).trimmed();
    return values;
}

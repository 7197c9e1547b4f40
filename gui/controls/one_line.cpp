#include "gui/controls/one_line.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QString one_line(const QString &text)
{
    static const QRegularExpression turns(uR"([\x{202A}-\x{202E}\x{2066}-\x{2069}])"_s);
    static const QRegularExpression breaks(uR"([\p{Cc}\p{Zl}\p{Zp}]+)"_s);
    return QString(text).remove(turns).replace(breaks, u" "_s);
}

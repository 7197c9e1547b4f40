#include "core/text/align.h"

#include <algorithm>

namespace {

// The start of the pattern, whose unit `last` is repeated.
QString padding(const QString &pattern, qsizetype count, qsizetype last)
{
    return pattern.first(std::min(count, last + 1)).leftJustified(count, pattern[last]);
}

} // namespace

QString align_text(const QString &text, qsizetype width, TTextAlign align, const QString &fill)
{
    const qsizetype missing = width - text.size();
    if (missing <= 0 || fill.isEmpty())
        return text;

    QString reversed = fill;
    std::reverse(reversed.begin(), reversed.end());
    const qsizetype last = fill.size() - 1;
    switch (align) {
    case TTextAlign::TaLeft:
        return text + padding(fill, missing, last);
    case TTextAlign::TaRight:
        return padding(reversed, missing, last) + text;
    case TTextAlign::TaCenter:
        break;
    }
    const qsizetype before = missing / 2;
    return padding(fill, before, last / 2) + text + padding(reversed, missing - before, last);
}

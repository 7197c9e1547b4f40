/*
 * Lays a translator's few "name=value" lines over a given font. Lines with other names, or without
 * an equals sign, have no effect.
 */
#include "gui/language/translated_font.h"

#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

// Of the first line with that name; empty where there is none.
QString find_value(const QStringList &lines, QLatin1StringView name)
{
    // Cut at the first equals sign, so a value may hold more of them; " family = A=B" gives "A=B".
    for (const QString &line : lines)
        if (const qsizetype equal = line.indexOf(u'=');
            equal >= 0 && line.first(equal).trimmed().compare(name, Qt::CaseInsensitive) == 0)
            return line.sliced(equal + 1).trimmed();
    return {};
}

} // namespace

QFont translated_font(QFont font, const QString &text)
{
    const QStringList lines = text.split(u'\n');
    if (const QString family = find_value(lines, "Family"_L1); !family.isEmpty())
        font.setFamily(family);
    if (const QString style = find_value(lines, "Style"_L1); !style.isEmpty()) {
        // A style that is given sets all four traits: "[fsBold]" also turns italics off. An empty
        // one leaves the font's own.
        font.setBold(style.contains("fsBold"_L1));
        font.setItalic(style.contains("fsItalic"_L1));
        font.setUnderline(style.contains("fsUnderline"_L1));
        font.setStrikeOut(style.contains("fsStrikeOut"_L1));
    }
    return font;
}

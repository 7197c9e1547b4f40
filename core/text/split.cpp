/*
 * Trims, unquotes and splits text. trim_text only narrows the view, so its result lives no longer
 * than the caller's characters, while the other two give copies.
 */
#include "core/text/split.h"

QStringView trim_text(QStringView text)
{
    const auto is_blank = [](QChar unit) { return unit < u' ' || unit.isSpace(); };
    while (!text.isEmpty() && is_blank(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && is_blank(text.back()))
        text.chop(1);
    return text;
}

QString unquoted(QStringView text, QChar quote)
{
    // A single quote character is both start and end, so a pair needs two.
    if (text.size() < 2 || !text.startsWith(quote) || !text.endsWith(quote))
        return text.toString();
    // The text "a""b" in its quotes becomes a"b.
    return text.sliced(1, text.size() - 2).toString().replace(QString(2, quote), quote);
}

SplitText split_at_char(QStringView text, QChar separator, bool dequote)
{
    const qsizetype at = text.indexOf(separator);
    if (at < 0)
        return {QString(), text.toString(), false};
    const QStringView right = text.sliced(at + 1);
    return {trim_text(text.first(at)).toString(),
            dequote ? unquoted(trim_text(right), u'"') : right.toString(), true};
}

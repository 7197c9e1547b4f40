#include "core/text/split.h"

using namespace Qt::StringLiterals;

namespace {

QString without_quotes(QStringView text)
{
    text = text.trimmed();
    if (text.size() < 2 || !text.startsWith(u'"') || !text.endsWith(u'"'))
        return text.toString();
    return text.sliced(1, text.size() - 2).toString().replace(u"\"\""_s, u"\""_s);
}

} // namespace

SplitText split_at_char(QStringView text, QChar separator, bool dequote)
{
    const qsizetype at = text.indexOf(separator);
    if (at < 0)
        return {QString(), text.toString(), false};
    const QStringView right = text.sliced(at + 1);
    return {text.first(at).trimmed().toString(), dequote ? without_quotes(right) : right.toString(), true};
}

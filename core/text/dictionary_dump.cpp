#include "core/text/dictionary_dump.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

namespace {

QString value_text(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QString:
        return u" <string> = "_s + value.toString();
    case QMetaType::Bool:
        return u" <boolean> = %1"_s.arg(value.toBool() ? -1 : 0);
    case QMetaType::QByteArray:
        return u" <data> = "_s + QString::fromLatin1(value.toByteArray().toHex());
    case QMetaType::QDateTime:
        return u" <date> = %1 (UTC)"_s.arg(value.toDateTime().toUTC().toString(u"yyyy-MM-dd HH:mm:ss"));
    case QMetaType::QStringList:
    case QMetaType::QVariantList: {
        const QVariantList items = value.toList();
        const char *element = items.isEmpty() ? "QVariant" : items.first().typeName();
        return u" <array> of %1 %2 item(s)"_s.arg(items.size()).arg(QLatin1StringView(element));
    }
    case QMetaType::QVariantMap:
        return u" <dictionary> with %1 key(s)"_s.arg(value.toMap().size());
    default:
        if (value.canConvert<double>())
            return u" <number> = "_s + QString::number(value.toDouble(), 'f', 2);
        return u"<TypeID %1 - %2>"_s.arg(value.typeId()).arg(QLatin1StringView(value.typeName()));
    }
}

} // namespace

QStringList nsdictionary_dump(const QVariantMap &dictionary)
{
    QStringList lines{u"NSDictionary (%1 keys) to follow :"_s.arg(dictionary.size())};
    for (const auto &[key, value] : dictionary.asKeyValueRange())
        lines += key + value_text(value);
    return lines;
}

/*
 * Fills a log event with texts made from plain text or a dictionary, and puts a fault record into
 * words. Dictionary lines keep format and arguments apart, as the event's entries do.
 */
#include "core/log/event_texts.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// The type of the value picks the wording; a type without a case of its own is named by number and
// name, without its value.
TLogTextFormatEntry dictionary_line(const QString &key, const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QVariantList:
    case QMetaType::QStringList: {
        const QVariantList items = value.toList();
        // The type of the first item stands for the whole list, even a mixed one.
        return {u"%s :array of %d %s item(s)"_s,
                {key, items.size(), QString::fromLatin1(items.value(0).typeName())}};
    }
    case QMetaType::Bool:
        return {u"%s :boolean = %s"_s, {key, value.toBool() ? u"-1"_s : u"0"_s}};
    case QMetaType::QByteArray:
        return {u"%s :data = %s"_s, {key, QString::fromLatin1(value.toByteArray().toHex())}};
    case QMetaType::QDateTime:
        return {u"%s :date = %s (UTC)"_s, {key, value.toDateTime().toUTC().toString(u"yyyy-MM-dd HH:mm:ss")}};
    case QMetaType::QVariantMap:
        return {u"%s :dictionary with %d key(s)"_s, {key, value.toMap().size()}};
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Float:
    case QMetaType::Double:
        // Whole numbers go through double as well, so beyond 2^53 the last digits may change.
        return {u"%s :number = %f"_s, {key, value.toDouble()}};
    case QMetaType::QString:
        return {u"%s :string: = %s"_s, {key, value.toString()}};
    default:
        return {u"%s :(TypeID %d - %s)"_s, {key, value.typeId(), QString::fromLatin1(value.typeName())}};
    }
}

} // namespace

void setTextRemoveIndent(TLogEvent &event, const QString &text)
{
    // A match starts at the first visible character and runs to the line's end, so blank lines
    // give none and trailing blanks stay: "  a \r\n\n\tb" gives "a " and "b".
    static const QRegularExpression line(uR"(\S[^\r\n]*)"_s);
    event.texts.clear();
    for (const QRegularExpressionMatch &match : line.globalMatch(text))
        event.AddLogText(match.captured());
}

void add_dictionary(TLogEvent &event, const QVariantMap &dictionary)
{
    event.AddLogText(u"NSDictionary (%d keys) to follow :"_s, dictionary.size());
    // The map hands out its keys in sorted order, so equal dictionaries give equal lines.
    for (const auto &[key, value] : dictionary.asKeyValueRange())
        event.texts += dictionary_line(key, value);
}

QString exception_record_text(const TExceptionRecord &record)
{
    // The address is widened to 64 bits to fit %llX on any platform. The code is padded to eight
    // digits: 5 shows as 0x00000005h.
    return QString::asprintf("Exception:code=0x%08Xh,flags=%u,address=0x%llXh,nb_parameters=%u", record.code,
                             record.flags, quint64(record.address), record.parameter_count);
}

/*
 * Translates between enumeration values and their described names by searching the enumerators in
 * order of declaration, so the first match wins. Sets are handled as 64 bits, with an enumerator's
 * value as the position of its bit.
 */
#include "core/types/enum_names.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

std::optional<qint64> value_by_part(const TypeInfo &enumeration, QStringView part)
{
    for (const EnumeratorInfo &known : enumeration.enumerators)
        if (known.name.contains(part, Qt::CaseInsensitive))
            return known.value;
    return std::nullopt;
}

} // namespace

QLatin1StringView enum_value_to_name(const TypeInfo &enumeration, qint64 value)
{
    for (const EnumeratorInfo &known : enumeration.enumerators)
        if (known.value == value)
            return known.name;
    return {};
}

std::optional<qint64> enum_name_to_value(const TypeInfo &enumeration, QStringView name)
{
    for (const EnumeratorInfo &known : enumeration.enumerators)
        if (known.name.compare(name, Qt::CaseInsensitive) == 0)
            return known.value;
    return std::nullopt;
}

QStringList set_member_names(const TypeInfo &enumeration, quint64 members)
{
    QStringList names;
    // A set bit without an enumerator is passed over. The shift needs values from 0 to 63, which
    // EnumSet asserts.
    for (const EnumeratorInfo &known : enumeration.enumerators)
        if (members >> known.value & 1)
            names += known.name;
    return names;
}

bool text_to_set(const TypeInfo &enumeration, quint64 &members, QStringView text)
{
    static const QRegularExpression separators(u"[][, \\t\\r\\n]+"_s);
    bool all_known = true;
    // Brackets, commas and blanks all separate, and empty parts are dropped, so "[]" names nothing
    // and gives true.
    for (const QString &part : text.toString().split(separators, Qt::SkipEmptyParts)) {
        // The whole name first: "lk_info" must not find "lk_info_details".
        std::optional<qint64> value = enum_name_to_value(enumeration, part);
        if (!value)
            value = value_by_part(enumeration, part);
        // Bits are only added: a text that names the value 2 turns members from 0b001 into 0b101.
        if (value)
            members |= quint64(1) << *value;
        else
            all_known = false;
    }
    return all_known;
}

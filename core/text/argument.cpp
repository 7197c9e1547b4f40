#include "core/text/argument.h"

#include "core/text/format.h"

#include <iterator>

using namespace Qt::StringLiterals;

namespace {

constexpr QLatin1StringView labels[] = {
    "Integer"_L1,   "Boolean"_L1, "Ansichar"_L1,  "Extended"_L1,   "ShortString"_L1, "Pointer"_L1,
    "PAnsichar"_L1, "Tobject"_L1, "TClass"_L1,    "Widechar"_L1,   "PWidechar"_L1,   "Ansistring"_L1,
    "Currency"_L1,  "Variant"_L1, "Interface"_L1, "Widestring"_L1, "Int64"_L1,       "Widestring"_L1,
};

QString hexadecimal(quint64 number, int digits)
{
    return u"%1"_s.arg(number, digits, 16, QChar(u'0')).toUpper();
}

QString value_text(const TVarRec &argument)
{
    QString plain = format_tolerant(u"%s", {argument});
    switch (argument.kind) {
    case TVarRecKind::Integer:
    case TVarRecKind::Int64:
    case TVarRecKind::Extended:
    case TVarRecKind::Currency:
    case TVarRecKind::Variant:
        return plain;
    case TVarRecKind::Boolean:
        return std::get<qint64>(argument.value) ? u"-1"_s : u"0"_s;
    case TVarRecKind::AnsiChar:
        return u"\"%1\" (#$%2)"_s.arg(plain, hexadecimal(plain.front().unicode(), 2));
    case TVarRecKind::WideChar:
        return u"\"%1\" (#$%2)"_s.arg(plain, hexadecimal(plain.front().unicode(), 4));
    case TVarRecKind::Pointer:
    case TVarRecKind::Object:
    case TVarRecKind::Class:
    case TVarRecKind::Interface:
        return u'$' + hexadecimal(quint64(std::get<qint64>(argument.value)), 32);
    default:
        return u'"' + plain + u'"';
    }
}

} // namespace

QString varrec_to_text(const TVarRec &argument)
{
    const auto kind = std::size_t(argument.kind);
    if (kind >= std::size(labels))
        return u"unknow type (%1) data = $%2"_s.arg(kind).arg(
            hexadecimal(quint64(std::get<qint64>(argument.value)), 32));
    return labels[kind] + u" = "_s + value_text(argument);
}

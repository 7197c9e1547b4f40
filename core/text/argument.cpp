#include "core/text/argument.h"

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

QString text_of(const TVarRec &argument)
{
    const auto *bytes = std::get_if<QByteArray>(&argument.value);
    return bytes ? QString::fromUtf8(*bytes) : std::get<QString>(argument.value);
}

QString value_text(const TVarRec &argument)
{
    const auto number = [&] { return std::get<qint64>(argument.value); };
    const auto character = [](char16_t unit, int digits) {
        return u"\"%1\" (#$%2)"_s.arg(QChar(unit), hexadecimal(unit, digits));
    };
    switch (argument.kind) {
    case TVarRecKind::Integer:
    case TVarRecKind::Int64:
        return QString::number(number());
    case TVarRecKind::Extended:
        return QString::number(double(std::get<long double>(argument.value)), 'g', 15);
    case TVarRecKind::Currency:
        return QString::number(double(number()) / 10000, 'g', 15);
    case TVarRecKind::Variant:
        return text_of(argument);
    case TVarRecKind::Boolean:
        return number() ? u"-1"_s : u"0"_s;
    case TVarRecKind::AnsiChar:
        return character(uchar(number()), 2);
    case TVarRecKind::WideChar:
        return character(char16_t(number()), 4);
    case TVarRecKind::Pointer:
    case TVarRecKind::Object:
    case TVarRecKind::Class:
    case TVarRecKind::Interface:
        return u'$' + hexadecimal(quint64(number()), 32);
    default:
        return u'"' + text_of(argument) + u'"';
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

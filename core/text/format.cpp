#include "core/text/format.h"

#include <QLocale>

#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;

namespace {

// Format texts come from outside: none may ask for more blanks or zeros than this.
constexpr int most_padding = 255;
// None may go back to an earlier argument more often than this, or it makes gigabytes of a few kilobytes.
constexpr int most_returns = 16;

bool take(QStringView &format, QChar unit)
{
    if (!format.startsWith(unit))
        return false;
    format = format.sliced(1);
    return true;
}

std::optional<int> take_number(QStringView &format)
{
    const auto is_digit = [](QChar unit) { return unit >= u'0' && unit <= u'9'; };
    const auto *end = std::find_if_not(format.begin(), format.end(), is_digit);
    const QStringView digits(format.begin(), end);
    if (digits.isEmpty())
        return std::nullopt;
    format = format.sliced(digits.size());
    bool fits = false;
    const int number = digits.toInt(&fits);
    return fits ? number : std::numeric_limits<int>::max();
}

// The arguments in order, unless an index says otherwise.
struct Arguments {
    const TVarRecArray &list;
    qsizetype next = 0;
    int returns = 0;

    void go_to(qsizetype index) { next = index < next && ++returns > most_returns ? list.size() : index; }

    const TVarRec *take()
    {
        const qsizetype index = next++;
        return index < list.size() ? &list[index] : nullptr;
    }
};

std::optional<qint64> integer_of(const TVarRec &argument)
{
    if (argument.kind != TVarRecKind::Integer && argument.kind != TVarRecKind::Int64)
        return std::nullopt;
    return std::get<qint64>(argument.value);
}

// A width or a precision; false where * finds no whole number.
bool take_length(QStringView &format, Arguments &arguments, std::optional<int> &length)
{
    if (!take(format, u'*')) {
        length = take_number(format);
        return true;
    }
    const TVarRec *argument = arguments.take();
    const std::optional<qint64> number = argument ? integer_of(*argument) : std::nullopt;
    if (number)
        length = int(std::clamp<qint64>(*number, 0, std::numeric_limits<int>::max()));
    return number.has_value();
}

std::optional<double> float_of(const TVarRec &argument)
{
    if (argument.kind == TVarRecKind::Currency)
        return double(std::get<qint64>(argument.value)) / 10000;
    if (const auto *number = std::get_if<long double>(&argument.value))
        return double(*number);
    return std::nullopt;
}

bool is_address(const TVarRec &argument)
{
    return argument.kind == TVarRecKind::Pointer || argument.kind == TVarRecKind::Object ||
           argument.kind == TVarRecKind::Class || argument.kind == TVarRecKind::Interface;
}

bool is_text(const TVarRec &argument)
{
    return argument.kind == TVarRecKind::AnsiChar || argument.kind == TVarRecKind::WideChar ||
           std::holds_alternative<QByteArray>(argument.value) ||
           std::holds_alternative<QString>(argument.value);
}

// Only the separators follow the user's locale: the digits stay 0 to 9, like those of whole numbers.
QString float_text(double number, char form, int precision, bool grouped = false)
{
    QLocale plain = QLocale::c();
    plain.setNumberOptions(grouped ? QLocale::DefaultNumberOptions : QLocale::OmitGroupSeparator);
    const QLocale user;
    QString text;
    for (QChar unit : plain.toString(number, form, precision)) {
        if (unit == u'.')
            text += user.decimalPoint();
        else if (unit == u',')
            text += user.groupSeparator();
        else
            text += unit;
    }
    return text;
}

QString plain_text(const TVarRec &argument)
{
    if (const auto *text = std::get_if<QString>(&argument.value))
        return *text;
    if (const auto *bytes = std::get_if<QByteArray>(&argument.value))
        return QString::fromUtf8(*bytes);
    if (const auto number = float_of(argument))
        return float_text(*number, 'g', 15);

    const qint64 number = std::get<qint64>(argument.value);
    if (is_address(argument))
        return u"%1"_s.arg(quint64(number), 16, 16, QChar(u'0')).toUpper();
    switch (argument.kind) {
    case TVarRecKind::Boolean:
        return number ? u"True"_s : u"False"_s;
    case TVarRecKind::AnsiChar:
        return QChar::fromLatin1(char(number));
    case TVarRecKind::WideChar:
        return QChar(char16_t(number));
    default:
        return QString::number(number);
    }
}

std::optional<QString> integer_text(char16_t letter, std::optional<int> precision, const TVarRec &argument)
{
    const auto number = integer_of(argument);
    if (!number)
        return std::nullopt;
    const bool negative = letter == u'd' && *number < 0;
    quint64 magnitude = negative ? 0 - quint64(*number) : quint64(*number);
    if (argument.kind == TVarRecKind::Integer)
        magnitude = quint32(magnitude);
    QString digits = QString::number(magnitude, letter == u'x' ? 16 : 10);
    if (letter == u'x')
        digits = std::move(digits).toUpper();
    if (precision)
        digits = digits.rightJustified(std::min(*precision, most_padding), u'0');
    return negative ? u'-' + digits : digits;
}

std::optional<QString> apply(char16_t letter, std::optional<int> precision, const TVarRec &argument)
{
    const auto number = float_of(argument);
    const auto decimals = [&](int usual) { return std::min(precision.value_or(usual), most_padding); };
    switch (letter) {
    case u'd':
    case u'u':
    case u'x':
        return integer_text(letter, precision, argument);
    case u's':
        if (is_text(argument))
            return plain_text(argument).left(precision.value_or(-1));
        break;
    case u'p':
        if (is_address(argument))
            return plain_text(argument);
        break;
    case u'f':
    case u'n':
        if (number)
            return float_text(*number, 'f', decimals(2), letter == u'n');
        break;
    case u'e':
    case u'g':
        if (number)
            return float_text(*number, char(letter), decimals(15));
        break;
    case u'm':
        if (number)
            return QLocale().toCurrencyString(*number, QString(), decimals(-1));
        break;
    default:
        break;
    }
    return std::nullopt;
}

} // namespace

std::optional<QString> format_text(QStringView format, const TVarRecArray &arguments)
{
    QString text;
    text.reserve(format.size() * 2);
    Arguments pending{arguments};
    for (;;) {
        const qsizetype plain = format.indexOf(u'%');
        text += plain < 0 ? format : format.first(plain);
        if (plain < 0)
            return text;
        format = format.sliced(plain + 1);
        if (take(format, u'%')) {
            text += u'%';
            continue;
        }

        // An index and a width both begin with digits.
        std::optional<int> width = take_number(format);
        if (take(format, u':')) {
            pending.go_to(width.value_or(0));
            width.reset();
        }
        const bool to_the_left = !width && take(format, u'-');
        std::optional<int> precision;
        if ((!width && !take_length(format, pending, width)) ||
            (take(format, u'.') && !take_length(format, pending, precision)) || format.isEmpty())
            return std::nullopt;

        const char16_t letter = format.front().toLower().unicode();
        format = format.sliced(1);
        const TVarRec *argument = pending.take();
        const std::optional<QString> value = argument ? apply(letter, precision, *argument) : std::nullopt;
        if (!value)
            return std::nullopt;
        const int least = std::min(width.value_or(0), most_padding);
        text += to_the_left ? value->leftJustified(least) : value->rightJustified(least);
    }
}

QString format_tolerant(QStringView format, const TVarRecArray &arguments)
{
    QString text;
    Arguments pending{arguments};
    while (!format.isEmpty()) {
        const QChar unit = format.front();
        format = format.sliced(1);
        if (unit != u'%') {
            text += unit;
            continue;
        }

        const std::optional<int> index = take_number(format);
        if (take(format, u':'))
            pending.go_to(index.value_or(0));
        while (!format.isEmpty() && u"-.0123456789:*"_s.contains(format.front())) {
            if (take(format, u'*'))
                pending.take();
            else
                format = format.sliced(1);
        }
        if (take(format, u'%')) {
            text += unit;
            continue;
        }
        const TVarRec *argument = pending.take();
        text += argument ? plain_text(*argument) : u"[arg. out of range]"_s;
        format = format.sliced(std::min<qsizetype>(1, format.size()));
    }
    return text;
}

QString format_safe(QStringView format, const TVarRecArray &arguments)
{
    const std::optional<QString> text = format_text(format, arguments);
    return text ? *text : format_tolerant(format, arguments);
}

/*
 * Decodes textual conditions and tests living objects against them. decode_filter() splits a line
 * into its parts, passes() settles what the object's name decides and reads the property, and
 * match() picks a comparison by the type of the value. The comparisons end in holds(), which maps
 * an operator to an ordering.
 */
#include "gui/language/capture_filter.h"

#include "core/text/split.h"

#include <QRegularExpression>
#include <QVariant>

#include <compare>

using namespace Qt::StringLiterals;
using enum EFilterOperator;

namespace {

// A comparison with NaN is unordered: only op_different holds then.
bool holds(EFilterOperator oper, std::partial_ordering order)
{
    switch (oper) {
    case op_equal:
        return order == 0;
    case op_different:
        return order != 0;
    case op_inferior:
        return order < 0;
    case op_superior:
        return order > 0;
    case op_infequal:
        return order <= 0;
    case op_supequal:
        return order >= 0;
    }
    return false;
}

bool match_ordinal(EFilterOperator oper, qint64 ordinal, const QString &wanted)
{
    // The words compare truth, not size: 2 equals "True". Less and greater make no sense for them
    // and fail.
    if (const QString word = wanted.toLower(); word == "true"_L1 || word == "false"_L1)
        return (oper == op_equal || oper == op_different) &&
               holds(oper, (ordinal != 0) <=> (word == "true"_L1));
    bool is_number = false;
    const qint64 number = wanted.toLongLong(&is_number);
    return is_number && holds(oper, ordinal <=> number);
}

} // namespace

std::optional<TfilterRec> TfilterRec::decode_filter(const QString &line)
{
    static const QRegularExpression form(uR"(^(!*)(\w*)\.(\w*)[ \t]?([!<=>]+)[ \t]?(.*)$)"_s);
    static const QHash<QString, EFilterOperator> operators = {
        {u"="_s, op_equal},    {u"<>"_s, op_different}, {u"!="_s, op_different}, {u"<"_s, op_inferior},
        {u">"_s, op_superior}, {u"<="_s, op_infequal},  {u">="_s, op_supequal}};
    const QRegularExpressionMatch parts = form.match(line);
    // A line that doesn't fit the form has an empty operator here, so this also turns it away,
    // like "=>", which fits but isn't in the table.
    if (!operators.contains(parts.captured(4)))
        return {};
    // Exclamation marks cancel in pairs: "!!" is no negation.
    return TfilterRec{parts.capturedLength(1) % 2 == 1, parts.captured(2), parts.captured(3),
                      operators[parts.captured(4)], parts.captured(5)};
}

bool TfilterRec::passes(const QObject &object) const
{
    // "!name.=" shuts out the object of that name. With a property, "!name.readOnly=True", that
    // object is exempt from the condition, and others must meet it.
    if (neg && !comp_name.isEmpty() && comp_name.compare(object.objectName(), Qt::CaseInsensitive) == 0)
        return !prop_name.isEmpty();
    if (prop_name.isEmpty())
        return true;
    const QVariant value = object.property(prop_name.toLatin1().constData());
    return value.isValid() && match(value);
}

bool TfilterRec::match(const QVariant &value) const
{
    switch (value.typeId()) {
    case QMetaType::QString:
    case QMetaType::QChar:
    case QMetaType::QByteArray:
        return holds(comp_oper,
                     value.toString().compare(split_at_char(u'=' + comp_value, u'=', true).right) <=> 0);
    case QMetaType::Double:
    case QMetaType::Float: {
        bool is_number = false;
        const double number = comp_value.toDouble(&is_number);
        return is_number && holds(comp_oper, value.toDouble() <=> number);
    }
    default:
        // A value that can't become a number can't be compared, and passes.
        return !value.canConvert<qint64>() || match_ordinal(comp_oper, value.toLongLong(), comp_value);
    }
}

#pragma once

#include <QString>

#include <optional>

class QObject;
class QVariant;

enum class EFilterOperator { op_equal, op_different, op_inferior, op_superior, op_infequal, op_supequal };

// A condition on an object: ".readOnly=True", or "!name.=" for every object but the one of that name.
struct TfilterRec {
    bool neg = false;
    QString comp_name = {};
    QString prop_name = {};
    EFilterOperator comp_oper = EFilterOperator::op_equal;
    QString comp_value = {};

    static std::optional<TfilterRec> decode_filter(const QString &line);

    bool passes(const QObject &object) const;
    // False too where the operator doesn't suit the value.
    bool match(const QVariant &value) const;
};

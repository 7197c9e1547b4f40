#include "core/settings/option_choices.h"

#include "core/text/split.h"
#include "core/types/value_json.h"

#include <QJsonArray>

#include <algorithm>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

QJsonObject choice_to_json(const QString &name, const TValue &value, const QString &help,
                           qsizetype order = -1)
{
    return {{u"choice_name"_s, name},
            {u"choice_help"_s, help},
            {u"choice_order"_s, order},
            {u"choice_locale"_s, QString()},
            {u"value"_s, tvalue_to_json(value, true)}};
}

std::optional<TOptionChoice> choice_from_json(const QJsonValue &json, const TypeInfo &type)
{
    TValue value(type, nullptr);
    if (!tvalue_from_json(value, json["value"_L1].toObject()))
        return std::nullopt;
    return TOptionChoice(value, json["choice_name"_L1].toString(), json["choice_help"_L1].toString());
}

std::optional<SettingLimit> limit_from_json(const QJsonValue &json)
{
    const std::optional<TOptionChoice> limit = choice_from_json(json, type_info<double>());
    return limit ? std::optional(SettingLimit{*limit->value.get<double>(), limit->hint}) : std::nullopt;
}

template <class Fits>
const TOptionChoice *find_choice(const QList<TOptionChoice> &choices, Fits fits)
{
    const auto found = std::ranges::find_if(choices, fits);
    return found == choices.end() ? nullptr : &*found;
}

} // namespace

QString choice_name(const TOptionChoice &choice)
{
    if (const QString *text = choice.value.get<QString>())
        return *text;
    const TypeInfo &type = *choice.value.type();
    for (const EnumeratorInfo &enumerator : type.enumerators)
        if (enumerator.value == type.ordinal(choice.value.data()))
            return enumerator.name;
    return tvalue_to_text(choice.value);
}

QList<TOptionChoice> init_enum(const TypeInfo &type, const QStringList &value_help)
{
    QList<TOptionChoice> choices;
    for (const EnumeratorInfo &enumerator : type.enumerators) {
        TValue value(type, nullptr);
        type.set_ordinal(value.data(), enumerator.value);
        choices.append(TOptionChoice(value, enumerator.name, value_help.value(choices.size())));
    }
    return choices;
}

QList<TOptionChoice> init_namevalue(const QStringList &values, const QStringList &help_strings)
{
    QList<TOptionChoice> choices;
    for (const QString &entry : values) {
        // Without a name, all of it is the caption.
        const QString named = entry.indexOf(u'=') > 0 ? entry : u'=' + entry;
        const SplitText parts = split_at_char(named, u'=', true);
        choices.append(TOptionChoice(parts.left.isEmpty() ? parts.right : parts.left, parts.right, {}));
    }
    qsizetype next = 0;
    for (const QString &entry : help_strings) {
        if (next == choices.size())
            break;
        const SplitText parts = split_at_char(entry, u'=', true);
        if (parts.found) {
            const TOptionChoice *named = find_choice_by_name(choices, parts.left);
            if (!named)
                throw std::invalid_argument(
                    u"unable to map \"%1\" to existing value name"_s.arg(entry).toStdString());
            next = named - choices.constData();
        }
        choices[next++].hint = parts.found ? parts.right : entry;
    }
    return choices;
}

const TOptionChoice *find_choice_by_name(const QList<TOptionChoice> &choices, QStringView name,
                                         Qt::CaseSensitivity letters)
{
    return find_choice(
        choices, [&](const TOptionChoice &one) { return choice_name(one).compare(name, letters) == 0; });
}

const TOptionChoice *find_choice_by_value(const QList<TOptionChoice> &choices, const TValue &value)
{
    return find_choice(choices,
                       [&](const TOptionChoice &one) { return tvalue_equals(one.value, value, false); });
}

QJsonObject preset_to_json(const SettingDescription &setting)
{
    QJsonObject json{{u"default"_s, choice_to_json(u"default"_s, setting.default_value, {})}};
    QJsonArray list;
    for (const TOptionChoice &choice : setting.choices)
        list.append(choice_to_json(choice_name(choice), choice.value, choice.hint, list.size()));
    if (!list.isEmpty()) {
        json["unit_name"_L1] = setting.key;
        json["own_choices"_L1] = QJsonObject{{u"unit_name"_s, setting.key}, {u"list"_s, list}};
    }
    if (setting.limits) {
        const auto &[minimum, maximum] = *setting.limits;
        json["min"_L1] = choice_to_json(u"min"_s, TValue(minimum.value), minimum.hint);
        json["max"_L1] = choice_to_json(u"max"_s, TValue(maximum.value), maximum.hint);
    }
    return json;
}

bool preset_from_json(SettingDescription &setting, const QJsonObject &json)
{
    SettingDescription read = setting;
    const TypeInfo &type = *setting.default_value.type();
    if (json.contains("own_choices"_L1))
        read.choices.clear();
    for (const QJsonValue stored : json["own_choices"_L1]["list"_L1].toArray()) {
        const std::optional<TOptionChoice> choice =
            choice_from_json(stored, type.is_array() ? *type.element : type);
        if (!choice)
            return false;
        read.choices.append(*choice);
    }
    if (json.contains("default"_L1) &&
        !tvalue_from_json(read.default_value, json["default"_L1]["value"_L1].toObject()))
        return false;
    if (json.contains("min"_L1) || json.contains("max"_L1)) {
        const auto minimum = limit_from_json(json["min"_L1]);
        const auto maximum = limit_from_json(json["max"_L1]);
        if (!minimum || !maximum)
            return false;
        read.limits = {*minimum, *maximum};
    }
    setting = read;
    return true;
}

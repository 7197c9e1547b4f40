#include "core/settings/option_choices.h"

#include "core/locale/locale_item.h"
#include "core/text/split.h"
#include "core/types/value_json.h"

#include <QJsonArray>

#include <algorithm>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

QJsonObject named_to_json(const QString &name, const TValue &value, const QString &help)
{
    TOptionChoice choice(value, {}, help);
    choice.name = name;
    return choice_to_json(choice);
}

// One that the JSON lacks stays as it was.
std::optional<SettingLimit> limit_from_json(const QJsonValue &json, const SettingLimit *former)
{
    if (json.isUndefined() && former)
        return *former;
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
    if (!choice.name.isEmpty() || choice.value.is_empty())
        return choice.name;
    if (const QString *text = choice.value.get<QString>())
        return *text;
    const TypeInfo &type = *choice.value.type();
    for (const EnumeratorInfo &enumerator : type.enumerators)
        if (enumerator.value == type.ordinal(choice.value.data()))
            return enumerator.name;
    return tvalue_to_text(choice.value);
}

QString choice_id(const TOptionChoice &choice)
{
    const QString name = choice_name(choice);
    return (choice.locale.isEmpty() || choice.locale == name ? name : name + u'@' + choice.locale).toLower();
}

QString choice_help(const TOptionChoice &choice)
{
    return choice.help.isEmpty() ? choice.hint : choice.help;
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

QList<TOptionChoice> build_localelist(const QList<const TLocaleItem *> &locales)
{
    QList<TOptionChoice> choices;
    for (const TLocaleItem *locale : locales) {
        const QString code = locale->language_code();
        choices.emplace_back(code, code + " - "_L1 + locale->display_loc(), QString()).locale = code;
    }
    return choices;
}

qsizetype init_help(QList<TOptionChoice> &choices, const QStringList &help_strings)
{
    const qsizetype count = std::min(choices.size(), help_strings.size());
    for (qsizetype index = 0; index < count; ++index)
        choices[index].help = help_strings[index];
    return count;
}

void build_choicelist(SettingDescription &setting, const QStringList &values, const QStringList &help_strings)
{
    setting.choices = init_namevalue(values, help_strings);
    const auto include = [&choices = setting.choices](const QString &name, const TValue &value,
                                                      const QString &help) {
        const TOptionChoice *found = find_choice_by_value(choices, value);
        if (!found)
            choices.emplace_back(value, name, help).name = name;
        else if (found->hint.isEmpty())
            choices[found - choices.constData()].hint = help;
    };
    if (!setting.default_value.is_empty() && !setting.default_value.is_array())
        include(u"default"_s, setting.default_value, {});
    if (setting.limits) {
        include(u"min"_s, TValue(setting.limits->minimum.value), setting.limits->minimum.hint);
        include(u"max"_s, TValue(setting.limits->maximum.value), setting.limits->maximum.hint);
    }
}

const TOptionChoice *find_choice_by_id(const QList<TOptionChoice> &choices, const QString &id)
{
    return find_choice(choices, [&](const TOptionChoice &one) { return choice_id(one) == id.toLower(); });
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

QJsonObject choice_to_json(const TOptionChoice &choice, qsizetype order)
{
    return {{u"choice_name"_s, choice_name(choice)},
            {u"choice_help"_s, choice_help(choice)},
            {u"choice_order"_s, order},
            {u"choice_locale"_s, choice.locale},
            {u"value"_s, tvalue_to_json(choice.value, true)}};
}

std::optional<TOptionChoice> choice_from_json(const QJsonValue &json, const TypeInfo &type)
{
    TValue value(type, nullptr);
    if (!tvalue_from_json(value, json["value"_L1].toObject()))
        return std::nullopt;
    TOptionChoice choice(value, json["choice_name"_L1].toString(), json["choice_help"_L1].toString());
    choice.name = choice.title;
    choice.locale = json["choice_locale"_L1].toString();
    return choice;
}

QJsonObject choices_to_json(const QString &unit_name, const QList<TOptionChoice> &choices)
{
    QJsonArray list;
    for (const TOptionChoice &choice : choices)
        list.append(choice_to_json(choice, list.size()));
    return {{u"unit_name"_s, unit_name}, {u"list"_s, list}};
}

std::optional<QList<TOptionChoice>> choices_from_json(const QJsonValue &json, const TypeInfo &type)
{
    QList<TOptionChoice> choices;
    for (const QJsonValue stored : json["list"_L1].toArray()) {
        const std::optional<TOptionChoice> choice = choice_from_json(stored, type);
        if (!choice)
            return std::nullopt;
        choices.append(*choice);
    }
    return choices;
}

QJsonObject preset_to_json(const SettingDescription &setting)
{
    QJsonObject json{{u"default"_s, named_to_json(u"default"_s, setting.default_value, {})}};
    if (!setting.choices.isEmpty()) {
        json["unit_name"_L1] = setting.key;
        json["own_choices"_L1] = choices_to_json(setting.key, setting.choices);
    }
    if (setting.limits) {
        const auto &[minimum, maximum] = *setting.limits;
        json["min"_L1] = named_to_json(u"min"_s, TValue(minimum.value), minimum.hint);
        json["max"_L1] = named_to_json(u"max"_s, TValue(maximum.value), maximum.hint);
    }
    return json;
}

bool preset_from_json(SettingDescription &setting, const QJsonObject &json)
{
    SettingDescription read = setting;
    const TypeInfo &type = *setting.default_value.type();
    if (json.contains("own_choices"_L1)) {
        const auto choices =
            choices_from_json(json["own_choices"_L1], type.is_array() ? *type.element : type);
        if (!choices)
            return false;
        read.choices = *choices;
    }
    if (json.contains("default"_L1) &&
        !tvalue_from_json(read.default_value, json["default"_L1]["value"_L1].toObject()))
        return false;
    if (json.contains("min"_L1) || json.contains("max"_L1)) {
        const auto minimum = limit_from_json(json["min"_L1], read.limits ? &read.limits->minimum : nullptr);
        const auto maximum = limit_from_json(json["max"_L1], read.limits ? &read.limits->maximum : nullptr);
        if (!minimum || !maximum)
            return false;
        read.limits = {*minimum, *maximum};
    }
    setting = read;
    return true;
}

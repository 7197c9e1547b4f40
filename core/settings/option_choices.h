#pragma once

#include "core/settings/setting_description.h"

#include <QJsonObject>
#include <QStringList>

class TLocaleItem;

// Making, finding and storing the choices of a setting. Their order is that of the list.

// Unless it has one of its own, the name of its enumeration value, or else its value as a text.
QString choice_name(const TOptionChoice &choice);
// That in small letters, and with a locale that is not its name "name@locale".
QString choice_id(const TOptionChoice &choice);
QString choice_help(const TOptionChoice &choice);

// One choice for each value of an enumeration; none for another type.
QList<TOptionChoice> init_enum(const TypeInfo &type, const QStringList &value_help = {});
// From texts like "name=Caption". A help text is for the next choice, or names its own in the same way; one
// that names none throws std::invalid_argument.
QList<TOptionChoice> init_namevalue(const QStringList &values, const QStringList &help_strings = {});
// "fr - français" for each, with the code as its value.
QList<TOptionChoice> build_localelist(const QList<const TLocaleItem *> &locales);
// Gives them their help texts, in order, for as long as both last. Says how many.
qsizetype init_help(QList<TOptionChoice> &choices, const QStringList &help_strings);
// Gives a setting choices as init_namevalue makes them. Its default and its limits are among them.
void build_choicelist(SettingDescription &setting, const QStringList &values,
                      const QStringList &help_strings = {});

// The first that fits, or null.
const TOptionChoice *find_choice_by_id(const QList<TOptionChoice> &choices, const QString &id);
const TOptionChoice *find_choice_by_name(const QList<TOptionChoice> &choices, QStringView name,
                                         Qt::CaseSensitivity letters = Qt::CaseSensitive);
const TOptionChoice *find_choice_by_value(const QList<TOptionChoice> &choices, const TValue &value);

// Captions are not stored: the names stand in for them. Reading gives nothing when a value is not of that
// type.
QJsonObject choice_to_json(const TOptionChoice &choice, qsizetype order = -1);
std::optional<TOptionChoice> choice_from_json(const QJsonValue &json, const TypeInfo &type);
QJsonObject choices_to_json(const QString &unit_name, const QList<TOptionChoice> &choices);
std::optional<QList<TOptionChoice>> choices_from_json(const QJsonValue &json, const TypeInfo &type);

// A setting's choices, default and limits.
QJsonObject preset_to_json(const SettingDescription &setting);
// Into a setting whose default has its type; what the JSON lacks stays. False, and nothing changes, when a
// value can't be read.
bool preset_from_json(SettingDescription &setting, const QJsonObject &json);

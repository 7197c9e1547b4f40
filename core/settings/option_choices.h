#pragma once

#include "core/settings/setting_description.h"

#include <QJsonObject>
#include <QStringList>

// Making, finding and storing the choices of a setting. Their order is that of the list.

// The name of its enumeration value, or else its value as a text.
QString choice_name(const TOptionChoice &choice);

// One choice for each value of an enumeration; none for another type.
QList<TOptionChoice> init_enum(const TypeInfo &type, const QStringList &value_help = {});
// From texts like "name=Caption". A help text is for the next choice, or names its own in the same way; one
// that names none throws std::invalid_argument.
QList<TOptionChoice> init_namevalue(const QStringList &values, const QStringList &help_strings = {});

// The first that fits, or null. A choice's id is its name in any case.
const TOptionChoice *find_choice_by_name(const QList<TOptionChoice> &choices, QStringView name,
                                         Qt::CaseSensitivity letters = Qt::CaseSensitive);
const TOptionChoice *find_choice_by_value(const QList<TOptionChoice> &choices, const TValue &value);

// A setting's choices, default and limits. Captions are not stored: the names stand in for them.
QJsonObject preset_to_json(const SettingDescription &setting);
// Into a setting whose default has its type; what the JSON lacks stays. False, and nothing changes, when a
// value can't be read.
bool preset_from_json(SettingDescription &setting, const QJsonObject &json);

#pragma once

#include "core/settings/app_settings.h"

// Settings as the fields of a described record. Each of these throws std::invalid_argument for another value.

// One setting for each field, named by the prefix and the field; a record in it gives those of its own
// fields. An enumeration offers its values, and its default has to be one of them. The help texts are the
// hints of the record's own fields, up to the first empty one.
std::vector<SettingDescription> add_record(const QByteArray &field_prefix, const TValue &default_values,
                                           QStringList help_strings = {});

// For the fields that are named as a setting is. Both say how many there were: fields filled, settings
// changed.
int update_record(const TAppSettings &settings, TValue &record);
int commit_record(TAppSettings &settings, const TValue &record);

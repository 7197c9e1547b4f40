#pragma once

#include "core/types/value.h"

#include <QJsonObject>

// Typed values as JSON, the form in which the settings file keeps them: "v" is the value, "tk" its kind, and
// arrays and records add what is needed to recognise them. Enumerations and sets are numbers.

QJsonObject tvalue_to_json(const TValue &value, bool with_type);

// Reads into a value that already has its type. False where the JSON does not fit it or only a part could be
// read: a list then ends before the first item that failed, a record keeps its value in the fields that did.
// A value without a type takes a text, and an address nothing but null.
bool tvalue_from_json(TValue &value, const QJsonObject &json);

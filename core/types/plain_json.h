#pragma once

#include "core/types/type_info.h"

#include <QJsonObject>

// Records as plain JSON, the way outside programs and the files of a download have them: each described field
// is the member of its name, and an enumeration value is its name. Null and odd members read as empty values;
// a field without a member stays as it is.

void read_fields(const QJsonObject &json, const TypeInfo &type, void *record);
void write_fields(QJsonObject &json, const TypeInfo &type, const void *record);

template <class T>
void read_fields(const QJsonObject &json, T &record)
{
    read_fields(json, type_info<T>(), &record);
}

template <class T>
void write_fields(QJsonObject &json, const T &record)
{
    write_fields(json, type_info<T>(), &record);
}

template <class T>
QJsonObject fields_as_json(const T &record)
{
    QJsonObject json;
    write_fields(json, record);
    return json;
}

#pragma once

#include "core/log/log_group.h"
#include "core/log/log_search.h"

class QJsonObject;

// A log as a row of JSON objects, one for each event, named by its class:
// {"TLogRoot":{...}}{"TLogEvent":{...}}

bool begins_as_json_log(QByteArrayView start);

QByteArray save_json_log(const TLogGroup &group);
// Nothing for what is no such log; of a damaged one, what stands before the damage. A group may also hold its
// children, as "events".
std::shared_ptr<TLogGroup> load_json_log(QByteArrayView data, const QString &name, bool &is_whole);

// Each as an array under the name of its class. Loading adds to what is there; categories have no events
// then.
void save_to_json(const TLogContextDictionary &contexts, QJsonObject &json);
void load_from_json(TLogContextDictionary &contexts, const QJsonObject &json);
void save_to_json(const TLogCategoryDictionary &categories, QJsonObject &json);
void load_from_json(TLogCategoryDictionary &categories, const QJsonObject &json);

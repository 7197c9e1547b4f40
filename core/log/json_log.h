#pragma once

#include "core/log/log_group.h"

// A log as a row of JSON objects, one for each event, named by its class:
// {"TLogRoot":{...}}{"TLogEvent":{...}}

QByteArray save_json_log(const TLogGroup &root);
// Nothing for what is no such log.
std::shared_ptr<TLogGroup> load_json_log(QByteArrayView data);
